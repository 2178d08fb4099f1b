#include "bench/bench.hpp"

namespace orvane {
namespace {

string long_register(int lines) {
    string text =
        "Nro;Tipo Doc;Tipo Compra;RUT Proveedor;Razon Social;Folio;Fecha Docto;Fecha Recepcion;Fecha"
        " Acuse;Monto Exento;"
        "Monto Neto;Monto IVA Recuperable;Monto Iva No Recuperable;Codigo IVA No Rec.;Monto Total;Monto"
        " Neto Activo Fijo;"
        "IVA Activo Fijo;IVA uso Comun;Impto. Sin Derecho a Credito;IVA No Retenido;Tabacos Puros;Tabacos Cigarrillos;"
        "Tabacos Elaborados;NCE o NDE sobre Fact."
        " de Compra;Codigo Otro Impuesto;Valor Otro Impuesto;Tasa Otro Impuesto\r\n";
    for (int line = 1; line <= lines; ++line)
        text += fmt::format(
            "{0};33;Del Giro;76123456-0;Distribuidora Ñuble {1} Limitada;{2};{3:02}/12/2026;{3:02}/12/2026 10:22:01;;0;"
            "100000;19000;;;119000;;;;;0;;;;0;;;;\r\n",
            line, line % 60, line * 7919 % 1'000'003, 1 + line % 28);
    return text;
}

const Section tax("tax", [](Bench& bench) {
    bench.read("tax_profile");
    for (auto period : {"2026-11", "2026-10", "2019-12"}) bench.read("f29", {{"period", period}});
    for (int year : {2026, 2019}) bench.read("f22", {{"year", year}}, 100);

    string args =
        json::serialize(json::value{{"period", "2026-12"}, {"direction", "compra"}, {"text", long_register(50'000)}});
    bench.measure("import_rcv, 50.000 lines over as many", 2000, [&] { ask(bench.years(), "import_rcv", args); });
    bench.years().call("clear_rcv", R"({"period":"2026-12","direction":"compra"})");
});

}  // namespace
}  // namespace orvane
