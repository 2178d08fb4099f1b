#include "accounting/history.hpp"

#include "base/date.hpp"

#include <random>

namespace orvane {
namespace {

using json::array, json::object;

int64_t number(const json::value& value, string_view pointer) { return value.at_pointer(pointer).as_int64(); }

// A document that may still be paid or voided.
struct Debt {
    object names;  // the arguments that name it
    int64_t pending_minor;
    const char *pay, *annul;  // the commands; the second is none once it must stay
};

class History {
public:
    History(TestProgram& business, const HistoryPlan& plan) : business_(business), plan_(plan), dice_(plan.seed) {}

    void make() {
        const std::pair<int, void (History::*)()> steps[] = {
            {8, &History::sell},      {3, &History::buy},          {1, &History::order},
            {4, &History::spend},     {1, &History::import_goods}, {1, &History::pay_salary},
            {7, &History::pay},       {2, &History::annul},        {1, &History::transfer},
            {1, &History::add_stock}, {1, &History::count_stock},  {1, &History::move_stock}};
        vector<void (History::*)()> deck;  // dealt round after round, so that every history has a bit of everything
        for (auto [times, step] : steps) deck.insert(deck.end(), times, step);
        open_shop();
        for (int made = 0; made < plan_.steps; ++made) {
            size_t at = made % deck.size();
            std::swap(deck[at], deck[between(at, deck.size() - 1)]);
            (this->*deck[at])();
        }
    }

private:
    TestProgram& business_;
    const HistoryPlan plan_;
    std::mt19937_64 dice_;
    const string today_ = today();
    vector<string> goods_, services_, customers_, suppliers_, accounts_, warehouses_;
    vector<int64_t> workers_, categories_, payslips_;
    vector<Debt> debts_;

