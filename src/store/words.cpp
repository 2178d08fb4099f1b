#include "store/words.hpp"

#include "base/money.hpp"
#include "base/text.hpp"
#include "store/page_table.hpp"

#include <sqlite3.h>

#include <algorithm>
#include <map>

namespace orvane {
namespace {

const vector<uint32_t> exempt_types = {32, 34, 38, 41, 110, 111, 112};
const PageTable types_for_page("EXEMPT_TYPES", [] { return exempt_types; });

const std::map<string, string, std::less<>>& cost_names() {
    static const std::map<string, string, std::less<>> names = {
        {"flete", "Flete internacional"},
        {"seguro", "Seguro"},
        {"derechos", "Derechos de aduana"},
        {"iva_importacion", "IVA de importación"},
        {"agente_aduana", "Agente de aduana"},
        {"gastos_portuarios", "Gastos portuarios"},
        {"almacenaje", "Almacenaje"},
        {"transporte_interno", "Transporte local"},
        {"gastos_bancarios", "Gastos bancarios"},
        {"otros", "Otros"},
    };
    return names;
}

bool is_invoice(string_view kind) { return sii_type_of(kind, 1, 0) == 33; }

// As a function of SQL. Of nothing it is false.
template <bool (*test)(string_view)>
void define_test(Database& db, const char* name) {
    auto function = [](sqlite3_context* call, int, sqlite3_value** value) {
        auto* text = reinterpret_cast<const char*>(sqlite3_value_text(*value));
        sqlite3_result_int(call, text && test(text));
    };
    sqlite3_create_function(db.handle(), name, 1, SQLITE_UTF8 | SQLITE_DETERMINISTIC, nullptr, function, nullptr,
                            nullptr);
}

// part_of(amount, ppm), rounded as the tax forms round. Of an unknown rate it is unknown.
void take_part(sqlite3_context* call, int, sqlite3_value** value) {
    if (sqlite3_value_type(value[1]) != SQLITE_NULL)
        sqlite3_result_int64(
            call, capped(div_round(Wide(sqlite3_value_int64(value[0])) * sqlite3_value_int64(value[1]), 1'000'000)));
}

// What serves taxed and exempt sales alike gives a share of its VAT as a credit, and all of it until the month's F29
// knows that share. The form rounds the credit of the month's sum, so a document has what that grows by with it.
string common_use_credit(string_view day) {
    string before =
        fmt::format("made_on BETWEEN substr({0}, 1, 7) AND {0} AND (made_on, made_as) < ({0}, number)", day);
    return fmt::format(R"sql(ifnull((
   SELECT part_of(before_minor + tax_minor, share_ppm) - part_of(before_minor, share_ppm) FROM (SELECT
    (SELECT ifnull(sum(vat_minor), 0) FROM common_purchases WHERE {before}) +
    (SELECT ifnull(sum(vat_minor), 0) FROM common_expenses WHERE {before}) AS before_minor,
    (SELECT ifnull(f.inputs_json ->> '$.common_use_ppm',
      ifnull(f.inputs_json ->> '$.kept_profile', s.value_json) ->> '$.common_use_ppm')
     FROM (SELECT 1) LEFT JOIN f29_periods f ON f.period = substr({day}, 1, 7)
     LEFT JOIN settings s ON s.key = 'impuestos.perfil') AS share_ppm)), tax_minor))sql",
                       fmt::arg("day", day), fmt::arg("before", before));
}

}  // namespace

const vector<vector<string>>& outside_accounts() {
    static const vector<vector<string>> accounts = {{"Retiros del dueño", "Retiros de la dueña"},
                                                    {"Sueldos e impuestos"},
                                                    {"Proveedores del exterior"},
                                                    {"Préstamos recibidos"},
                                                    {"Pagos de más a proveedores"},
                                                    {"Pagos de más de clientes"}};
    return accounts;
}

optional<size_t> outside_account(string_view name) {
    auto& accounts = outside_accounts();
    auto found = std::ranges::find_if(
        accounts, [folded = fold(name)](auto& names) { return std::ranges::count(names, folded, fold) > 0; });
    return found == accounts.end() ? nullopt : optional(size_t(found - accounts.begin()));
}

bool is_outside(string_view account_name) { return outside_account(account_name).has_value(); }

