#include "imports/importer.hpp"

namespace orvane {
namespace {

TEST(ImportCosts, RefuseTheFirstWrongFieldAndLeaveNothing) {
    Importer shop;
    shop.call("save_import", shop.edit(R"("rate_e6":null)"));
    const std::pair<string_view, string_view> cases[] = {
        {R"("kind":"Flete")", "Tipo de costo no válido"},
        {R"("currency_code":"XXX")", "Moneda no registrada"},
        {R"("amount_minor":0)", "El monto debe ser mayor que cero"},
        {R"("amount_minor":10000000000001)", "El monto debe ser mayor que cero"},
        {R"("rate_e6":0)", "El tipo de cambio no es válido"},
        {R"("currency_code":"EUR")", "Indica el tipo de cambio de EUR para este costo"},
        {R"("allocation_basis":"kilos")", "Criterio de reparto no válido"},
        {R"("supplier_uid":"nadie")", "No se encontró el proveedor del costo"},
        {R"("cost_date":"ayer")", "La fecha del costo no es una fecha válida"},
        {R"("payment":"Pagado")", "Indica si el costo está pagado o por pagar"},
        {R"("due_date":"nunca")", "El vencimiento no es una fecha válida"},
        {R"("payment":"por_pagar","currency_code":"USD")", "Falta el tipo de cambio para llevar este costo a Dinero"},
        {R"("payment":"pagado")", "Indica el medio de pago"},
        {R"("payment":"pagado","paid_method":"Cheque","paid_account_uid":"ninguna")",
         "No se encontró la cuenta de dinero"},
        {R"("payment":"por_pagar","currency_code":"USD","amount_minor":10000000000000,"rate_e6":101000000)",
         "El monto excede el rango permitido"},
        {R"("currency_code":"USD","amount_minor":10000000000000,"rate_e6":9000000000000000000)",
         "El monto excede el rango permitido"},
    };
    for (auto [changes, message] : cases) EXPECT_EQ(shop.refused("add_import_cost", shop.cost(changes)), message);
    EXPECT_EQ(shop.column("SELECT kind FROM import_costs UNION SELECT status FROM payables"), "");
    EXPECT_EQ(figures(shop.call("add_import_cost", shop.cost(R"("currency_code":"USD")")),
                      {"/calc/notes/0", "/calc/notes/1"}),
              "Falta el tipo de cambio: la mercadería quedó en $0. "
              "Flete internacional en USD no tiene tipo de cambio: no se sumó.");
}

TEST(ImportCosts, ADebtIsPaidInPartsAlsoAfterClosing) {
    Importer shop;
    auto owed = shop.call("add_import_cost",
                          shop.cost(R"("kind":"iva_importacion","payment":"por_pagar","cost_date":"2025-03-10")"));
    EXPECT_EQ(last_note(owed),
              "Costo real iva de importación: IVA de importación · queda en Dinero que debes (vence 2025-03-10)");
    EXPECT_EQ(shop.refused("update_import_cost", shop.cost("", 1)),
              "Este costo ya está en Dinero: anúlalo y regístralo de nuevo");
    EXPECT_EQ(last_note(shop.call("pay_import_cost", shop.payment(1, 26'999))),
              "Abono de iva de importación (Transferencia) · EGR-000001");
    shop.stage("ordenada");
    shop.call("receive_import", shop.arrival(""));
    EXPECT_THAT(last_note(shop.call("close_import", shop.args())), testing::EndsWith("diferencia +$0"));
    for (int64_t amount : {0, 2})
        EXPECT_EQ(shop.refused("pay_import_cost", shop.payment(1, amount)),
                  "El monto debe ser mayor que cero y no superar el saldo");
    auto paid = shop.call("pay_import_cost", shop.payment(1, 1));
    EXPECT_EQ(last_note(paid), "Pago final de iva de importación (Transferencia) · EGR-000002");
    EXPECT_EQ(figures(paid, {"/costs/0/payable_paid_minor", "/costs/0/payments/1/amount_minor",
                             "/costs/0/payments/1/method"}),
              "27000 1 Transferencia");
    EXPECT_EQ(shop.refused("pay_import_cost", shop.payment(1, 1)), "Este costo no tiene saldo por pagar");
    EXPECT_EQ(shop.column("SELECT status FROM payables"), "pagada");
}

TEST(ImportCosts, WhatIsInDineroKeepsItsPesos) {
    Importer shop;
    shop.call("add_import_cost",
              shop.cost(R"("currency_code":"USD","amount_minor":10000,"payment":"pagado","paid_method":"Efectivo")"));
    shop.call("add_import_cost", shop.cost(R"("currency_code":"USD","amount_minor":10000)"));
    shop.call("add_import_cost", shop.cost(R"("currency_code":"USD","amount_minor":10000,"rate_e6":800000000)"));
    auto worth = [&](string_view changes) {
        return figures(shop.call("save_import", shop.edit(changes)),
                       {"/costs/0/amount_clp", "/costs/1/amount_clp", "/costs/2/amount_clp", "/calc/freight_clp"});
    };
    EXPECT_EQ(worth(R"("rate_e6":950000000)"), "90000 95000 80000 265000");
    EXPECT_EQ(worth(R"("currency_code":"EUR")"), "90000 0 80000 170000");
    EXPECT_EQ(shop.column("SELECT amount_minor || ' ' || payment_date FROM payments"), "90000 2025-03-14");
}

TEST(ImportCosts, EstimatesGoAndRealOnesAreVoidedWithTheirPayments) {
    Importer shop;
    auto balance = [&] { return at(shop.call("money_accounts"), "/0/balance_minor"); };
    shop.call("add_import_cost", shop.cost(R"("payment":"pagado","paid_method":"")"));
    shop.call("add_import_cost", shop.cost(R"("payment":"por_pagar","amount_minor":500)"));
    for (int twice : {1, 2}) {
        shop.call("pay_import_cost", shop.payment(2, 100 * twice));
        shop.call("add_import_cost", shop.cost(R"("is_estimate":true,"payment":"pagado","amount_minor":7)"));
    }
    EXPECT_EQ(balance(), "-27300");
    EXPECT_EQ(last_note(shop.call("remove_import_cost", shop.args(R"("costId":3)"))),
              "Estimado quitado: Flete internacional");
    EXPECT_EQ(shop.refused("remove_import_cost", shop.args(R"("costId":1,"reason":" ")")),
              "Escribe el motivo: los costos reales se anulan, no se borran");
    auto removed = shop.call("remove_import_cost", shop.args(R"("costId":1,"reason":"repetido")"));
    EXPECT_EQ(last_note(removed),
              "Costo anulado: Flete internacional · repetido · sus pagos se anularon y el dinero vuelve a la cuenta");
    EXPECT_EQ(figures(removed, {"/calc/freight_clp", "/costs/0/payable_due", "/costs/0/payments"}) + " " + balance(),
              "507 null [] -300");
    EXPECT_EQ(shop.refused("pay_import_cost", shop.payment(1, 1)), "No se encontró ese costo");

    EXPECT_EQ(last_note(shop.call("void_import", shop.args(R"("reason":" sin stock ")"))),
              "Anulada: sin stock · los pagos de sus costos se anularon");
    EXPECT_EQ(balance() + " " + shop.column("SELECT status FROM import_costs UNION ALL SELECT status FROM payables"),
              "0 anulado, anulado, vigente, anulada, anulada");
    EXPECT_EQ(shop.refused("void_import", shop.args(R"("reason":"otra vez")")), "La importación ya está anulada");
}

TEST(ImportCosts, BelongToTheirImport) {
    Importer shop;
    shop.call("add_import_cost", shop.cost(R"("payment":"por_pagar")"));
    shop.import = at(shop.call("save_import", R"({"input":)" + shop.input() + "}"), "/uid");
    EXPECT_EQ(shop.refused("update_import_cost", shop.cost("", 1)), "No se encontró ese costo");
    EXPECT_EQ(shop.refused("remove_import_cost", shop.args(R"("costId":1,"reason":"x")")), "No se encontró ese costo");
    EXPECT_EQ(shop.refused("pay_import_cost", shop.payment(1, 1)), "No se encontró ese costo");
}

TEST(ImportCosts, ARefusalForWantOfARightChangesNothing) {
    Importer shop;
    auto& rights = shop.program.company().user->permissions;
    rights = {"comex.editar", "comex.ver"};
    EXPECT_EQ(at(shop.reply("add_import_cost", shop.cost(R"("payment":"por_pagar")")), "/refused/code"), "sin_permiso");
    rights = {"comex.editar", "dinero.registrar"};
    EXPECT_EQ(at(shop.reply("add_import_cost", shop.cost(R"("payment":"por_pagar")")), "/refused/code"), "sin_permiso");
    EXPECT_EQ(shop.column("SELECT kind FROM import_costs"), "");
}

TEST(ImportCosts, TheLargestThatAreAcceptedCanBeSeenEverywhere) {
    Importer shop;
    string heavy =
        patched(Importer::drills, R"("qty_milli":1000000000000,"unit_price_minor":100000,"weight_g":1000000000)");
    shop.call("save_import", shop.edit(fmt::format(R"("allocation_basis":"peso","items":[{}])", heavy)));
    shop.call("add_import_cost", shop.cost(R"("amount_minor":10000000000000,"payment":"por_pagar")"));
    shop.call("add_import_cost", shop.cost(R"("amount_minor":1000000000000,"currency_code":"USD","kind":"otros")"));
    EXPECT_EQ(shop.refused("save_import", shop.edit(R"("rate_e6":1001000000)")),
              "El monto excede el rango permitido");  // of that last cost
    shop.stage("ordenada");
    EXPECT_EQ(at(shop.call("receive_import", shop.arrival("")), "/landed_total_clp"), "973600000000000");
    shop.call("product_inventory", R"({"uid":"taladro"})");
    for (auto view : {"inventory_overview", "warehouses"}) shop.call(view);
}

}  // namespace
}  // namespace orvane
