#include "support.hpp"

namespace orvane {
namespace {

TEST(GlobalSearch, FindsEveryKindThatTheUserMaySee) {
    TestBusiness business;
    business.call("add_customer", R"({"input":{"name":"Sol Naciente","rut":"12345678-5"}})");
    business.call("add_customer", R"({"input":{"name":"Sol Poniente"}})");
    business.call("add_supplier", R"({"input":{"name":"Molinos del Sol"}})");
    business.make_up(
        "INSERT INTO products (uid, name, sku, created_at)"
        " VALUES ('p', 'Quitasol', NULL, ''), ('q', 'Sol de papel', 'S-1', '');"
        "INSERT INTO quotes (uid, number, customer_id, prospect_name, issue_date, created_at)"
        " VALUES ('c', 'COT-000012', NULL, 'Eva', '2025-03-01', '');"
        "INSERT INTO sales (uid, doc_type, number, issue_date, created_at)"
        " VALUES ('v', 'VEN', 'VEN-000012', '2025-03-01', '');"
        "INSERT INTO purchase_orders (uid, number, supplier_id, order_date, created_at)"
        " VALUES ('o', 'OC-000012', 1, '2025-03-01', '');"
        "INSERT INTO attachments (uid, sha256, file_name, mime_type, size_bytes, created_at)"
        " VALUES ('d', hex(zeroblob(32)), 'foto sol.png', '', 1, '')");
    auto search = [&](string_view query) {
        string hits;
        auto found = business.call("global_search", fmt::format(R"({{"query":"{}"}})", query));
        for (auto& hit : found.as_array())
            hits += at(hit, "/kind") + ": " + at(hit, "/title") + " (" + at(hit, "/subtitle") + ")\n";
        return hits;
    };
    EXPECT_EQ(search("sol"),
              "cliente: Sol Poniente (Cliente)\ncliente: Sol Naciente (RUT 12345678-5)\nproveedor:"
              " Molinos del Sol (Proveedor)\n"
              "producto: Sol de papel (S-1)\ndocumento: foto sol.png (Documento adjunto)\n");
    string numbers =
        "cotizacion: COT-000012 · Eva ()\nventa: VEN-000012 · Cliente ocasional ()\norden_compra:"
        " OC-000012 · Molinos del Sol ()\n";
    EXPECT_EQ(search("0000 12"), numbers);
    EXPECT_EQ(search("ven-0"), "venta: VEN-000012 · Cliente ocasional ()\n");
    EXPECT_EQ(search("12.345.678-5"), "cliente: Sol Naciente (RUT 12345678-5)\n");
    EXPECT_EQ(search("  ") + search("12 "),
              "cliente: Sol Naciente (RUT 12345678-5)\n");  // two digits are no document number

    business.forbid("ventas.ver");
    EXPECT_EQ(search("00012"), "orden_compra: OC-000012 · Molinos del Sol ()\n");
}

}  // namespace
}  // namespace orvane
