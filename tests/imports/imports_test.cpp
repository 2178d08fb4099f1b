#include "imports/importer.hpp"
#include "other_window.hpp"

namespace orvane {
namespace {

using testing::HasSubstr;

TEST(Imports, RefuseTheFirstWrongField) {
    Importer shop;
    auto line = [](string_view changes) {
        return fmt::format(R"("items":[{},{}])", Importer::drills, patched(Importer::saws, changes));
    };
    const std::pair<string, string> cases[] = {
        {R"("purchase_date":"2025-3-1","items":[])", "La fecha de compra no es una fecha válida"},
        {R"("eta":"pronto")", "La fecha estimada de llegada no es una fecha válida"},
        {R"("supplier_uid":"nadie")", "No se encontró el proveedor"},
        {R"("currency_code":"usd")", "Elige una moneda registrada en Configuración → Monedas"},
        {R"("rate_e6":0)", "El tipo de cambio no es válido"},
        {R"("incoterm":" fob ")", "El Incoterm fob no está en la guía"},
        {R"("transport_mode":"marítimo")", "Medio de transporte no válido"},
        {R"("allocation_basis":"Valor")", "Criterio de reparto no válido"},
        {R"("vat_ppm":1000001)", "La tasa de IVA de importación debe estar entre 0 % y 100 %"},
        {R"("notional_insurance_ppm":-1)", "El seguro teórico debe estar entre 0 % y 100 %"},
        {R"("transport_freight_minor":-1)", "Revisa el flete del documento de transporte"},
        {R"("items":[])", "Agrega al menos un producto a la importación"},
        {line(R"("product_uid":"nada")"), "No se encontró el producto de la línea 2"},
        {line(R"("description":" ")"), "Línea 2: escribe la descripción del producto"},
        {line(R"("qty_milli":0)"), "Línea 2: la cantidad debe ser mayor que cero"},
        {line(R"("unit_price_minor":-1)"), "Línea 2: el precio no es válido"},
        {line(R"("volume_cm3":-1)"), "Línea 2: peso y volumen no pueden ser negativos"},
        {line(R"("weight_g":1000000001)"), "Línea 2: revisa el peso y el volumen"},
        {line(R"("duty_ppm":1000001)"), "Línea 2: el arancel debe estar entre 0 % y 100 %"},
        {line(R"("hs_code":"123456789012345678901")"), "La partida arancelaria admite hasta 20 caracteres"},
        {line(R"("qty_milli":12000,"unit_price_minor":10000000000000)"), "El monto excede el rango permitido"},
        {line(R"("qty_milli":1000000000000,"unit_price_minor":10000000000000)"), "El monto excede el rango permitido"},
    };
    for (auto& [changes, message] : cases)
        EXPECT_EQ(shop.refused("save_import", R"({"input":)" + shop.input(changes) + "}"), message);
    auto next =
        shop.call("save_import",
                  R"({"uid":"","input":)" +
                      shop.input(R"("incoterm":" CIF ","transport_mode":"","purchase_date":" ","notes":" a ")") + "}");
    EXPECT_EQ(figures(next, {"/number", "/incoterm_version", "/incoterm_info/content/transporte", "/transport_mode",
                             "/purchase_date", "/notes"}),
              "IMP-000002 2020 maritimo null null a");
}

TEST(Imports, TheFirstConfirmationKeepsItsEstimate) {
    Importer shop;
    shop.call("save_import", shop.edit(R"("rate_e6":null)"));
    EXPECT_EQ(shop.refused("set_import_stage", shop.args(R"("stage":"pagada")")),
              "Indica el tipo de cambio antes de confirmar la importación");
    EXPECT_EQ(shop.refused("set_import_stage", shop.args(R"("stage":"Ordenada")")), "Etapa no válida");
    EXPECT_EQ(shop.refused("set_import_stage", shop.args(R"("stage":"cerrada")")),
              "Usa “Cerrar importación” para fijar el costo final");
    shop.call("save_import", shop.edit(R"("shipment_date":"2025-02-01")"));
    auto confirmed = shop.call("set_import_stage", shop.args(R"("stage":"ordenada","note":" anticipo ")"));
    EXPECT_EQ(last_note(confirmed),
              "Etapa: Ordenada · anticipo · se guardó el costo estimado para compararlo al cerrar");
    EXPECT_EQ(figures(confirmed, {"/estimated_landed_clp", "/purchase_date", "/stage_history/0/from_stage",
                                  "/stage_history/0/note"}),
              "275400 2025-03-14 cotizacion anticipo");
    EXPECT_EQ(shop.stage("ordenada"), confirmed);
    EXPECT_EQ(figures(shop.stage("en_transito"), {"/shipment_date", "/arrival_date"}), "2025-02-01 null");

    shop.stage("cotizacion");
    shop.call("save_import",
              shop.edit(fmt::format(R"("rate_e6":950000000,"items":[{},{},{}])", Importer::saws,
                                    patched(Importer::drills, R"("product_uid":null)"), Importer::drills)));
    auto again = shop.stage("internacion");
    EXPECT_EQ(last_note(again), "Etapa: En internación");
    EXPECT_EQ(figures(again, {"/estimated_landed_clp", "/arrival_date", "/items/0/estimated_unit_cost_e4",
                              "/items/1/estimated_unit_cost_e4", "/items/2/estimated_unit_cost_e4"}),
              "275400 2025-03-14 360000000 null 95400000");
}

TEST(Imports, DelaysAreKeptAndMoveTheStockThatIsComing) {
    Importer shop;
    auto coming = [&] {
        return figures(shop.call("product_inventory", R"({"uid":"taladro"})"),
                       {"/analysis/in_purchase_milli", "/analysis/next_arrival"});
    };
    EXPECT_EQ(last_note(shop.call("change_import_eta", shop.args(R"("eta":"2025-04-01")"))), "ETA: 2025-04-01");
    EXPECT_EQ(coming(), "0 null");
    shop.stage("ordenada");
    EXPECT_EQ(shop.refused("change_import_eta", shop.args(R"("eta":"2025-04-13","reason":" ")")),
              "Indica por qué cambió la fecha de llegada (queda en el historial)");
    string delay = shop.args(R"("eta":"2025-04-13","reason":"transbordo")");
    auto delayed = shop.call("change_import_eta", delay);
    EXPECT_EQ(last_note(delayed), "ETA cambió de 2025-04-01 a 2025-04-13: transbordo");
    EXPECT_EQ(shop.call("change_import_eta", delay), delayed);
    EXPECT_EQ(coming(), "10000 2025-04-13");

    EXPECT_EQ(at(shop.call("save_import", shop.edit("")), "/eta"), "2025-04-13");
    EXPECT_EQ(figures(shop.call("save_import", shop.edit(R"("eta":"2025-03-28")")),
                      {"/eta_history/1/reason", "/eta_history/2/reason"}),
              "transbordo null");
    EXPECT_EQ(figures(shop.call("list_imports", R"({"view":"en_curso","query":""})"),
                      {"/0/eta_changes", "/0/eta_shift_days", "/0/items"}),
              "2 -4 2");
}

TEST(Imports, AreListedByArrivalAndFoundHoweverTyped) {
    Importer shop;
    auto add = [&](string_view changes) {
        shop.import = at(shop.call("save_import", R"({"input":)" + shop.input(changes) + "}"), "/uid");
    };
    add(R"("eta":"2025-01-01","supplier_uid":null,"notes":"Dólar al 50%")");
    shop.call("void_import", shop.args(R"("reason":"no")"));
    add(R"("eta":"2025-06-01")");
    shop.stage("ordenada");
    add(R"("eta":"2025-05-01","items":[{"description":"Lámpara","qty_milli":1,"unit_price_minor":1}])");
    auto listed = [&](string_view view, string_view query) {
        string numbers;
        json::value rows = shop.call("list_imports", fmt::format(R"({{"view":"{}","query":"{}"}})", view, query));
        for (auto& row : rows.as_array()) numbers += at(row, "/number").back();
        return numbers;
    };
    EXPECT_EQ(listed("todas", " ") + " " + listed("cotizaciones", "") + " " + listed("en_curso", "") + " " +
                  listed("anuladas", ""),
              "4312 41 3 2");
    for (auto [query, numbers] :
         {std::pair{"NANDU", "431"}, {"lampara", "4"}, {"imp-000003", "3"}, {"dolar", "2"}, {"%", "2"}})
        EXPECT_EQ(listed("todas", query), numbers) << query;
    EXPECT_EQ(figures(shop.call("incoterms"), {"/0/code", "/0/content/agregar/0", "/3/name", "/10/code"}),
              "EXW otros Franco a bordo DDP");
}

TEST(Imports, GoodsArriveInPartsAtTheCostOfTheirDay) {
    Importer shop;
    EXPECT_EQ(shop.refused("receive_import", shop.arrival("")),
              "Confirma la importación (pásala a Ordenada) antes de recibir");
    shop.call("add_import_cost", shop.cost(R"("is_estimate":true)"));
    shop.stage("arribada");
    EXPECT_EQ(shop.refused("receive_import", shop.arrival("[1,10001]")), "Taladro: puedes recibir hasta lo pendiente");
    EXPECT_EQ(shop.refused("receive_import", shop.arrival("[1,4000],[2,-1]")),
              "Sierra: puedes recibir hasta lo pendiente");
    EXPECT_EQ(shop.refused("receive_import", shop.arrival("[1,0],[1,5],[9,5]")), "Indica qué cantidades llegaron");

    auto part = shop.call("receive_import", shop.arrival("[1,4000]"));  // 99.000 and 6 % of it, for ten
    EXPECT_EQ(last_note(part),
              "Recepción parcial (REC-000001): stock y costo promedio actualizados al costo puesto en bodega"
              " · incluye costos estimados");
    EXPECT_EQ(figures(part, {"/stage", "/reception_date", "/landed_total_clp", "/editable", "/receivable"}),
              "arribada null 302940 false true");
    EXPECT_EQ(shop.refused("set_import_stage", shop.args(R"("stage":"arribada")")),
              "Ya se recibió mercadería: completa la recepción");
    EXPECT_EQ(figures(shop.call("product_inventory", R"({"uid":"taladro"})"),
                      {"/awaited/0/source_type", "/awaited/0/number", "/awaited/0/qty_milli"}),
              "IMP IMP-000001 6000");
    EXPECT_THAT(shop.refused("save_import", shop.edit("")), HasSubstr("solo puedes cambiar costos"));
    EXPECT_THAT(shop.refused("void_import", shop.args(R"("reason":"no")")), HasSubstr("no se puede anular"));
    EXPECT_EQ(shop.refused("close_import", shop.args()), "Solo se cierra una importación recibida completa");

    shop.call("update_import_cost", shop.cost(R"("is_estimate":true,"amount_minor":30000)", 1));
    auto rest = shop.call("receive_import", shop.arrival(""));
    EXPECT_EQ(
        figures(rest, {"/stage", "/reception_date", "/stage_history/1/note", "/receipts/1/number", "/receivable"}),
        "recibida 2025-03-13 REC-000002 REC-000002 false");
    EXPECT_THAT(shop.refused("close_import", shop.args()), HasSubstr("Quedan costos estimados"));
    EXPECT_EQ(shop.refused("change_import_eta", shop.args(R"("eta":"2025-04-01")")),
              "La mercadería ya llegó: la ETA no cambia");
    EXPECT_EQ(last_note(shop.call("update_import_cost", shop.cost(R"("amount_minor":24000)", 1))),
              "Flete internacional actualizado: ahora es el monto real");

    auto closed = shop.call("close_import", shop.args());
    EXPECT_EQ(last_note(closed), "Cerrada: costo final $299.880 · estimado $302.940 · diferencia −$3.060");
    EXPECT_EQ(figures(closed, {"/landed_total_clp", "/fob_minor", "/items/0/landed_unit_cost_e4",
                               "/items/0/stock_unit_cost_e4"}),
              "299880 30000 103880000 105576000");  // the stock keeps what it entered at
    EXPECT_EQ(shop.column("SELECT qty_milli || ' a ' || unit_cost_e4 FROM stock_movements"),
              "4000 a 104940000, 6000 a 106000000, 5000 a 400000000");
    EXPECT_EQ(shop.column("SELECT on_hand_milli || ' a ' || avg_cost_e4 FROM stock_balances"),
              "10000 a 105576000, 5000 a 400000000");
    EXPECT_THAT(json::serialize(shop.call("product_inventory", R"({"uid":"sierra"})")),
                HasSubstr(shop.import));  // the kardex leads here
    EXPECT_EQ(shop.refused("add_import_cost", shop.cost()), "La importación está cerrada");
    EXPECT_EQ(shop.refused("set_import_stage", shop.args(R"("stage":"arribada")")),
              "La importación está cerrada: ya no cambia de etapa");
}

TEST(Imports, OnlyProductsThatKeepStockEnterIt) {
    Importer shop;
    shop.db().script("UPDATE products SET track_stock = 0 WHERE uid = 'sierra'");
    string items = fmt::format(R"("currency_code":"CLP","rate_e6":null,"items":[{},{}])",
                               patched(Importer::drills, R"("product_uid":null)"), Importer::saws);
    shop.call("save_import", shop.edit(items + R"(,"supplier_uid":null)"));
    shop.stage("ordenada");
    EXPECT_EQ(shop.refused("receive_import", shop.arrival("")),
              "Indica el proveedor de la importación antes de recibir");
    shop.call("save_import", shop.edit(R"("rate_e6":null)"));
    EXPECT_EQ(shop.refused("receive_import", shop.arrival("")), "Indica el tipo de cambio antes de recibir");
    shop.call("save_import", shop.edit(items));
    EXPECT_EQ(figures(shop.call("receive_import", shop.arrival("")),
                      {"/stage", "/items/0/received_milli", "/items/1/received_milli", "/calc/fob_clp",
                       "/receipts/0/number"}),
              "recibida 0 5000 30000 REC-000001");
    EXPECT_EQ(shop.column("SELECT kind FROM stock_movements"), "");
}

TEST(Imports, TwoWindowsReceiveTheSameGoodsOnce) {
    TemporaryFolder temporary;
    OtherWindow first(temporary.folder), second(temporary.folder);
    auto message = [](string_view name, string_view args) {
        return fmt::format(R"({{"call":"{}","args":{}}})", name, args);
    };
    auto call = [&](string_view name, string_view args) {
        return json::parse(first.call(message(name, args))).at("ok");
    };
    string company = fmt::format(R"({{"uid":"{}"}})",
                                 at(call("create_company", R"({"name":"A","profile":"negocio"})"), "/company/uid"));
    for (auto* window : {&first, &second}) window->call(message("open_company", company));
    first.call(R"~({"sql":"INSERT INTO products (uid, name, created_at) VALUES ('taladro', 'Taladro', '')"})~");
    string input = fmt::format(R"({{"input":{{"supplier_uid":"{}","currency_code":"CLP","allocation_basis":"valor",)"
                               R"("vat_recoverable":true,"items":[{}]}}}})",
                               at(call("add_supplier", R"({"input":{"name":"Sur"}})"), "/uid"), Importer::drills);
    for (int round = 0; round < 20; ++round) {
        json::value import = call("save_import", input);
        string args = fmt::format(R"({{"uid":"{}","stage":"ordenada","date":"2025-03-13","lines":[[{},6000]]}})",
                                  at(import, "/uid"), at(import, "/items/0/id"));
        call("set_import_stage", args);
        if (round % 2) args = patched(args, R"("lines":[])");
        for (auto* window : {&first, &second}) window->ask(message("receive_import", args));
        EXPECT_THAT((vector{first.answer(), second.answer()}),
                    testing::UnorderedElementsAre(testing::StartsWith(R"({"ok")"), HasSubstr("pendiente")));
    }
    EXPECT_EQ(second.call(R"({"sql":"SELECT on_hand_milli, (SELECT count(*) FROM receipts) FROM stock_balances"})"),
              R"({"ok":[[160000,20]]})");
}

}  // namespace
}  // namespace orvane
