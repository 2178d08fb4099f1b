#include "other_window.hpp"
#include "payroll/employer.hpp"

#include <boost/algorithm/string/replace.hpp>

#include <set>

namespace orvane {
namespace {

// One new business, open in both.
struct TwoWindows : testing::Test {
    TemporaryFolder temporary;
    OtherWindow first{temporary.folder}, second{temporary.folder};
    json::value created =
        json::parse(first.call(R"({"call":"create_company","args":{"name":"A","profile":"negocio"}})"));
    string open = fmt::format(R"({{"call":"open_company","args":{{"uid":"{}"}}}})", at(created, "/ok/company/uid"));

    TwoWindows() {
        for (auto* window : {&first, &second}) EXPECT_THAT(window->call(open), testing::StartsWith("{\"ok\""));
    }
};

TEST_F(TwoWindows, TakeNumbersAndAuditEntriesInTurn) {
    constexpr int rounds = 50;
    auto rate = [](int round, int day) {
        return fmt::format(R"({{"call":"set_rate","args":{{"currency":"USD","date":"19{:02}-01-{:02}","rateE6":1}}}})",
                           round, day);
    };
    for (int round = 0; round < rounds; ++round) first.ask(rate(round, 1)), second.ask(rate(round, 2));
    for (int round = 0; round < rounds; ++round)
        for (auto* window : {&first, &second}) EXPECT_EQ(window->answer(), R"({"ok":null})");
    for (auto* window : {&first, &second})
        EXPECT_THAT(window->call(R"({"call":"verify_audit"})"),
                    testing::StartsWith(R"({"ok":{"entries":101,"ok":true,"broken_at":null})"));
}

TEST_F(TwoWindows, ABusyBusinessIsNoWrongKeyAndCanBeUsedAgain) {
    string rate = R"({"call":"set_rate","args":{"currency":"USD","date":"2025-01-01","rateE6":1}})";
    first.call(R"({"sql":"BEGIN IMMEDIATE"})");
    EXPECT_THAT(second.call(open), testing::StartsWith("{\"ok\""));  // reading waits for nobody
    second.call(R"({"sql":"PRAGMA busy_timeout = 50"})");
    EXPECT_EQ(second.call(rate),
              R"({"refused":{"code":"base_de_datos","message":"Error de base de datos: )"
              R"(otra ventana u otro programa la está usando; espera un momento y vuelve a intentar"}})");
    first.call(R"({"sql":"COMMIT"})");
    EXPECT_EQ(second.call(rate), R"({"ok":null})");
}

TEST_F(TwoWindows, KeepEachOthersChangesOfTheProfile) {
    first.call(R"({"call":"update_business","args":{"patch":{"name":"Ahora","profile":"empresa"}}})");
    json::value changed = json::parse(second.call(R"({"call":"update_business","args":{"patch":{"accent":"azul"}}})"));
    EXPECT_EQ(at(changed, "/ok/name") + " " + at(changed, "/ok/profile"), "Ahora empresa");
}

json::value reply(OtherWindow& window, string_view name, const string& args, const json::value& shown = {}) {
    json::object message{{"call", name}, {"args", json::parse(args)}};
    if (!shown.is_null()) message["shown"] = shown;
    return json::parse(window.call(json::serialize(message)));
}

const string sold_line =
    R"({"description":"Flete","qty_milli":1000,"unit_price_minor":900,"discount_ppm":0,"taxable":true})";

// The verbs of the commands that store a form as a whole or decide a record's state.
bool decides(string_view command) {
    constexpr string_view verbs[] = {"save",   "update", "rename", "set",  "mark",  "convert",
                                     "effect", "issue",  "emit",   "void", "close", "reopen"};
    return std::ranges::find(verbs, command.substr(0, command.find('_'))) != std::end(verbs);
}

