#include "store/words.hpp"

#include "store/sql_function.hpp"

#include <sqlite3.h>

namespace orvane {
namespace {

void answer(sqlite3_context* call, int, sqlite3_value** given) {
    auto* text = reinterpret_cast<const char*>(sqlite3_value_text(*given));
    if (!text) return;
    Param answer = static_cast<const SqlFunction*>(sqlite3_user_data(call))->answer(text);
    if (answer.kind == Param::integer) sqlite3_result_int64(call, answer.number);
    else sqlite3_result_text(call, answer.value.data(), int(answer.value.size()), SQLITE_STATIC);
}

}  // namespace

// No view joins tables, so each may stand anywhere in a query, also behind a LEFT JOIN, and finds its table's indexes.
void define_words(Database& db) {
    for (auto* function : SqlFunction::all())
        sqlite3_create_function(db.handle(), function->name, 1, SQLITE_UTF8 | SQLITE_DETERMINISTIC,
                                const_cast<SqlFunction*>(function), answer, nullptr, nullptr);
    db.script(R"sql(
CREATE TEMP VIEW live_sales AS SELECT * FROM sales WHERE commercial_state IN ('efectuada', 'cerrada');

-- With the VAT that is a credit, and with the part of the net that went into the stock. The rest of both is a cost.
CREATE TEMP VIEW live_purchases AS SELECT *, iif(is_boleta(supplier_doc_kind), 0, tax_minor) AS credit_minor,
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
   ELSE (SELECT i.number || ' · ' || ifnull(k.description, import_cost_label(k.kind))
         FROM import_costs k JOIN imports i ON i.id = k.import_id WHERE k.id = o.source_id)
  END AS title,
  (SELECT name FROM suppliers WHERE id = o.supplier_id) AS supplier
  FROM payables o);
)sql");
}

}  // namespace orvane
