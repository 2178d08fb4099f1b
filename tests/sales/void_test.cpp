#include "shop.hpp"

using testing::ElementsAre;

namespace orvane {
namespace {

struct Balance {
    int64_t on_hand_milli, avg_cost_e4;
    RECORD(on_hand_milli, avg_cost_e4)
};

string balance(Shop& shop) {
    auto [on_hand_milli, avg_cost_e4] = shop.value<Balance>("SELECT on_hand_milli, avg_cost_e4 FROM stock_balances");
    return fmt::format("{} a {}", on_hand_milli, avg_cost_e4);
}

json::value dispatch(Shop& shop, int64_t qty_milli) {
    return shop.call("dispatch_items", fmt::format(R"({{"id":1,"qtyMilli":{},"date":""}})", qty_milli));
}

TEST(VoidSale, GoodsReturnAtTheCostAtWhichTheyLeft) {
    Shop shop;
    shop.product("Silla", 100, 10, 10);
    string uid = shop.draft(Shop::line("Silla", 4, 100));
    shop.effect(uid);
    shop.arrives("Silla", 6, 20);
    auto sale = shop.annul(uid);
    EXPECT_EQ(balance(shop), "16000 a 137500");
    EXPECT_EQ(at(sale, "/commercial_state"), "anulada");
    EXPECT_EQ(at(sale, "/void_reason"), "se arrepintió");
    EXPECT_EQ(at(sale, "/paid_minor"), "476");
    EXPECT_EQ(sale.at("payments").as_array().size(), 0);
    EXPECT_EQ(history(sale).back(), "Anulada: se arrepintió (stock devuelto)");
    EXPECT_EQ(shop.value<string>("SELECT status || void_reason FROM payments"), "anuladose arrepintió");
    EXPECT_EQ(shop.value<string>("SELECT reason FROM audit_log ORDER BY id DESC"), "se arrepintió");
    EXPECT_EQ(shop.refused("void_sale", fmt::format(R"({{"uid":"{}","reason":"otra vez"}})", uid)),
              "La venta ya está anulada");
    EXPECT_EQ(shop.refused("void_sale", fmt::format(R"({{"uid":"{}","reason":" "}})", uid)),
              "Escribe el motivo de la anulación: queda en la auditoría");
}

TEST(VoidSale, OnlyWhatWasDispatchedReturns) {
    Shop shop;
    shop.product("Silla", 100, 0, 0, "reservar");
    string uid = shop.draft(Shop::line("Silla", 5, 100));
    auto sale = shop.effect(uid);
    EXPECT_EQ(history(sale).at(2),
              "1 producto queda por despachar: se descuenta del stock al despachar (Inventario → Por despachar)");
    shop.arrives("Silla", 5, 100);
    dispatch(shop, 3000);
    EXPECT_EQ(balance(shop), "2000 a 1000000");
    sale = shop.annul(uid);
    EXPECT_EQ(balance(shop), "5000 a 1000000");
    EXPECT_EQ(shop.call("pending_dispatches").as_array().size(), 0);
    EXPECT_EQ(*(history(sale).end() - 2), "Reservas por despachar liberadas");
}

TEST(VoidSale, ADraftHasNothingToReturnAndABankLineWaitsAgain) {
    Shop shop;
    shop.product("Silla", 100, 10, 10);
    string draft = shop.draft(Shop::line("Silla", 4, 100)), uid = shop.draft(Shop::line("Silla", 4, 100));
    EXPECT_THAT(history(shop.annul(draft)), ElementsAre("Creada como borrador", "Anulada: se arrepintió"));
    shop.effect(uid);
    shop.db().script(
        "INSERT INTO bank_statements (uid, money_account_id, imported_at) SELECT 'e', id, '' FROM money_accounts;"
        "INSERT INTO bank_statement_lines (uid, statement_id, money_account_id, line_date, description,"
        " amount_minor, fingerprint, status, payment_id, note)"
        " SELECT 'l', 1, money_account_id, '2025-03-14', 'Depósito', 476, 'f', 'conciliado', id, 'n' FROM payments");
    shop.annul(uid);
    EXPECT_EQ(
        shop.value<string>("SELECT status || ifnull(payment_id, '') || ifnull(note, '') FROM bank_statement_lines"),
        "pendiente");
}

TEST(Dispatch, OldestReservationsAreCoveredFirst) {
    Shop shop;
    shop.product("Silla", 100, 7, 10, "reservar");
    string first = shop.draft(Shop::line("Silla", 5, 100)), second = shop.draft(Shop::line("Silla", 4, 100));
    shop.effect(first);
    shop.effect(second);
    auto figures = [](const json::value& row) {
        return at(row, "/reserved_milli") + " " + at(row, "/missing_milli") + " " + at(row, "/on_hand_milli");
    };
    auto rows = shop.call("pending_dispatches");
    EXPECT_EQ(figures(rows.at(0)), "5000 0 7000");
    EXPECT_EQ(figures(rows.at(1)), "2000 2000 7000");
    EXPECT_EQ(figures(shop.sale(second).at("dispatch").at(0)), "2000 2000 7000");

    rows = dispatch(shop, 1500);
    EXPECT_EQ(at(rows, "/0/pending_milli"), "3500");
    EXPECT_EQ(history(shop.sale(first)).back(), "Despachado 1,5 un de Silla; quedan 3,5 por despachar");
    EXPECT_EQ(dispatch(shop, 3500).as_array().size(), 1);
    EXPECT_EQ(history(shop.sale(first)).back(), "Despachado 3,5 un de Silla (completo)");
    EXPECT_EQ(shop.refused("dispatch_items", R"({"id":1,"qtyMilli":1000,"date":null})"),
              "No se encontró el pedido por despachar");
    EXPECT_EQ(shop.refused("dispatch_items", R"({"id":2,"qtyMilli":4000,"date":null})"),
              "No hay stock suficiente de Silla para despachar: registra la compra o la recepción primero");
}

TEST(Void, ReopensTheAccountAndTheWarehouseThatItTouches) {
    Shop shop;
    shop.product("pan", 1000, 1, 400);
    string sale = shop.draft(Shop::line("pan", 1, 1000));
    shop.effect(sale);
    auto accounts = shop.call("create_money_account", R"({"input":{"kind":"banco","name":"Banco","opening_minor":0}})");
    shop.call("transfer_money",
              fmt::format(R"({{"input":{{"from_uid":"{}","to_uid":"{}","date":"2025-03-14","amount_minor":1190}}}})",
                          at(accounts, "/0/uid"), at(accounts, "/1/uid")));
    shop.call("archive_money_account", Shop::of(at(accounts, "/0/uid")));
    auto warehouses = shop.call("create_warehouse", R"({"name":"Nueva"})");
    shop.call("set_default_warehouse", Shop::of(at(warehouses, "/1/uid")));
    shop.call("archive_warehouse", Shop::of(at(warehouses, "/0/uid")));

    shop.annul(sale);
    auto till = shop.call("money_accounts").at(0), old = shop.call("warehouses").at(1);
    EXPECT_EQ(at(till, "/name") + " " + at(till, "/archived") + " " + at(till, "/balance_minor"), "Caja false -1190");
    EXPECT_EQ(at(old, "/code") + " " + at(old, "/archived") + " " + at(old, "/stock_value_minor"), "B1 false 400");
}

}  // namespace
}  // namespace orvane
