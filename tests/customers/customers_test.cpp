#include "support.hpp"

namespace orvane {
namespace {

string names(const json::value& rows) {
    string all;
    for (auto& row : rows.as_array()) all += (all.empty() ? "" : ", ") + at(row, "/name");
    return all;
}

string found(TestBusiness& business, string_view command, string_view query) {
    return names(business.call(command, fmt::format(R"({{"query":"{}"}})", query)));
}

string add(TestBusiness& business, string_view input) {
    return at(business.call("add_customer", fmt::format(R"({{"input":{}}})", input)), "/uid");
}

TEST(Customers, AreFoundHoweverTheyAreTyped) {
    TestBusiness business;
    add(business, R"({"name":"  Ana Pérez & Hijos ","rut":"12.345.678-5","email":"ana@sol.cl"})");
    add(business, R"({"name":"1.000 Sabores","trade_name":"La Ñata"})");
    business.call("add_supplier", R"({"input":{"name":"Molino Perez","rut":"76.123.456-0"}})");

    for (auto typed : {"perez", "PÉREZ ana", "perez & hijos", "12.345.678-5", "123456785", "12345678-5", "12.345.678",
                       "12345678", "sol.cl"})
        EXPECT_EQ(found(business, "search_customers", typed), "Ana Pérez & Hijos") << typed;
    for (auto typed : {"1.000", "nata"})
        EXPECT_EQ(found(business, "search_customers", typed), "1.000 Sabores") << typed;
    EXPECT_EQ(found(business, "search_suppliers", "76.123.456-0"), "Molino Perez");
    EXPECT_EQ(found(business, "search_customers", "perez OR sabores"), "");
    EXPECT_EQ(found(business, "search_customers", R"( \"\" )"), "Ana Pérez & Hijos, 1.000 Sabores");

    business.db().run("UPDATE customers SET archived_at = created_at WHERE rut IS NULL");
    EXPECT_EQ(found(business, "search_customers", "sabores") + found(business, "search_customers", ""),
              "Ana Pérez & Hijos");
}

TEST(Customers, AnEmptySearchListsThemAll) {
    TestBusiness business;
    business.db().script(
        "WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 250)"
        " INSERT INTO customers (uid, name, created_at) SELECT 'c' || i, 'Cliente ' || i, '' FROM n");
    auto count = [&](string_view args) { return business.call("search_customers", args).as_array().size(); };
    EXPECT_EQ(count(R"({"query":""})"), 250u);
    EXPECT_EQ(count(R"({"query":"cliente"})"), 200u);
    EXPECT_EQ(count(R"({"query":"","limit":8})") + count(R"({"query":"cliente","limit":8})"), 16u);
    EXPECT_EQ(count(R"({"query":"cliente","stretch":{"from":190,"count":100}})"), 60u);
}

TEST(Customers, TheFormIsCheckedAndReplacesEverything) {
    TestBusiness business;
    string ana = add(
        business, R"({"name":"Ana","rut":"12345678-5","email":"a@b","payment_terms_days":365,"credit_limit_minor":0,)"
                  R"("kind":"Empresa"})");
    string eva = add(business, R"({"name":"Eva","kind":"empresa"})");
    EXPECT_EQ(business.value<string>("SELECT group_concat(kind) FROM customers"), "persona,empresa");

    struct Case {
        const char *input, *refusal;
    };
    for (auto& [input, refusal] : vector<Case>{
             {R"({"name":" "})", "El nombre es obligatorio"},
             {R"({"name":"Eva","rut":"12345678-4"})", "RUT: el dígito verificador no corresponde (debería ser 5)"},
             {R"({"name":"Otra","rut":"12.345.678-5"})", "Ya existe un registro con el mismo RUT"},
             {R"({"name":"Eva","email":"eva"})", "El correo no tiene un formato válido"},
             {R"({"name":"Eva","invoice_email":"eva"})", "El correo para facturas no tiene un formato válido"},
             {R"({"name":"Eva","payment_terms_days":366})", "Los días de crédito van de 0 a 365"},
             {R"({"name":"Eva","payment_terms_days":-1})", "Los días de crédito van de 0 a 365"},
             {R"({"name":"Eva","credit_limit_minor":-1})", "El cupo de crédito no es válido"},
             {R"({"name":"Eva","credit_limit_minor":10000000000001})", "El cupo de crédito no es válido"},
         })
        EXPECT_EQ(business.refused("update_customer", fmt::format(R"({{"uid":"{}","input":{}}})", eva, input)), refusal)
            << input;
    EXPECT_EQ(business.value<string>("SELECT name FROM customers WHERE uid = ?1", eva), "Eva");

    auto changed = business.call("update_customer",
                                 fmt::format(R"({{"uid":"{}","input":{{"name":"Ana","rut":"12.345.678-5"}}}})", ana));
    EXPECT_EQ(at(changed, "/email") + at(changed, "/credit_limit_minor") + at(changed, "/payment_terms_days"),
              "nullnull0");
    EXPECT_EQ(json::parse(business.value<string>("SELECT after_json FROM audit_log WHERE action = 'cliente.editar'")),
              changed);
}

TEST(Customers, TheCardTellsWhatHeBuys) {
    TestBusiness business;
    string ana = add(business, R"({"name":"Ana"})");
    auto sell = [&](int number, string_view date, string_view state) {
        business.make_up(
            "INSERT INTO sales (uid, doc_type, number, customer_id, issue_date, commercial_state, total_minor,"
            " paid_minor, created_at, void_reason) VALUES (?1, 'VEN', ?1, 1, ?2, ?3, 1000, 400, '', 'x')",
            fmt::format("V{}", number), date, state);
    };
    string card = fmt::format(R"({{"uid":"{}"}})", ana);
    sell(1, "2025-03-01", "efectuada");
    EXPECT_EQ(at(business.call("customer", card), "/avg_days_between"), "null");
    sell(2, "2025-03-01", "cerrada");
    sell(3, "2025-03-04", "efectuada");
    sell(4, "2025-03-10", "efectuada");
    sell(5, "2025-03-20", "anulada");
    auto customer = business.call("customer", card);
    EXPECT_EQ(at(customer, "/sales_count") + " " + at(customer, "/revenue_minor") + " " +
                  at(customer, "/receivable_minor") + " " + at(customer, "/last_sale_date") + " " +
                  at(customer, "/avg_days_between"),
              "4 4000 2400 2025-03-10 5");
    EXPECT_EQ(at(customer, "/recent/0/number") + at(customer, "/recent/3/number"), "V4V1");

    business.forbid("ventas.ver");
    EXPECT_EQ(at(business.call("customer", card), "/sales_count") + at(business.call("customer", card), "/recent"),
              "0[]");
    EXPECT_EQ(business.refused("customer", R"({"uid":"x"})"), "No se encontró el cliente");
}

}  // namespace
}  // namespace orvane
