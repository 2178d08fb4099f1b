#include "support.hpp"

namespace orvane {
namespace {

TEST(Suppliers, AreCheckedStoredAndAudited) {
    TestBusiness business;
    struct Case {
        const char *input, *refusal;
    };
    for (auto& [input, refusal] : vector<Case>{
             {R"({"name":""})", "El nombre es obligatorio"},
             {R"({"name":"Sol","rut":"6-0"})", "RUT: el dígito verificador no corresponde (debería ser K)"},
             {R"({"name":"Sol","email":"sol"})", "El correo no tiene un formato válido"},
             {R"({"name":"Sol","payment_terms_days":366})", "El plazo de pago debe estar entre 0 y 365 días"},
         })
        EXPECT_EQ(business.refused("add_supplier", fmt::format(R"({{"input":{}}})", input)), refusal);

    auto sol = business.call("add_supplier",
                             R"({"input":{"name":" Sol ","rut":" 6-k","email":"@","payment_terms_days":365}})");
    auto luna = business.call("add_supplier", R"({"input":{"name":"luna","rut":"  "}})");
    EXPECT_EQ(at(sol, "/name") + at(sol, "/rut") + at(luna, "/rut") + at(luna, "/payment_terms_days"), "Sol6-Knull0");
    auto update = [&](const json::value& supplier, string_view input) {
        return fmt::format(R"({{"uid":"{}","input":{}}})", at(supplier, "/uid"), input);
    };
    EXPECT_EQ(business.refused("update_supplier", update(luna, R"({"name":"Otra","rut":"6K"})")),
              "Ya existe un registro con el mismo RUT");
    EXPECT_EQ(at(business.call("update_supplier", update(sol, R"({"name":"Sol","rut":"6-K"})")), "/email"), "null");
    EXPECT_EQ(
        json::parse(business.value<string>("SELECT before_json FROM audit_log WHERE action = 'proveedor.editar'")),
        sol);
    auto all = business.call("search_suppliers", R"({"query":" "})");
    EXPECT_EQ(at(all, "/0/name") + at(all, "/1/name"), "lunaSol");
}

TEST(Suppliers, TheirPageCountsRegisteredPurchases) {
    TestBusiness business;
    string uid = at(business.call("add_supplier", R"({"input":{"name":"Sol"}})"), "/uid");
    business.make_up(
        "WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 10)"
        " INSERT INTO purchases (uid, number, supplier_id, issue_date, status, total_minor, paid_minor,"
        " void_reason, created_at)"
        " SELECT 'c' || i, 'COM-' || i, 1, date('2025-03-01', i || ' days'), iif(i = 10, 'anulada', 'registrada'),"
        " 1000, 100, 'x', '' FROM n;"
        "INSERT INTO payables (source_type, source_id, supplier_id, due_date, amount_minor, paid_minor, status)"
        " SELECT 'COM', id, 1, issue_date, 1000, 100, iif(status = 'anulada', status, 'abierta') FROM purchases;"
        "INSERT INTO purchase_orders (uid, number, supplier_id, order_date, created_at)"
        " VALUES ('o', 'OC-1', 1, '2025-03-01', '')");
    string args = fmt::format(R"({{"uid":"{}"}})", uid);
    auto supplier = business.call("supplier", args);
    EXPECT_EQ(at(supplier, "/purchases_count") + " " + at(supplier, "/purchased_minor") + " " +
                  at(supplier, "/payable_minor") + " " + at(supplier, "/last_purchase_date"),
              "9 9000 8100 2025-03-10");
    EXPECT_EQ(
        at(supplier, "/purchases/0/number") + at(supplier, "/purchases/7/number") + at(supplier, "/orders/0/status"),
        "COM-9COM-2borrador");

    business.forbid("compras.ver");
    supplier = business.call("supplier", args);
    EXPECT_EQ(at(supplier, "/purchases_count") + at(supplier, "/last_purchase_date") + at(supplier, "/purchases") +
                  at(supplier, "/orders"),
              "0null[][]");
}

}  // namespace
}  // namespace orvane
