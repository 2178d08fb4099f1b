#include "areas/customers/global_search.hpp"

#include "areas/documents/attachments.hpp"
#include "base/text.hpp"
#include "store/search.hpp"

#include <algorithm>

namespace orvane {
namespace {

struct Search {
    const char* right;
    const char* sql;  // the kind, the uid, the title and the subtitle of at most eight hits for ?1
};

constexpr Search people[] = {
    {"clientes.ver",
     "SELECT 'cliente', c.uid, c.name, ifnull('RUT ' || c.rut, 'Cliente')"
     " FROM customers c JOIN customers_fts f ON f.rowid = c.id"
     " WHERE customers_fts MATCH ?1 AND c.archived_at IS NULL ORDER BY f.rank LIMIT 8"},
    {"proveedores.ver",
     "SELECT 'proveedor', s.uid, s.name, 'Proveedor' || ifnull(' · RUT ' || s.rut, '')"
     " FROM suppliers s JOIN suppliers_fts f ON f.rowid = s.id"
     " WHERE suppliers_fts MATCH ?1 AND s.archived_at IS NULL ORDER BY f.rank LIMIT 8"},
};

constexpr Search products[] = {
    {"productos.ver",
     "SELECT 'producto', p.uid, p.name, ifnull(p.sku, '') FROM products p JOIN products_fts f ON f.rowid = p.id"
     " WHERE products_fts MATCH ?1 AND p.archived_at IS NULL"
     " ORDER BY p.sku IS ?2 COLLATE NOCASE DESC, f.rank LIMIT 8"},
};

// ?1 is what could be a part of a number, ?2 asks for people and ?3 is what was typed.
#define IS_NUMBER(column) "(?1 IS NOT NULL AND finds(?1, " column "))"
#define OF_CUSTOMER "customer_id IN (SELECT rowid FROM customers_fts WHERE customers_fts MATCH ?2)"
#define OF_SUPPLIER "supplier_id IN (SELECT rowid FROM suppliers_fts WHERE suppliers_fts MATCH ?2)"
#define SUPPLIER "(SELECT name FROM suppliers WHERE id = supplier_id)"

struct Documents {
    const char *right, *kind, *table, *name, *state, *date, *also_found;  // by more than its number
};

constexpr Documents documents[] = {
    {"ventas.ver", "cotizacion", "quotes",
     "coalesce((SELECT name FROM customers WHERE id = customer_id), prospect_name, '')", "status", "issue_date",
     OF_CUSTOMER " OR finds(?3, prospect_name)"},
    {"ventas.ver", "venta", "sales", "ifnull((SELECT name FROM customers WHERE id = customer_id), 'Cliente ocasional')",
     "commercial_state", "issue_date", OF_CUSTOMER},
    {"compras.ver", "orden_compra", "purchase_orders", SUPPLIER, "status", "order_date", OF_SUPPLIER},
    {"compras.ver", "compra", "purchases", SUPPLIER, "status", "issue_date",
     OF_SUPPLIER " OR " IS_NUMBER("supplier_doc_number")},
    {"dinero.ver", "gasto", "expenses", "description", "status", "expense_date", "finds(?3, description)"},
};

// The newest five in force, and after them as many voided ones. No kind asks for all that was typed, but each takes
// it.
string search_in(const Documents& documents) {
    return fmt::format(
        "SELECT '{kind}', uid, number || ' · ' || {name} || iif(voided, replace({state}, 'anulad', ' · Anulad'), ''),"
        " strftime('%d-%m-%Y', {date})"
        " FROM (SELECT id AS hit, voided, row_number() OVER (PARTITION BY voided ORDER BY id DESC) AS place FROM ("
        "  SELECT id, {state} LIKE 'anulad_' AS voided FROM {table} WHERE " IS_NUMBER("number")
        "  UNION SELECT id, {state} LIKE 'anulad_' FROM {table} WHERE {also_found}))"
        " JOIN {table} ON id = hit WHERE place <= 5 AND ?2 || ?3 IS NOT NULL ORDER BY voided, place",
        fmt::arg("kind", documents.kind), fmt::arg("table", documents.table), fmt::arg("name", documents.name),
        fmt::arg("state", documents.state), fmt::arg("date", documents.date),
        fmt::arg("also_found", documents.also_found));
}

// What could be a part of an internal number such as VEN-000012.
optional<string> number_part(const string& query) {
    string text = upper(trim(query));
    if (text.size() <= 2 || text.find_first_of("0123456789") == string::npos) return nullopt;
    std::erase(text, ' ');
    return text;
}

}  // namespace

vector<SearchHit> global_search(View& view, const string& query) {
    auto terms = fts_match_terms(query);
    if (!terms) return {};
    vector<SearchHit> hits;
    string files =
        "SELECT 'documento', a.uid, a.file_name, coalesce(nullif(a.description, ''), 'Documento adjunto')"
        " FROM attachments a WHERE " +
        visible_attachments(view) +
        " AND finds(?1, a.file_name, a.description) ORDER BY a.created_at DESC, a.id DESC LIMIT 8";
    auto search = [&](span<const Search> searches, const auto&... wanted) {
        for (auto& [right, sql] : searches)
            if (view.can(right)) std::ranges::move(view.rows<SearchHit>(sql, wanted...), std::back_inserter(hits));
    };
    string party = *fts_match_party(query);
    search(people, party);
    search(products, *terms, trim(query));
    for (auto& some : documents) search({{{some.right, search_in(some).c_str()}}}, number_part(query), party, query);
    search({{{"documentos.ver", files.c_str()}}}, query);
    return hits;
}

}  // namespace orvane
