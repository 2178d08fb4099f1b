// 300 imports. Most arrive, late or not, and are closed; some stay quotations, some are voided, the last are under way.
#include "bench/years.hpp"

namespace orvane {
namespace {

using json::object;

constexpr int import_count = 300;

struct Product {
    string uid, name;
    int64_t cost_clp;
    RECORD(uid, name, cost_clp)
};

// One import, carried along by the days on which its steps are due.
struct Shipment {
    Maker& shop;
    string uid, agent;
    int64_t goods_clp;

    json::value call(string_view name, object args = {}) const {
        args["uid"] = uid;
        return shop.call(name, args);
    }
    void stage(string_view stage) const { call("set_import_stage", {{"stage", stage}}); }
    int64_t add_cost(string_view kind, int64_t amount, object input) const {
        object usual{{"kind", kind},
                     {"amount_minor", amount},
                     {"currency_code", "CLP"},
                     {"is_estimate", false},
                     {"cost_date", shop.today}};
        for (auto& [key, value] : usual) input.emplace(key, value);
        return call("add_import_cost", {{"input", input}}).at("costs").as_array().back().at("id").as_int64();
    }
    void pay_later(int days, int64_t cost, int64_t amount) const {
        shop.later(days, [*this, cost, amount] {
            call("pay_import_cost",
                 {{"costId", cost}, {"amountMinor", amount}, {"method", "Transferencia"}, {"date", shop.today}});
        });
    }

    void quote() const {
        add_cost("flete", goods_clp / 8, {{"is_estimate", true}});
        add_cost("agente_aduana", 150'000, {{"is_estimate", true}});
        if (shop.chance(5)) return;
        shop.later(3, [*this] { stage("ordenada"); });
        if (shop.chance(3)) shop.later(12, [*this] { call("void_import", {{"reason", "El proveedor no confirmó"}}); });
        else shop.later(20, [*this] { ship(); });
    }
    void ship() const {
        stage("embarcada");
        add_cost("seguro", goods_clp / 100'000 + 500,
                 {{"currency_code", "USD"}, {"payment", "pagado"}, {"paid_method", "Transferencia"}});
        int days = 30 + (shop.chance(40) ? int(shop.between(2, 15)) : 0);
        call("change_import_eta", {{"eta", add_days(shop.today, days)}, {"reason", "Transbordo"}});
        shop.later(days, [*this] { clear_customs(); });
    }
    void clear_customs() const {
        stage("internacion");
        json::value import = call("import");
        for (auto& cost : import.at("costs").as_array())
            if (cost.at("is_estimate").as_bool()) call("remove_import_cost", {{"costId", cost.at("id")}});
        object owed{{"payment", "por_pagar"}, {"supplier_uid", agent}, {"due_date", add_days(shop.today, 30)}};
        int64_t freight = goods_clp * shop.between(10, 15) / 100, freight_id = add_cost("flete", freight, owed);
        pay_later(10, freight_id, freight / 2);
        pay_later(30, freight_id, freight - freight / 2);
        pay_later(25, add_cost("agente_aduana", 160'000, owed), 160'000);
        json::value sheet = call("import").at("calc");
        object paid{{"payment", "pagado"}, {"paid_method", "Transferencia"}, {"document_ref", "DIN " + uid.substr(30)}};
        add_cost("derechos", sheet.at("duty_clp").as_int64(), paid);
        paid["recoverable_tax"] = true;
        add_cost("iva_importacion", sheet.at("vat_clp").as_int64(), paid);

        if (shop.chance(25))
            shop.later(3, [*this, first = import.at_pointer("/items/0/id")] {
                receive(json::array(1, object{{"item_id", first}, {"qty_milli", 2000}}));
            });
        shop.later(6, [*this] { receive({}); });
        shop.later(14, [*this] { call("close_import"); });
    }
    void receive(const json::array& lines) const { call("receive_import", {{"lines", lines}, {"date", shop.today}}); }
};

Shipment new_import(Maker& shop, const vector<Product>& products, const vector<string>& suppliers, int lines) {
    int64_t rate_e6 = shop.value<int64_t>(
        "SELECT rate_e6 FROM exchange_rates WHERE currency_code = 'USD' AND rate_date <= ?1 ORDER BY rate_date DESC",
        shop.today);
    json::array items;
    while (std::ssize(items) < lines) {
        auto& product = products[shop.favouring_first(products.size())];
        items.push_back(object{{"product_uid", product.uid},
                               {"description", product.name},
                               {"qty_milli", shop.between(3, 12) * 1000},
                               {"unit_price_minor", product.cost_clp * 70'000'000 / rate_e6 + 1},
                               {"weight_g", shop.between(50, 9000)},
                               {"duty_ppm", 60'000}});
    }
    object input{{"supplier_uid", shop.one_of(suppliers)},
                 {"incoterm", "FOB"},
                 {"transport_mode", shop.chance(80) ? "maritimo" : "aereo"},
                 {"origin_country", "China"},
                 {"destination_port", "San Antonio"},
                 {"currency_code", "USD"},
                 {"rate_e6", rate_e6},
                 {"eta", add_days(shop.today, 50)},
                 {"allocation_basis", shop.chance(70) ? "valor" : "peso"},
                 {"vat_ppm", 190'000},
                 {"vat_recoverable", true},
                 {"items", items}};
    json::value import = shop.call("save_import", {{"input", input}});
    return {shop, at(import, "/uid"), suppliers.front(), import.at_pointer("/calc/fob_clp").as_int64()};
}

const Layer imports("imports", [](Maker& shop) {
    auto products =
        shop.db().rows<Product>("SELECT uid, name, avg_cost_e4 / 10000 FROM products WHERE track_stock ORDER BY id");
    auto suppliers = shop.db().rows<string>("SELECT uid FROM suppliers ORDER BY id LIMIT 8");
    int made = 0, days = days_between(first_day, last_day);
    shop.walk([&] {
        if (shop.day_number() * import_count < (made + 1) * (days - 1)) return;
        ++made;
        new_import(shop, products, suppliers, made % 100 == 50 ? 200 : int(shop.between(3, 25))).quote();
    });
});

}  // namespace
}  // namespace orvane
