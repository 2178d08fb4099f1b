#include "support.hpp"

namespace orvane {
namespace {

string hits(TestBusiness& business, string_view query, const function<string(const json::value&)>& tell) {
    string told;
    auto found = business.call("global_search", fmt::format(R"({{"query":"{}"}})", query));
    for (auto& hit : found.as_array()) told += tell(hit);
    return told;
}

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
        "INSERT INTO purchases (uid, number, supplier_id, issue_date, created_at)"
        " VALUES ('f', 'COM-000012', 1, '2025-03-01', '');"
        "INSERT INTO expenses (uid, number, category_id, expense_date, description, net_minor, total_minor, created_at)"
        " VALUES ('g', 'GAS-000012', 1, '2025-03-01', 'Arriendo', 1, 1, '');"
        "INSERT INTO attachments (uid, sha256, file_name, mime_type, size_bytes, created_at)"
        " VALUES ('d', hex(zeroblob(32)), 'foto sol.png', '', 1, '')");
    auto search = [&](string_view query) {
        return hits(business, query, [](auto& hit) {
            return at(hit, "/kind") + ": " + at(hit, "/title") + " (" + at(hit, "/subtitle") + ")\n";
        });
    };
    EXPECT_EQ(search("sol"),
              "cliente: Sol Poniente (Cliente)\ncliente: Sol Naciente (RUT 12345678-5)\nproveedor:"
              " Molinos del Sol (Proveedor)\n"
              "producto: Sol de papel (S-1)\norden_compra: OC-000012 · Molinos del Sol (01-03-2025)\n"
              "compra: COM-000012 · Molinos del Sol (01-03-2025)\ndocumento: foto sol.png (Documento adjunto)\n");
    string numbers =
        "cotizacion: COT-000012 · Eva (01-03-2025)\nventa: VEN-000012 · Cliente ocasional (01-03-2025)\norden_compra:"
        " OC-000012 · Molinos del Sol (01-03-2025)\ncompra: COM-000012 · Molinos del Sol (01-03-2025)\n"
        "gasto: GAS-000012 · Arriendo (01-03-2025)\n";
    EXPECT_EQ(search("0000 12"), numbers);
    EXPECT_EQ(search("ven-0"), "venta: VEN-000012 · Cliente ocasional (01-03-2025)\n");
    EXPECT_EQ(search("12.345.678-5"), "cliente: Sol Naciente (RUT 12345678-5)\n");
    EXPECT_EQ(search("  ") + search("12 "),
              "cliente: Sol Naciente (RUT 12345678-5)\n");  // two digits are no document number

    for (auto right : {"ventas.ver", "compras.ver"}) business.forbid(right);
    EXPECT_EQ(search("00012"), "gasto: GAS-000012 · Arriendo (01-03-2025)\n");
}

TEST(GlobalSearch, FindsDocumentsByWhomTheyAreWithAndVoidedOnesLast) {
    TestBusiness business;
    for (auto add : {"add_customer", "add_supplier"}) business.call(add, R"({"input":{"name":"Ana Muñoz"}})");
    business.make_up(
        "INSERT INTO quotes (uid, number, prospect_name, issue_date, status, created_at)"
        " VALUES ('c', 'COT-000001', 'Mariana', '2025-03-01', 'anulada', '');"
        "INSERT INTO sales (uid, doc_type, number, customer_id, issue_date, commercial_state, void_reason, created_at)"
        " SELECT 'v' || value, 'VEN', 'VEN-00010' || value, 1, '2025-03-01',"
        " iif(value IN (2, 9), 'anulada', 'borrador'), 'x', '' FROM json_each('[1,2,3,4,5,6,7,8,9]');"
        "INSERT INTO purchases (uid, number, supplier_id, supplier_doc_kind, supplier_doc_number, issue_date, status,"
        " void_reason, created_at) VALUES"
        " ('f', 'COM-000001', 1, 'Factura', '4471 (anulado COM-000001)', '2025-03-01', 'anulada', 'x', ''),"
        " ('g', 'COM-000002', 1, 'Factura', '4471', '2025-03-02', 'registrada', NULL, '')");
    auto search = [&](string_view query) {
        return hits(business, query, [](auto& hit) {
            return at(hit, "/uid") + (at(hit, "/title").ends_with(" · Anulada") ? "- " : " ");
        });
    };
    EXPECT_THAT(search("munoz"), testing::EndsWith(" v8 v7 v6 v5 v4 v9- v2- g f- "));
    EXPECT_EQ(search("mariana"), "c- ");
    EXPECT_EQ(search("4471"), "g f- ");
    EXPECT_EQ(search("ven-102"), "v2- ");
}

}  // namespace
}  // namespace orvane