const string& import_cost_name(string_view kind) { return cost_names().find(kind)->second; }

optional<uint32_t> sii_type_of(string_view kind, int64_t tax, int64_t exempt) {
    string said = " " + fold(kind) + " ";
    auto says = [&](string_view word) { return said.contains(word); };
    if (says("credito") || says(" nc ")) return 61;
    if (says("debito") || says(" nd ")) return 56;
    if (says("guia")) return nullopt;
    if (says("boleta")) return tax > 0 ? 39 : 41;
    if (says("export")) return 110;
    if (says("comprobante") || says("voucher")) return 48;
    return says("exent") || (exempt > 0 && tax <= 0) ? 34 : 33;
}

bool is_exempt_type(uint32_t sii_type) { return std::ranges::count(exempt_types, sii_type) > 0; }

bool hides_vat(string_view kind, int64_t tax) {
    return tax > 0 && (fold(kind).contains("exent") || is_exempt_type(sii_type_of(kind, tax, 0).value_or(0)));
}

bool is_boleta(string_view kind) { return sii_type_of(kind, 1, 0) == 39; }

bool is_guide(string_view kind) { return !sii_type_of(kind, 1, 0); }

// No view joins tables, so each may stand anywhere in a query, also behind a LEFT JOIN, and finds its table's indexes.
void define_words(Database& db) {
    define_test<is_boleta>(db, "is_boleta");
    define_test<is_guide>(db, "is_guide");
    define_test<is_invoice>(db, "is_invoice");
    define_test<is_outside>(db, "is_outside");
    sqlite3_create_function(db.handle(), "part_of", 2, SQLITE_UTF8 | SQLITE_DETERMINISTIC, nullptr, take_part, nullptr,
                            nullptr);
    string names;
    for (auto& [kind, name] : cost_names())
        names += fmt::format("{}('{}', '{}')", names.empty() ? "" : ", ", kind, name);
    db.script("CREATE TEMP VIEW import_cost_names (kind, name) AS VALUES " + names);
    db.script(string(R"sql(
CREATE TEMP VIEW counted_sales AS SELECT * FROM sales WHERE commercial_state IN ('efectuada', 'cerrada');
CREATE TEMP VIEW draft_sales AS SELECT * FROM sales WHERE commercial_state IN ('borrador', 'cotizada', 'aceptada');

CREATE TEMP VIEW common_purchases AS SELECT issue_date AS made_on, number AS made_as, tax_minor AS vat_minor
 FROM purchases WHERE purchase_kind = 'uso_comun' AND status = 'registrada' AND is_invoice(supplier_doc_kind);
CREATE TEMP VIEW common_expenses AS SELECT expense_date AS made_on, number AS made_as, tax_minor AS vat_minor
 FROM expenses WHERE purchase_kind = 'uso_comun' AND status = 'registrado';

-- With the VAT that is a credit, and with the part of the net that went into the stock. The rest of both is a cost. The
-- VAT of a guide is neither yet: it waits with the goods for their invoice.
CREATE TEMP VIEW counted_purchases AS SELECT *,
 CASE WHEN is_boleta(supplier_doc_kind) OR is_guide(supplier_doc_kind) THEN 0
  WHEN purchase_kind = 'sin_derecho' AND is_invoice(supplier_doc_kind) THEN 0
  WHEN purchase_kind = 'uso_comun' AND is_invoice(supplier_doc_kind) THEN )sql") +
              common_use_credit("issue_date") + R"sql(
  ELSE tax_minor END AS credit_minor,
 (SELECT ifnull(sum(i.net_minor), 0) FROM purchase_items i JOIN products p ON p.id = i.product_id
  WHERE i.purchase_id = purchases.id AND p.track_stock = 1) + iif(is_guide(supplier_doc_kind), tax_minor, 0)
  AS goods_minor
 FROM purchases WHERE status = 'registrada';
CREATE TEMP VIEW counted_expenses AS SELECT *,
 CASE purchase_kind WHEN 'sin_derecho' THEN 0
  WHEN 'uso_comun' THEN )sql" +
              common_use_credit("expense_date") + R"sql(
  ELSE tax_minor END AS credit_minor
 FROM expenses WHERE status = 'registrado';

-- The ledger of stock with what its goods cost in the end, where they turned out to cost something else.
CREATE TEMP VIEW costed_movements AS SELECT *,
 ifnull((SELECT k.unit_cost_e4 FROM movement_costs k WHERE movement_id = stock_movements.id), unit_cost_e4) AS cost_e4,
 ifnull((SELECT k.avg_cost_after_e4 FROM movement_costs k WHERE movement_id = stock_movements.id), avg_cost_after_e4)
  AS average_e4
 FROM stock_movements;

-- What counts found, each on its day. What corrects one later stands in its place.
CREATE TEMP VIEW count_differences AS SELECT * FROM stock_movements
 WHERE kind = 'ajuste' AND source_type = 'AJU' AND in_place_of IS NULL
 AND (SELECT kind FROM stock_adjustments WHERE id = source_id) = 'conteo';

-- The ledger's adjustments and counts, each with all of the difference that it belongs to.
CREATE TEMP VIEW stock_differences AS SELECT *,
 (SELECT sum(qty_milli) FROM stock_movements WHERE product_id = m.product_id AND warehouse_id = m.warehouse_id
  AND movement_date = m.movement_date AND kind = 'ajuste' AND source_type = 'AJU'
  AND ifnull(in_place_of, id) = ifnull(m.in_place_of, m.id)) AS found_milli
 FROM costed_movements m WHERE kind = 'ajuste' AND +source_type = 'AJU';

-- The documents that move goods, each with the voided one whose place it takes.
CREATE TEMP VIEW moved_anew AS SELECT target_type AS was_type, target_id AS was_id, source_type, source_id
 FROM document_links WHERE relation = 'referencia' AND target_type IN ('VEN', 'FV')
 UNION ALL SELECT 'REC', was.target_id, 'REC', received.target_id FROM document_links was
 CROSS JOIN document_links l ON l.target_type = 'COM' AND l.target_id = was.source_id AND l.relation = 'referencia'
 CROSS JOIN document_links received ON received.source_type = 'COM' AND received.source_id = l.source_id
  AND received.target_type = 'REC' WHERE was.source_type = 'COM' AND was.target_type = 'REC';

-- The ledger without what a voided document moved: its goods never came or left, on no day. Unless they were counted as
-- moved, and only went back afterwards. Earlier versions did not ask: there only what moved anew since then tells.
CREATE TEMP VIEW valid_movements AS SELECT * FROM costed_movements m WHERE CASE
 WHEN source_type = 'REC' THEN (SELECT status FROM receipts WHERE id = source_id) IS NOT 'anulada'
 WHEN source_type IN ('VEN', 'FV') THEN (SELECT commercial_state FROM sales WHERE id = source_id) IS NOT 'anulada'
 ELSE 1 END OR EXISTS (SELECT 1 FROM stock_movements went CROSS JOIN stock_movements back
  ON back.source_type = went.source_type AND back.source_id = went.source_id AND back.product_id = went.product_id
  AND back.warehouse_id = went.warehouse_id AND back.kind = 'ajuste' AND back.in_place_of IS NULL
  CROSS JOIN count_differences c ON c.product_id = went.product_id AND c.warehouse_id = went.warehouse_id
  AND (c.movement_date, c.id) > (went.movement_date, went.id) AND c.id < back.id
  WHERE went.source_type = m.source_type AND went.source_id = m.source_id AND went.product_id = m.product_id
  AND went.kind IN ('entrada', 'salida')
  AND (back.id > ifnull((SELECT CAST(value AS INTEGER) FROM app_meta WHERE key = 'counts_asked_since'), 0)
   OR EXISTS (SELECT 1 FROM moved_anew n CROSS JOIN stock_movements again
    ON again.source_type = n.source_type AND again.source_id = n.source_id
    WHERE n.was_type = went.source_type AND n.was_id = went.source_id AND again.product_id = went.product_id
    AND again.kind = went.kind AND again.movement_date >= back.movement_date)));

-- What was sold and waits for its dispatch.
CREATE TEMP VIEW open_reservations AS SELECT *, qty_milli - dispatched_milli AS pending_milli
 FROM stock_reservations WHERE status = 'activa';

CREATE TEMP VIEW imports_on_the_way AS SELECT * FROM imports
 WHERE is_scenario = 0 AND stage NOT IN ('cotizacion', 'recibida', 'cerrada', 'anulada');

-- With its sign, and with the sale or the debt that it settled.
CREATE TEMP VIEW signed_payments AS SELECT p.*,
 CASE direction WHEN 'entrada' THEN amount_minor ELSE -amount_minor END AS signed_minor,
 (SELECT r.sale_id FROM payment_allocations a JOIN receivables r ON r.id = a.receivable_id WHERE a.payment_id = p.id)
  AS sale_id,
 (SELECT payable_id FROM payment_allocations WHERE payment_id = p.id) AS debt_id
 FROM payments p;
CREATE TEMP VIEW valid_payments AS SELECT * FROM signed_payments WHERE status = 'vigente';

-- Without what was undone, and without what undid it.
CREATE TEMP VIEW valid_transfers AS SELECT * FROM money_transfers t
 WHERE undoes_id IS NULL AND NOT EXISTS (SELECT 1 FROM money_transfers WHERE undoes_id = t.id);

-- What came into the business's own accounts and what left them, day by day. What was paid outside never touched them.
-- What was moved from outside or to there, as a loan or what the owner takes, is no payment.
CREATE TEMP VIEW cash_flow AS WITH outside AS (SELECT id FROM money_accounts WHERE is_outside(name))
 SELECT payment_date AS day, direction, 1 AS is_payment, sum(amount_minor) AS amount_minor FROM valid_payments
  WHERE money_account_id NOT IN outside GROUP BY direction, payment_date
 UNION ALL SELECT transfer_date, 'entrada', 0, amount_minor FROM valid_transfers
  WHERE from_account_id IN outside AND to_account_id NOT IN outside
 UNION ALL SELECT transfer_date, 'salida', 0, amount_minor FROM valid_transfers
  WHERE to_account_id IN outside AND from_account_id NOT IN outside;

-- The VAT of imports and of their services, on its day. What can be recovered is a credit once it is no estimate.
CREATE TEMP VIEW import_taxes AS SELECT *, ifnull(cost_date, date(created_at, 'localtime')) AS day
 FROM import_costs WHERE (kind = 'iva_importacion' OR recoverable_tax) AND status = 'vigente'
 AND import_id IN (SELECT id FROM imports WHERE is_scenario = 0 AND stage <> 'anulada');

-- What is owed for a purchase, an expense or an import's cost, and to whom.
CREATE TEMP VIEW debts AS SELECT *,
 CASE source_type WHEN 'COM' THEN '/compras/doc/' WHEN 'GAS' THEN '/dinero/gasto/' ELSE '/comex/importacion/' END
  || source_uid AS link,
 coalesce(supplier, (SELECT k.name FROM expenses g JOIN expense_categories k ON k.id = g.category_id
                     WHERE source_type = 'GAS' AND g.id = source_id), kind) AS party
 FROM (SELECT o.*, amount_minor - paid_minor AS pending_minor,
  CASE source_type WHEN 'COM' THEN 'Compra' WHEN 'GAS' THEN 'Gasto' ELSE 'Importación' END AS kind,
  CASE source_type
   WHEN 'COM' THEN (SELECT uid FROM purchases WHERE id = o.source_id)
   WHEN 'GAS' THEN (SELECT uid FROM expenses WHERE id = o.source_id)
   ELSE (SELECT i.uid FROM import_costs k JOIN imports i ON i.id = k.import_id WHERE k.id = o.source_id)
  END AS source_uid,
  CASE source_type
   WHEN 'COM' THEN (SELECT ifnull(supplier_doc_kind || ' ' || supplier_doc_number, number)
                    FROM purchases WHERE id = o.source_id)
   WHEN 'GAS' THEN (SELECT number || ' · ' || description FROM expenses WHERE id = o.source_id)
   ELSE (SELECT i.number || ' · ' || ifnull(k.description, (SELECT name FROM import_cost_names WHERE kind = k.kind))
         FROM import_costs k JOIN imports i ON i.id = k.import_id WHERE k.id = o.source_id)
  END AS title,
  (SELECT name FROM suppliers WHERE id = o.supplier_id) AS supplier
  FROM payables o);
)sql");
}

}  // namespace orvane