// All of them. One that is new needs its line here.
TEST_F(TwoWindows, OverwriteNothingThatTheOtherHasChanged) {
    struct {
        string name, command, args, pointer;
    } made[] = {
        {"PRODUCT", "add_product", R"({"input":{"name":"Cable","kind":"producto","price_minor":1000}})", "/ok/uid"},
        {"CUSTOMER", "add_customer", R"({"input":{"name":"Ana"}})", "/ok/uid"},
        {"SUPPLIER", "add_supplier", R"({"input":{"name":"Sur"}})", "/ok/uid"},
        {"CATEGORY", "save_category", R"({"name":"Cables"})", "/ok/0/uid"},
        {"ACCOUNT", "create_money_account", R"({"input":{"kind":"caja","name":"Caja","opening_minor":0}})",
         "/ok/0/uid"},
        {"WAREHOUSE", "warehouses", "{}", "/ok/0/uid"},
        {"USER", "list_users", "{}", "/ok/0/uid"},
        {"EXPENSE", "expense_categories", "{}", "/ok/0/id"},
        {"LEDGER", "ledger_accounts", "{}", "/ok/0/code"},
        {"WORKER", "save_worker",
         R"({"input":{"rut":"11111111-1","name":"Eva","start_date":"2020-03-01",)"
         R"("terms":{"contract":"indefinido","base_salary":600000,"afp":"Modelo"}}})",
         "/ok/id"},
        {"ORDER", "save_purchase_order",
         R"({"input":{"supplier_uid":"SUPPLIER","issue_date":"2025-03-10","lines":[)"
         R"({"description":"Cable","qty_milli":1000,"unit_cost_minor":500,"taxable":true}]}})",
         "/ok/uid"},
        {"IMPORT", "save_import",
         R"({"input":{"currency_code":"USD","rate_e6":900000000,"allocation_basis":"valor","vat_recoverable":true,)"
         R"("items":[{"description":"Cable","qty_milli":1000,"unit_price_minor":500}]}})",
         "/ok/uid"},
        {"COST", "add_import_cost",
         R"({"uid":"IMPORT","input":{"kind":"flete","currency_code":"CLP","amount_minor":100,"is_estimate":true}})",
         "/ok/costs/0/id"},
        {"RECURRING", "save_recurring",
         R"({"input":{"direction":"egreso","description":"Arriendo","amount_minor":1,"frequency":"mensual",)"
         R"("day_of_period":5,"starts_on":"2025-01-01","active":true}})",
         "/ok/0/id"},
        {"PROMOTION", "save_promotion",
         R"({"input":{"name":"Club","kind":"preferencial","rule":{"all_products":true,"pct_ppm":50000}}})",
         "/ok/0/uid"},
        {"SHIPMENT", "save_shipment", R"({"input":{}})", "/ok/uid"},
        {"SALE", "save_sale", R"({"input":{"doc_type":"VEN","issue_date":"2025-03-10","lines":[LINE]}})", "/ok/uid"},
        {"QUOTE", "save_quote", R"({"input":{"customer_uid":"CUSTOMER","issue_date":"2025-03-10","lines":[LINE]}})",
         "/ok/uid"},
        {"BOUGHT", "register_purchase",
         R"({"input":{"supplier_uid":"SUPPLIER","issue_date":"2025-03-10","confirmed":true,"receive_stock":false,)"
         R"("lines":[{"description":"Cable","qty_milli":1000,"unit_cost_minor":500,"taxable":true}]}})",
         "/ok/uid"},
        {"DOCUMENT", "add_tax_document",
         R"({"period":"2025-03","input":{"direction":"compra","sii_type":33,"folio":"1","tax_minor":19}})",
         "/ok/docs/0/id"},
        {"SPENT", "register_expense",
         R"({"input":{"category_id":EXPENSE,"date":"2025-03-10","description":"Luz","total_minor":500,)"
         R"("tax_included":false}})",
         "/ok/uid"},
    };
    map<string, string> args_of, names = {{"LINE", sold_line}};
    auto named = [&](string args) {
        for (auto& [name, value] : names) boost::replace_all(args, name, value);
        return args;
    };
    for (auto& [name, command, args, pointer] : made) {
        args_of[command] = named(args);
        auto answer = reply(first, command, args_of[command]);
        ASSERT_TRUE(answer.as_object().contains("ok")) << command << json::serialize(answer);
        names[name] = at(answer, pointer);
    }
    // The same as when it was made, now for the one that there is.
    auto again = [&](const string& command, const json::value& changes) {
        return json::serialize(changed(json::parse(args_of[command]), changes));
    };
    auto number = [&](const char* name) { return std::stoll(names[name]); };

    struct Decided {
        string command, args;
        string meanwhile = {}, other_args = {};  // what the other window does, if not the same
    };
    const string payment = R"("amountMinor":1,"method":"Efectivo","date":"2025-03-10"})";
    const vector<Decided> decided = {
        {"update_product", R"({"uid":"PRODUCT","patch":{"name":"A","sku":"A","unit":"un","price_minor":1,)"
                           R"("taxable":true,"min_milli":0}})"},
        {"update_reorder_settings",
         R"({"uid":"PRODUCT","input":{"min_milli":1,"safety_days":1,"target_coverage_days":1,)"
         R"("excess_coverage_days":9}})"},
        {"save_category", R"({"uid":"CATEGORY","name":"Otra"})"},
        {"update_customer", R"({"uid":"CUSTOMER","input":{"name":"Eva"}})"},
        {"save_credit_doc", R"({"uid":"CUSTOMER","kind":"situacion_sii","input":{"status":"recibido"}})"},
        {"update_supplier", R"({"uid":"SUPPLIER","input":{"name":"Norte"}})"},
        {"update_business", R"({"patch":{"legal_name":"Olga SpA"}})"},
        {"update_sequence", R"({"docType":"COT","prefix":"COT","nextNumber":9,"width":6})"},
        {"update_security", R"({"settings":{"lock_minutes":5}})"},
        {"update_user", R"({"uid":"USER","patch":{"display_name":"Olga","is_active":true,"roles":["dueno"]}})"},
        {"update_role_permissions", R"({"role":"ventas","permissions":["ventas.ver"]})"},
        {"update_inventory_settings", R"({"settings":{"allow_negative":true}})"},
        {"update_alert_settings",
         R"({"settings":{"disabled":[],"idle_days":60,"due_soon_days":5,"price_rise_pct":5,"low_margin_pct":5}})"},
        {"rename_warehouse", R"({"uid":"WAREHOUSE","name":"Local"})"},
        {"update_money_account", R"({"uid":"ACCOUNT","input":{"kind":"caja","name":"Otra caja","opening_minor":5}})"},
        {"save_recurring", again("save_recurring", {{"input", {{"id", number("RECURRING")}}}})},
        {"save_expense_category", R"({"input":{"id":EXPENSE,"name":"Luz","fixed":true}})"},
        {"save_purchase_order", again("save_purchase_order", {{"uid", names["ORDER"]}})},
        {"save_import", again("save_import", {{"uid", names["IMPORT"]}})},
        {"update_import_cost", again("add_import_cost", {{"costId", number("COST")}})},
        {"save_promotion", again("save_promotion", {{"uid", names["PROMOTION"]}})},
        {"save_shipment", R"({"uid":"SHIPMENT","input":{"carrier":"Starken"}})"},
        {"save_sale", again("save_sale", {{"uid", names["SALE"]}})},
        {"save_quote", again("save_quote", {{"uid", names["QUOTE"]}})},
        {"save_worker", again("save_worker", {{"id", number("WORKER")}})},
        {"save_payslip", R"({"workerId":WORKER,"period":"2025-03","month":{"days":29}})"},
        {"save_payroll_settings", R"({"settings":{}})"},
        {"save_payroll_indicators",
         fmt::format(R"({{"period":"2025-03","indicators":{}}})", json::serialize(plain_indicators()))},
        {"save_ledger_account", R"({"input":{"code":"LEDGER","name":"Activos"}})"},
        {"update_accounting_map", R"({"map":{"concepts":{},"groups":{}}})"},
        {"save_tax_profile", R"({"profile":{"regime":"14d3"}})"},
        {"save_f29_inputs", R"({"period":"2025-03","inputs":{}})"},
        {"save_f22_inputs", R"({"year":2024,"inputs":{}})"},

        {"set_default_warehouse", R"({"uid":"WAREHOUSE"})"},
        {"set_promotion_active", R"({"uid":"PROMOTION","active":false})"},
        {"set_quote_status", R"({"uid":"QUOTE","status":"aceptada"})"},
        {"convert_quote", R"({"uid":"QUOTE"})", "set_quote_status", R"({"uid":"QUOTE","status":"enviada"})"},
        {"effect_sale", R"({"uid":"SALE","input":{"mode":"contado","method":"Efectivo"}})", "save_sale",
         again("save_sale", {{"uid", names["SALE"]}})},
        {"mark_documented", R"({"uid":"SALE","reference":{"external_number":"105"}})"},
        {"set_documentation_not_applicable", R"({"uid":"SALE"})", "mark_documented",
         R"({"uid":"SALE","reference":{"external_number":"105"}})"},
        {"void_sale_payment", R"({"uid":"SALE","number":"PAG-000001","reason":"x"})", "mark_documented",
         R"({"uid":"SALE","reference":{}})"},
        {"void_sale", R"({"uid":"SALE","reason":"x"})", "mark_documented", R"({"uid":"SALE","reference":{}})"},
        {"issue_purchase_order", R"({"uid":"ORDER"})", "save_purchase_order",
         again("save_purchase_order", {{"uid", names["ORDER"]}})},
        {"void_purchase_order", R"({"uid":"ORDER","reason":"x"})", "register_purchase",
         again("register_purchase", {{"input", {{"order_uid", names["ORDER"]}}}})},
        {"set_own_purchase_kind", R"({"uid":"BOUGHT","kind":"supermercado"})"},
        {"void_purchase_payment", R"({"uid":"BOUGHT","number":"EGR-000001","reason":"x"})", "pay_purchase",
         R"({"uid":"BOUGHT",)" + payment},
        {"void_purchase", R"({"uid":"BOUGHT","reason":"x"})", "pay_purchase", R"({"uid":"BOUGHT",)" + payment},
        {"void_expense_payment", R"({"uid":"SPENT","number":"EGR-000003","reason":"x"})", "pay_expense",
         R"({"uid":"SPENT",)" + payment},
        {"void_expense", R"({"uid":"SPENT","reason":"x"})", "pay_expense", R"({"uid":"SPENT",)" + payment},
        {"update_import_rate", R"({"uid":"IMPORT","rateE6":950000000})", "save_import",
         again("save_import", {{"uid", names["IMPORT"]}})},
        {"set_import_stage", R"({"uid":"IMPORT","stage":"pagada"})", "save_import",
         again("save_import", {{"uid", names["IMPORT"]}})},
        {"mark_import_paid", R"({"uid":"IMPORT"})"},
        {"void_import_payment", R"({"uid":"IMPORT","costId":2,"number":"EGR-000005","reason":"x"})", "add_import_cost",
         R"({"uid":"IMPORT","input":{"kind":"seguro","currency_code":"CLP","amount_minor":100,"is_estimate":false,)"
         R"("payment":"pagado","paid_method":"Efectivo"}})"},
        {"void_import", R"({"uid":"IMPORT","reason":"x"})", "save_import",
         again("save_import", {{"uid", names["IMPORT"]}})},
        {"emit_payslip", R"({"workerId":WORKER,"period":"2025-03","payDate":"2025-03-31"})", "save_payslip",
         R"({"workerId":WORKER,"period":"2025-03","month":{"days":27}})"},
        {"set_tax_document_kind", R"({"id":DOCUMENT,"kind":"supermercado"})"},
        {"mark_f29_declared", R"({"period":"2025-03","declared77":0,"declared91":0})", "save_f29_inputs",
         R"({"period":"2025-03","inputs":{}})"},
        {"reopen_f29", R"({"period":"2025-03","reason":"x"})"},
    };
    std::set<string> untried;
    for (auto& command : all_commands())
        if (decides(command.name)) untried.insert(command.name);
    for (auto replaces_nothing :
         {"save_report_file", "set_business_logo", "set_password", "set_rate", "set_window_title"})
        untried.erase(replaces_nothing);
    // Whatever else the other window could do to these, their own rule refuses them then.
    for (auto one_way : {"close_import", "close_period", "reopen_period", "void_payslip"}) untried.erase(one_way);

    for (auto& [command, form, meanwhile, other_args] : decided) {
        untried.erase(command);
        string args = named(form);
        auto code_of = [](const json::value& answer) {
            auto* refused = answer.as_object().if_contains("refused");
            return !refused ? "" : refused->is_object() ? at(*refused, "/code") : json::serialize(*refused);
        };
        auto code = [&](OtherWindow& window, const json::value& shown = {}) {
            return code_of(reply(window, command, args, shown));
        };
        auto entry = [&] { return reply(first, "business", "{}").at("entry"); };
        auto opened = entry();
        auto other = meanwhile.empty() ? reply(second, command, args) : reply(second, meanwhile, named(other_args));
        EXPECT_EQ(code_of(other), "") << command << json::serialize(other);
        EXPECT_EQ(code(first, opened), "cambiado") << command;
        opened = entry();
        EXPECT_EQ(code(first, opened), "") << command;
        if (!meanwhile.empty()) continue;
        EXPECT_EQ(code(first, opened), "") << command << " after what this window itself has saved";
    }
    EXPECT_THAT(untried, testing::IsEmpty());
}

TEST_F(TwoWindows, TellTheProductThatAnotherGaveACategory) {
    string product =
        at(reply(first, "add_product", R"({"input":{"name":"A","kind":"producto","price_minor":1}})"), "/ok/uid");
    auto categories = reply(first, "save_category", R"({"name":"Cables"})");
    reply(second, "assign_category",
          fmt::format(R"({{"productUids":["{}"],"categoryUid":"{}"}})", product, at(categories, "/ok/0/uid")));
    string form = R"({"name":"A","sku":"A","unit":"un","price_minor":1,"taxable":true,"min_milli":0})";
    auto answer = reply(first, "update_product", fmt::format(R"({{"uid":"{}","patch":{}}})", product, form),
                        categories.at("entry"));
    EXPECT_EQ(at(answer, "/refused/code"), "cambiado");
}

}  // namespace
}  // namespace orvane
