#include "store/words.hpp"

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

// A boleta's VAT gives whoever buys no credit.
bool is_boleta(string_view kind) { return sii_type_of(kind, 1, 0) == 39; }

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

}  // namespace

const vector<string>& outside_accounts() {
    static const vector<string> names = {"Retiros del dueño", "Sueldos e impuestos", "Proveedores del exterior"};
    return names;
}

bool is_outside(string_view account_name) {
    return std::ranges::count(outside_accounts(), fold(account_name), fold) > 0;
}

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

// No view joins tables, so each may stand anywhere in a query, also behind a LEFT JOIN, and finds its table's indexes.
void define_words(Database& db) {
    define_test<is_boleta>(db, "is_boleta");
    define_test<is_outside>(db, "is_outside");
    string names;
    for (auto& [kind, name] : cost_names())
        names += fmt::format("{}('{}', '{}')", names.empty() ? "" : ", ", kind, name);
    db.script("CREATE TEMP VIEW import_cost_names (kind, name) AS VALUES " + names);
    db.script(R"sql(
CREATE TEMP VIEW counted_sales AS SELECT * FROM sales WHERE commercial_state IN ('efectuada', 'cerrada');

-- With the VAT that is a credit, and with the part of the net that went into the stock. The rest of both is a cost.
CREATE TEMP VIEW counted_purchases AS SELECT *, iif(is_boleta(supplier_doc_kind), 0, tax_minor) AS credit_minor,
 (SELECT ifnull(sum(i.net_minor), 0) FROM purchase_items i JOIN products p ON p.id = i.product_id
  WHERE i.purchase_id = purchases.id AND p.track_stock = 1) AS goods_minor
 FROM purchases WHERE status = 'registrada';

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

-- What was moved out of the business, below zero what came back.
CREATE TEMP VIEW taken_out AS WITH outside AS (SELECT id FROM money_accounts WHERE is_outside(name))
 SELECT payment_date AS day, signed_minor AS amount_minor FROM valid_payments WHERE money_account_id IN outside
 UNION ALL SELECT transfer_date, amount_minor FROM money_transfers WHERE to_account_id IN outside
 UNION ALL SELECT transfer_date, -amount_minor FROM money_transfers WHERE from_account_id IN outside;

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