    int64_t between(int64_t least, int64_t most) { return least + int64_t(dice_() % uint64_t(most - least + 1)); }
    bool chance(int percent) { return between(1, 100) <= percent; }
    template <class T>
    const T& one_of(const vector<T>& all) {
        return all[between(0, all.size() - 1)];
    }
    json::value maybe(int percent, json::value value) { return chance(percent) ? value : nullptr; }
    string date() { return add_days(today_, -int(between(0, plan_.days))); }
    int64_t quantity() { return chance(70) ? between(1, 9) * 1000 : between(1, 9000); }
    int64_t cost() { return !plan_.orderly_stock && chance(10) ? 0 : between(100, 20'000); }
    string method() { return one_of<string>({"Efectivo", "Transferencia", "Tarjeta de débito", "Cheque"}); }
    json::value account() { return maybe(60, json::string(one_of(accounts_))); }

    json::value call(string_view name, const object& args) { return business_.call(name, json::serialize(args)); }
    json::value give(string_view name, const object& input) { return call(name, {{"input", input}}); }

    // For what a user tries without looking first. Any other refusal fails the test.
    optional<json::value> attempt(string_view name, const object& args, string_view excuse) {
        auto answer = business_.reply(name, json::serialize(args));
        if (auto* ok = answer.as_object().if_contains("ok")) return *ok;
        if (!json::serialize(answer).contains(excuse))
            throw std::runtime_error(fmt::format("{} {}: {}", name, json::serialize(args), json::serialize(answer)));
        return nullopt;
    }

    void open_shop() {
        call("update_business", {{"patch", object{{"tax_enabled", true}, {"tax_rate_user_ppm", 190'000}}}});
        json::value accounts;
        for (string kind : {"caja", "caja", "banco", "billetera"})
            accounts = give("create_money_account", {{"kind", kind},
                                                     {"name", fmt::format("{} {}", kind, between(1, 999))},
                                                     {"opening_minor", between(-100'000, 900'000)},
                                                     {"opening_date", maybe(70, json::string(date()))}});
        for (auto& account : accounts.as_array()) accounts_.push_back(at(account, "/uid"));
        for (string name : {"Ana Rojas", "Bruno Díaz", "Comercial Sur"}) {
            customers_.push_back(at(give("add_customer", {{"name", name}}), "/uid"));
            suppliers_.push_back(at(give("add_supplier", {{"name", name + " Ltda."}}), "/uid"));
        }
        for (int i = 0; i < 8; ++i) add_product(i < 6);
        call("create_warehouse", {{"name", "Trastienda"}});
        for (auto all = call("warehouses", {}); auto& warehouse : all.as_array())
            warehouses_.push_back(at(warehouse, "/uid"));
        for (auto all = call("expense_categories", {}); auto& category : all.as_array())
            categories_.push_back(number(category, "/id"));
        for (string rut : {"12.345.678-5", "11.111.111-1"}) hire(rut);
    }

    void add_product(bool goods) {
        auto& products = goods ? goods_ : services_;
        object product{{"name", fmt::format("{} {}", goods ? "Producto" : "Servicio", products.size() + 1)},
                       {"kind", goods ? "producto" : "servicio"},
                       {"price_minor", between(500, 30'000)},
                       {"cost_minor", cost()},
                       {"taxable", chance(80)}};
        if (goods) {
            product["initial_stock_milli"] = between(0, 60) * 1000;
            product["stock_policy"] = plan_.orderly_stock ? "bloquear" : one_of<string>({"vender", "reservar"});
        }
        products.push_back(at(give("add_product", product), "/uid"));
    }

    void hire(const string& rut) {
        object terms{{"contract", "indefinido"}, {"base_salary", between(500'000, 1'500'000)}, {"afp", "Andes"}};
        give("save_worker", {{"rut", rut},
                             {"name", "Trabajador " + rut},
                             {"start_date", add_days(today_, -plan_.days - 40)},
                             {"terms", terms}});
        workers_.push_back(business_.program.company().db.value<int64_t>("SELECT max(id) FROM workers"));
    }

    // Goods, services and free text, at prices that leave something to round.
    array lines(const char* price) {
        array lines;
        for (int64_t left = between(1, 4); left > 0; --left) {
            json::value product;
            if (chance(90)) product = one_of(chance(75) ? goods_ : services_);
            lines.push_back(object{{"product_uid", product},
                                   {"description", "Línea"},
                                   {"qty_milli", quantity()},
                                   {price, cost()},
                                   {"discount_ppm", chance(25) ? between(1, 300'000) : 0},
                                   {"taxable", chance(80)}});
        }
        return lines;
    }

    void sell() {
        bool on_credit = chance(50);
        string day = date(),
               uid = at(
                   give("save_sale", {{"doc_type", one_of<string>({"VEN", "FV"})},
                                      {"customer_uid", maybe(on_credit ? 100 : 50, json::string(one_of(customers_)))},
                                      {"issue_date", day},
                                      {"lines", lines("unit_price_minor")}}),
                   "/uid");
        if (chance(10)) return;  // stays a draft
        object how{{"mode", on_credit ? "credito" : "contado"},
                   {"method", method()},
                   {"due_date", add_days(day, 30)},
                   {"account_uid", account()}};
        auto sale = attempt("effect_sale", {{"uid", uid}, {"input", how}}, "No hay stock suficiente");
        if (!sale) return;
        int64_t pending = number(*sale, "/total_minor") - number(*sale, "/paid_minor");
        debts_.push_back({{{"uid", uid}}, pending, "register_payment", "void_sale"});
        if (auto waiting = call("pending_dispatches", {}).as_array(); !waiting.empty() && chance(50))
            attempt("dispatch_items", {{"id", waiting[0].at("id")}, {"qtyMilli", 1}, {"date", date()}},
                    "No hay stock suficiente");
    }

    void register_purchase(object document) {
        document["issue_date"] = date();
        document["doc_kind"] = "Factura";
        document["doc_number"] = fmt::format("A|{}", dice_());
        document["paid_method"] = maybe(30, json::string(method()));
        document["paid_account_uid"] = account();
        auto purchase = give("register_purchase", document);
        object names{{"uid", purchase.at("uid")}};
        if (document["receive_stock"].as_bool() && chance(15)) {
            names["reason"] = "Mal digitada";
            call("void_purchase", names);
            return;
        }
        debts_.push_back({names, number(purchase, "/total_minor") - number(purchase, "/paid_minor"), "pay_purchase",
                          plan_.orderly_stock ? nullptr : "void_purchase"});
    }

    void buy() {
        register_purchase({{"supplier_uid", one_of(suppliers_)},
                           {"receive_stock", plan_.orderly_stock || chance(80)},
                           {"lines", lines("unit_cost_minor")}});
    }

    void order() {
        object document{
            {"supplier_uid", one_of(suppliers_)}, {"issue_date", date()}, {"lines", lines("unit_cost_minor")}};
        string uid = at(give("save_purchase_order", document), "/uid");
        call("issue_purchase_order", {{"uid", uid}});
        array arrived;
        for (auto& line : document["lines"].as_array())
            arrived.push_back(object{{"line_no", arrived.size() + 1}, {"qty_milli", line.at("qty_milli")}});
        call("receive_purchase_order", {{"uid", uid}, {"lines", arrived}, {"date", date()}});
        if (!plan_.orderly_stock) document["lines"].at(0).at("unit_cost_minor") = cost();
        document["order_uid"] = uid;
        document["receive_stock"] = false;
        register_purchase(document);
    }

    void spend() {
        int64_t total = between(1, 400'000);
        bool paid = chance(40);
        auto expense = give("register_expense", {{"category_id", one_of(categories_)},
                                                 {"supplier_uid", maybe(50, json::string(one_of(suppliers_)))},
                                                 {"date", date()},
                                                 {"description", "Gasto del local"},
                                                 {"total_minor", total},
                                                 {"tax_included", chance(60)},
                                                 {"paid_method", maybe(paid * 100, json::string(method()))},
                                                 {"paid_account_uid", account()}});
        debts_.push_back({{{"uid", expense.at("uid")}}, paid ? 0 : total, "pay_expense", "void_expense"});
    }

    void add_import_cost(const string& uid, const string& kind, bool stays) {
        bool dollars = chance(40);
        string payment = one_of<string>({"por_pagar", "por_pagar", "pagado", "no_registrar"});
        object cost{{"kind", kind},
                    {"supplier_uid", one_of(suppliers_)},
                    {"currency_code", dollars ? "USD" : "CLP"},
                    {"amount_minor", between(1000, 90'000)},
                    {"rate_e6", maybe(dollars * 50, between(900'000'000, 990'000'000))},
                    {"is_estimate", false},
                    {"recoverable_tax", chance(kind == "iva_importacion" ? 70 : 15)},
                    {"cost_date", maybe(80, json::string(date()))},
                    {"payment", payment},
                    {"paid_method", method()},
                    {"paid_account_uid", account()}};
        auto costs = call("add_import_cost", {{"uid", uid}, {"input", cost}}).at("costs").as_array();
        if (stays && payment == "por_pagar")  // of its pesos, at least these are owed
            debts_.push_back(
                {{{"uid", uid}, {"costId", costs.back().at("id")}}, 1000, "pay_import_cost", "remove_import_cost"});
    }

    void import_goods() {
        array items;
        for (int i = 0; i < 2; ++i)
            items.push_back(object{{"product_uid", one_of(goods_)},
                                   {"description", "Importado"},
                                   {"qty_milli", between(2, 40) * 1000},
                                   {"unit_price_minor", between(50, 2000)}});
        auto folder = give("save_import", {{"supplier_uid", one_of(suppliers_)},
                                           {"currency_code", "USD"},
                                           {"rate_e6", between(900'000'000, 990'000'000)},
                                           {"allocation_basis", "valor"},
                                           {"vat_ppm", 190'000},
                                           {"vat_recoverable", chance(80)},
                                           {"items", items}});
        string uid = at(folder, "/uid");
        call("set_import_stage", {{"uid", uid}, {"stage", "ordenada"}});
        bool arrives = chance(80);
        for (string kind : {"flete", "agente_aduana", "iva_importacion"}) add_import_cost(uid, kind, arrives);
        if (!arrives) return void(call("void_import", {{"uid", uid}, {"reason", "No la embarcaron"}}));
        for (auto& item : folder.at("items").as_array()) {
            object line{{"item_id", item.at("id")}, {"qty_milli", between(1000, number(item, "/qty_milli"))}};
            call("receive_import", {{"uid", uid}, {"lines", array{line}}, {"date", date()}});
        }
    }

    void pay_salary() {
        string day = date(), period = day.substr(0, 7);
        business_.call("save_payroll_indicators", R"({"period":")" + period + R"(","indicators":{
            "params":{"uf_e2":3800000,"utm":67000,"imm":510000,"cap_pension_uf_e4":878000,"cap_afc_uf_e4":1319000,
                      "health_ppm":70000,"accident_ppm":9300,
                      "tax_brackets":[{"up_to_utm_e4":135000,"factor_ppm":0},
                                      {"factor_ppm":40000,"rebate_utm_e4":5400}]},
            "afp":[{"name":"Andes","rate_ppm":112700}]}})");
        if (!attempt("emit_payslip", {{"workerId", one_of(workers_)}, {"period", period}, {"payDate", day}},
                     "ya está emitida"))
            return;
        int64_t id = business_.program.company().db.value<int64_t>("SELECT max(id) FROM payslips");
        debts_.push_back({{{"id", id}}, 0, nullptr, "void_payslip"});
    }

    void pay() {
        vector<Debt*> open;
        for (auto& debt : debts_)
            if (debt.pending_minor > 0) open.push_back(&debt);
        if (open.empty()) return;
        Debt& debt = *one_of(open);
        int64_t amount = chance(50) ? debt.pending_minor : between(1, debt.pending_minor);
        object args = debt.names;
        args.insert({{"amountMinor", amount}, {"method", method()}, {"date", date()}, {"accountUid", account()}});
        call(debt.pay, args);
        debt.pending_minor -= amount;
    }

    void annul() {
        if (debts_.empty()) return;
        auto debt = debts_.begin() + between(0, debts_.size() - 1);
        if (!debt->annul) return;
        debt->names["reason"] = "Fue un error";
        call(debt->annul, debt->names);
        debts_.erase(debt);
    }

    void transfer() {
        size_t from = between(0, accounts_.size() - 1),
               to = (from + between(1, accounts_.size() - 1)) % accounts_.size();
        give("transfer_money", {{"from_uid", accounts_[from]},
                                {"to_uid", accounts_[to]},
                                {"date", date()},
                                {"amount_minor", between(1, 200'000)}});
    }

    array stock_lines(int64_t most_milli) {  // of two different products
        size_t first = between(0, goods_.size() - 2);
        array lines;
        for (size_t at : {first, first + 1})
            lines.push_back(object{{"product_uid", goods_[at]},
                                   {"qty_milli", between(1, most_milli)},
                                   {"unit_cost_minor", maybe(70, cost())}});
        return lines;
    }

    void add_stock() {
        give("add_stock", {{"warehouse_uid", one_of(warehouses_)}, {"date", date()}, {"lines", stock_lines(30'000)}});
    }

    void count_stock() {
        give("adjust_stock", {{"warehouse_uid", one_of(warehouses_)},
                              {"date", date()},
                              {"kind", "conteo"},
                              {"reason", "Conteo del mes"},
                              {"lines", stock_lines(50'000)}});
    }

    void move_stock() {
        size_t from = between(0, 1);
        object transfer{{"from_uid", warehouses_[from]},
                        {"to_uid", warehouses_[1 - from]},
                        {"date", date()},
                        {"lines", stock_lines(5000)}};
        attempt("transfer_stock", {{"input", transfer}}, "quieres mover");
    }
};

}  // namespace

void make_history(TestProgram& business, const HistoryPlan& plan) { History(business, plan).make(); }

}  // namespace orvane
