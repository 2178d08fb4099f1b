#include "support.hpp"

namespace orvane {
namespace {

// A supplier with 30 days to pay, and a product that keeps stock.
struct Shop : TestBusiness {
    string supplier =
        at(call("add_supplier", R"({"input":{"name":"Distribuidora Sur","payment_terms_days":30}})"), "/uid");
    string flour = "harina";

    Shop() {
        call("update_business", R"({"patch":{"tax_enabled":true,"tax_rate_user_ppm":190000}})");
        db().script("INSERT INTO products (uid, name, created_at) VALUES ('harina', 'Harina', '')");
    }
    string line(int64_t qty_milli, int64_t cost) const {
        return fmt::format(
            R"({{"product_uid":"harina","description":"Harina","qty_milli":{},"unit_cost_minor":{},"taxable":true}})",
            qty_milli, cost);
    }
    string purchase(string_view lines, string_view more = R"("receive_stock":true)") const {
        return fmt::format(R"({{"input":{{"supplier_uid":"{}","issue_date":"2025-03-10","lines":[{}],{}}}}})", supplier,
                           lines, more);
    }
    string stock() { return value<string>("SELECT on_hand_milli || ' a ' || avg_cost_e4 FROM stock_balances"); }
    string notes(const json::value& record) {
        string all;
        for (auto& entry : record.at("timeline").as_array()) all += at(entry, "/text") + "\n";
        return all;
    }
    int64_t rows(string_view table) { return value<int64_t>(fmt::format("SELECT count(*) FROM {}", table)); }
};

string with_uid(const json::value& record, string_view more = "") {
    return fmt::format(R"({{"uid":"{}"{}}})", at(record, "/uid"), more);
}

TEST(Purchases, GoodsDebtAndInstalmentsFollowTheDocument) {
    Shop shop;
    auto purchase = shop.call(
        "register_purchase",
        shop.purchase(shop.line(5000, 1200), R"("receive_stock":true,"doc_kind":"Factura","doc_number":" 1234 ")"));
    EXPECT_EQ(at(purchase, "/number") + " " + at(purchase, "/total_minor") + " " + at(purchase, "/due_date") + " " +
                  at(purchase, "/received_stock"),
              "COM-000001 7140 2025-04-09 true");
    EXPECT_EQ(shop.stock(), "5000 a 12000000");
    EXPECT_EQ(
        shop.notes(purchase),
        "Registrado Factura Nº 1234\nMercadería ingresada a bodega (REC-000001): stock y costo promedio actualizados\n"
        "Queda en Dinero que debes (vence 2025-04-09)\n");
    EXPECT_EQ(shop.refused("register_purchase",
                           shop.purchase(shop.line(1000, 1),
                                         R"("receive_stock":false,"doc_kind":"Factura","doc_number":"1234")")),
              "Ya registraste ese documento de este proveedor");

    auto pay = [&](int64_t amount) {
        return with_uid(purchase,
                        fmt::format(R"(,"amountMinor":{},"method":"Transferencia","date":"2025-03-12")", amount));
    };
    EXPECT_EQ(at(shop.call("pay_purchase", pay(7000)), "/payment_state"), "abonada");
    EXPECT_EQ(shop.refused("pay_purchase", pay(141)), "El pago supera el saldo pendiente");
    auto paid = shop.call("pay_purchase", pay(140));
    EXPECT_EQ(at(paid, "/payment_state") + " " + at(paid, "/payments/1/method"), "pagada Transferencia");
    EXPECT_EQ(shop.value<string>("SELECT status FROM payables"), "pagada");
}

TEST(Purchases, WithoutGoodsTheReceiptIsVoid) {
    Shop shop;
    auto purchase =
        shop.call("register_purchase",
                  shop.purchase(R"({"description":"Aseo","qty_milli":1000,"unit_cost_minor":0,"taxable":false})",
                                R"("receive_stock":true,"paid_method":"efectivo")"));
    EXPECT_EQ(at(purchase, "/received_stock") + " " + at(purchase, "/payment_state") + " " + shop.notes(purchase),
              "false pagada Registrado\n");
    EXPECT_EQ(shop.value<string>("SELECT number || status FROM receipts"), "REC-000001anulada");
    EXPECT_EQ(shop.rows("stock_movements") + shop.rows("payables") + shop.rows("payments"), 0);
}

TEST(Purchases, VoidingUndoesStockAndPaymentsAndFreesTheNumber) {
    Shop shop;
    shop.call("register_purchase", shop.purchase(shop.line(3000, 1000)));
    string wrong = shop.purchase(
        shop.line(5000, 1200), R"("receive_stock":true,"doc_kind":"Factura","doc_number":"7","due_date":"2025-03-20",)"
                               R"("paid_method":"efectivo")");
    auto purchase = shop.call("register_purchase", wrong);
    EXPECT_EQ(at(purchase, "/due_date") + " " + at(purchase, "/payment_state"), "2025-03-20 pagada");
    EXPECT_EQ(shop.refused("void_purchase", with_uid(purchase, R"(,"reason":"  ")")),
              "Escribe el motivo de la anulación");

    auto voided = shop.call("void_purchase", with_uid(purchase, R"(,"reason":"precio malo")"));
    EXPECT_EQ(shop.stock(), "3000 a 10000000");
    EXPECT_EQ(at(voided, "/doc_number") + " " + at(voided, "/payments"), "7 (anulado COM-000002) []");
    EXPECT_EQ(shop.value<string>("SELECT status || void_reason FROM payments"), "anuladoCompra anulada: precio malo");
    EXPECT_EQ(shop.refused("void_purchase", with_uid(purchase, R"(,"reason":"otra vez")")),
              "El documento ya está anulado");
    shop.call("register_purchase", wrong);
}

TEST(Purchases, WhatIsRefusedLeavesNothing) {
    Shop shop;
    int64_t entries = shop.rows("audit_log");
    struct Case {
        string args, refusal;
    };
    for (auto& [args, refusal] : vector<Case>{
             {shop.purchase(""), "Agrega al menos un producto o servicio"},
             {shop.purchase(shop.line(0, 1)), "Revisa la línea 1: la cantidad debe ser mayor que cero"},
             {shop.purchase(shop.line(1, 1) + "," + shop.line(1, -1)), "Revisa la línea 2: el costo no es válido"},
             {shop.purchase(shop.line(1000, 1), R"("receive_stock":false,"due_date":"2025-03-09")"),
              "El vencimiento no puede ser anterior al documento"},
             {shop.purchase(shop.line(1000, 1),
                            R"("receive_stock":true,"paid_method":"efectivo","paid_account_uid":"nadie")"),
              "No se encontró la cuenta de dinero"},
         })
        EXPECT_EQ(shop.refused("register_purchase", args), refusal);
    EXPECT_EQ(shop.rows("purchases") + shop.rows("receipts") + shop.rows("stock_movements") + shop.rows("audit_log"),
              entries);
}

TEST(PurchaseOrders, AreReceivedInPartsAndInvoicedOnce) {
    Shop shop;
    auto order_args = [&](string_view lines) {
        return fmt::format(
            R"({{"input":{{"supplier_uid":"{}","issue_date":"2025-03-10","expected_date":"","lines":[{}]}}}})",
            shop.supplier, lines);
    };
    string service = R"({"description":"Flete","qty_milli":1000,"unit_cost_minor":500,"taxable":false})";
    auto order = shop.call("save_purchase_order", order_args(shop.line(6000, 100) + "," + service));
    auto receive = [&](string_view lines) {
        return with_uid(order, fmt::format(R"(,"lines":[{}],"date":"2025-03-11")", lines));
    };
    EXPECT_EQ(shop.refused("receive_purchase_order", receive("")), "Emite la orden antes de recibir mercadería");
    shop.call("issue_purchase_order", with_uid(order));

    EXPECT_EQ(shop.refused("receive_purchase_order",
                           receive(R"({"line_no":1,"qty_milli":4000},{"line_no":1,"qty_milli":4000})")),
              "Línea 1: puedes recibir hasta lo pendiente de la orden");
    EXPECT_EQ(shop.refused("receive_purchase_order", receive(R"({"line_no":9,"qty_milli":0})")),
              "Indica qué cantidades llegaron");
    auto part = shop.call("receive_purchase_order",
                          receive(R"({"line_no":1,"qty_milli":4000},{"line_no":1,"qty_milli":1000})"));
    EXPECT_EQ(at(part, "/status") + " " + at(part, "/lines/0/received_milli") + " " + shop.stock(),
              "parcial 5000 5000 a 1000000");
    EXPECT_EQ(shop.refused("void_purchase_order", with_uid(order, R"(,"reason":"x")")),
              "Una orden con mercadería recibida no se anula: registra el documento de compra de lo recibido");
    EXPECT_EQ(at(shop.call("receive_purchase_order", receive("")), "/status"), "recibida");
    EXPECT_EQ(shop.refused("receive_purchase_order", receive("")), "Esta orden ya fue recibida completa");

    string linked = fmt::format(R"("order_uid":"{}","receive_stock":)", at(order, "/uid"));
    EXPECT_EQ(shop.refused("register_purchase", shop.purchase(shop.line(6000, 100), linked + "true")),
              "La mercadería de una orden de compra se recibe desde la orden");
    auto purchase = shop.call("register_purchase", shop.purchase(shop.line(6000, 100), linked + "false"));
    EXPECT_EQ(at(purchase, "/order_number"), "OC-000001");
    auto done = shop.call("purchase_order", with_uid(order));
    EXPECT_EQ(at(done, "/receipts/1/number") + " " + at(done, "/purchases/0/number"), "REC-000002 COM-000001");
    EXPECT_EQ(shop.stock(), "6000 a 1000000");
    auto prices = shop.call("price_history", R"({"productUid":"harina"})");
    EXPECT_EQ(at(prices, "/0/document") + " " + at(prices, "/1/document"), "COM-000001 OC-000001");
}

TEST(PurchaseOrders, OnlyDraftsAreRewritten) {
    Shop shop;
    auto args = [&](string_view lines, string_view uid) {
        return fmt::format(R"({{"input":{{"supplier_uid":"{}","issue_date":"2025-03-10","lines":[{}]}},"uid":{}}})",
                           shop.supplier, lines, uid);
    };
    auto order = shop.call("save_purchase_order",
                           args(shop.line(1000, 1) + "," + shop.line(2000, 1) + "," + shop.line(3000, 1), "null"));
    string uid = "\"" + at(order, "/uid") + "\"";
    auto rewritten = shop.call("save_purchase_order", args(shop.line(9000, 1) + "," + shop.line(8000, 1), uid));
    EXPECT_EQ(at(rewritten, "/number") + " " + at(rewritten, "/lines/1/line_no") + " " +
                  std::to_string(rewritten.at("lines").as_array().size()),
              "OC-000001 2 2");
    shop.call("issue_purchase_order", with_uid(order));
    EXPECT_EQ(shop.refused("save_purchase_order", args(shop.line(1, 1), uid)),
              "Una orden emitida no se modifica: anúlala con motivo y crea otra");
    auto voided = shop.call("void_purchase_order", with_uid(order, R"(,"reason":" no llegó ")"));
    EXPECT_EQ(at(voided, "/status") + " " + at(voided, "/void_reason"), "anulada no llegó");
}

TEST(Purchases, TheInvoicedPriceIsLaterNewsThanTheOrderOfItsDay) {
    Shop shop;
    shop.call("issue_purchase_order", with_uid(shop.call("save_purchase_order", shop.purchase(shop.line(1000, 500)))));
    shop.call("register_purchase", shop.purchase(shop.line(1000, 550)));
    auto history = shop.call("price_history", R"({"productUid":"harina"})");
    EXPECT_EQ(at(history, "/0/unit_price_minor") + " " + at(history, "/1/unit_price_minor"), "550 500");
}

}  // namespace
}  // namespace orvane
