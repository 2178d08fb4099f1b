// What the two shops are held against, read straight from the tables.
#pragma once

#include "base/prelude.hpp"

namespace orvane {

// What a command leaves behind, one text for each time that it was done.
inline const map<string, string> deeds = {
    {"save_quote", "SELECT uid FROM quotes"},
    {"convert_quote",
     "SELECT s.uid FROM document_links l JOIN sales s ON s.id = l.target_id WHERE l.relation = 'convertido'"},
    {"save_sale",
     "SELECT uid FROM sales WHERE id NOT IN (SELECT target_id FROM document_links WHERE relation = 'convertido')"},
    {"effect_sale", "SELECT uid FROM sales WHERE issued_at IS NOT NULL"},
    {"register_payment",
     "SELECT s.uid || ' ' || p.amount_minor FROM payments p JOIN payment_allocations a ON a.payment_id = p.id"
     " JOIN receivables r ON r.id = a.receivable_id JOIN sales s ON s.id = r.sale_id WHERE p.method = 'transferencia'"},
    {"mark_documented", "SELECT entity_id FROM audit_log WHERE action = 'venta.documentar'"},
    {"void_sale", "SELECT uid FROM sales WHERE commercial_state = 'anulada'"},
    {"dispatch_items",
     "SELECT s.uid || ' ' || -m.qty_milli FROM stock_movements m JOIN sales s ON s.id = m.source_id"
     " WHERE m.source_type = s.doc_type AND m.reason = 'Despacho'"},
    {"add_stock", "SELECT number FROM stock_entries"},
    {"transfer_stock", "SELECT number FROM stock_transfers"},
    {"adjust_stock", "SELECT number FROM stock_adjustments"},
    {"receive_purchase_order", "SELECT qty_milli FROM receipt_items WHERE purchase_order_item_id IS NOT NULL"},
    {"register_purchase", "SELECT uid FROM purchases"},
    {"pay_purchase",
     "SELECT c.uid || ' ' || p.amount_minor FROM payments p JOIN payment_allocations a ON a.payment_id = p.id"
     " JOIN payables o ON o.id = a.payable_id JOIN purchases c ON c.id = o.source_id"
     " WHERE o.source_type = 'COM' AND p.method = 'transferencia'"},
    {"void_purchase", "SELECT uid FROM purchases WHERE status = 'anulada'"},
    {"transfer_money", "SELECT amount_minor FROM money_transfers"},
    {"register_expense", "SELECT uid FROM expenses WHERE description = 'Gasto del local'"},
    {"pay_expense",
     "SELECT e.uid || ' ' || p.amount_minor FROM payments p JOIN payment_allocations a ON a.payment_id = p.id"
     " JOIN payables o ON o.id = a.payable_id JOIN expenses e ON e.id = o.source_id"
     " WHERE o.source_type = 'GAS' AND p.method = 'transferencia' AND e.description = 'Gasto del local'"},
    {"void_expense", "SELECT uid FROM expenses WHERE status = 'anulado'"},
    {"add_import_cost", "SELECT amount_minor FROM import_costs"},
    {"pay_import_cost",
     "SELECT o.source_id || ' ' || p.amount_minor FROM payments p JOIN payment_allocations a ON a.payment_id = p.id"
     " JOIN payables o ON o.id = a.payable_id WHERE o.source_type = 'IMP' AND p.method = 'transferencia'"},
    {"remove_import_cost", "SELECT id FROM import_costs WHERE status = 'anulado'"},
    {"receive_import",
     "SELECT i.qty_milli FROM receipt_items i JOIN receipts r ON r.id = i.receipt_id WHERE r.import_id IS NOT NULL"},
    {"emit_payslip", "SELECT id FROM payslips WHERE emitted_at IS NOT NULL"},
    {"void_payslip", "SELECT id FROM payslips WHERE status = 'anulada'"},
    {"import_bank_statement", "SELECT uid FROM bank_statements"},
    {"reconcile_bank_line", "SELECT description FROM expenses WHERE description <> 'Gasto del local'"},
    // These four undo each other; `contradictions` holds the months' states against the same entries.
    {"mark_f29_declared", "SELECT entity_id FROM audit_log WHERE action = 'f29.declarar'"},
    {"reopen_f29", "SELECT entity_id FROM audit_log WHERE action = 'f29.reabrir'"},
    {"close_period", "SELECT entity_id FROM audit_log WHERE action = 'contabilidad.cierre'"},
    {"reopen_period", "SELECT entity_id FROM audit_log WHERE action = 'contabilidad.reapertura'"},
};

// What must never be found, whatever happened.
inline const map<string, string> contradictions = {
    {"a receivable that is not its sale less what was paid",
     "SELECT s.number FROM sales s LEFT JOIN receivables r ON r.sale_id = s.id"
     " WHERE s.commercial_state IN ('efectuada', 'cerrada') AND s.total_minor > 0"
     " AND (r.amount_minor IS NOT s.total_minor OR r.paid_minor IS NOT s.paid_minor"
     "  OR r.status <> iif(s.paid_minor = s.total_minor, 'pagada', 'abierta')"
     "  OR s.payment_state <> CASE s.paid_minor WHEN 0 THEN 'sin_pago' WHEN s.total_minor THEN 'pagada'"
     " ELSE 'abonada' END"
     "  OR s.paid_minor <> (SELECT ifnull(sum(p.amount_minor), 0) FROM payment_allocations a"
     " JOIN payments p ON p.id = a.payment_id"
     "                      WHERE a.receivable_id = r.id AND p.status = 'vigente'))"},
    {"a payable that is not its purchase less what was paid",
     "SELECT c.number FROM purchases c LEFT JOIN payables o ON o.source_type = 'COM' AND o.source_id = c.id"
     " WHERE c.status = 'registrada'"
     " AND (o.amount_minor IS NOT c.total_minor OR o.paid_minor IS NOT c.paid_minor"
     "  OR o.status <> iif(c.paid_minor = c.total_minor, 'pagada', 'abierta')"
     "  OR c.paid_minor <> (SELECT ifnull(sum(p.amount_minor), 0) FROM payment_allocations a"
     " JOIN payments p ON p.id = a.payment_id"
     "                      WHERE a.payable_id = o.id AND p.status = 'vigente'))"},
    {"money that a voided document still moves",
     "SELECT p.number FROM payments p JOIN payment_allocations a ON a.payment_id = p.id"
     " LEFT JOIN receivables r ON r.id = a.receivable_id"
     " LEFT JOIN payables o ON o.id = a.payable_id LEFT JOIN sales s ON s.id = r.sale_id"
     " LEFT JOIN purchases c ON o.source_type = 'COM' AND c.id = o.source_id"
     " LEFT JOIN expenses e ON o.source_type = 'GAS' AND e.id = o.source_id"
     " LEFT JOIN import_costs k ON o.source_type = 'IMP' AND k.id = o.source_id WHERE p.status = 'vigente'"
     " AND (s.commercial_state = 'anulada' OR c.status = 'anulada' OR e.status = 'anulado' OR k.status = 'anulado')"},
    {"a debt that was overpaid, or that its payments do not give",
     "SELECT id FROM payables o WHERE status <> 'anulada' AND (paid_minor > amount_minor"
     " OR paid_minor <> (SELECT ifnull(sum(a.amount_minor), 0) FROM payment_allocations a"
     "  JOIN payments p ON p.id = a.payment_id WHERE a.payable_id = o.id AND p.status = 'vigente'))"},
    {"a sale that is closed too early or too late",
     "SELECT number FROM sales WHERE commercial_state IN ('efectuada', 'cerrada')"
     " AND (commercial_state = 'cerrada') <> (payment_state = 'pagada' AND documentation_state <> 'pendiente')"},
    {"a quote that became two sales",
     "SELECT source_id FROM document_links WHERE relation = 'convertido' GROUP BY source_type, source_id"
     " HAVING count(*) > 1"},
    {"a stock balance that its movements do not give",
     "SELECT product_id FROM stock_balances b WHERE on_hand_milli <> (SELECT sum(qty_milli) FROM stock_movements m"
     " WHERE m.product_id = b.product_id AND m.warehouse_id = b.warehouse_id)"},
    {"goods of a sale that did not leave exactly once",
     "SELECT s.number FROM sale_items i JOIN sales s ON s.id = i.sale_id JOIN products p ON p.id = i.product_id"
     " LEFT JOIN stock_reservations r ON r.source_type = s.doc_type AND r.source_id = s.id AND r.source_line_id = i.id"
     " WHERE s.issued_at IS NOT NULL AND p.track_stock = 1"
     " AND ifnull((SELECT -sum(qty_milli) FROM stock_movements m"
     " WHERE m.source_type = s.doc_type AND m.source_id = s.id AND m.source_line_id = i.id), 0)"
     "  <> CASE WHEN s.commercial_state = 'anulada' THEN 0 WHEN p.stock_policy = 'reservar' THEN r.dispatched_milli"
     " ELSE i.qty_milli END"},
    {"a reservation in the wrong state",
     "SELECT r.id FROM stock_reservations r JOIN sales s ON s.id = r.source_id AND s.doc_type = r.source_type"
     " WHERE r.dispatched_milli > r.qty_milli"
     " OR r.status <> CASE WHEN r.dispatched_milli = r.qty_milli THEN 'consumida'"
     " WHEN s.commercial_state = 'anulada' THEN 'liberada' ELSE 'activa' END"},
    {"more bread sold than there was",
     "SELECT id FROM (SELECT m.id, sum(m.qty_milli) OVER (PARTITION BY m.warehouse_id ORDER BY m.id) AS left_milli"
     " FROM stock_movements m JOIN products p ON p.id = m.product_id WHERE p.name = 'Pan') WHERE left_milli < 0"},
    {"an ordered line that its receipts do not give",
     "SELECT id FROM purchase_order_items i WHERE received_milli <> (SELECT ifnull(sum(qty_milli), 0)"
     " FROM receipt_items WHERE purchase_order_item_id = i.id)"},
    {"an import that its receipts do not give",
     "SELECT id FROM import_items t WHERE received_milli <> (SELECT ifnull(sum(i.qty_milli), 0)"
     " FROM receipt_items i JOIN receipts r ON r.id = i.receipt_id WHERE r.import_id = t.import_id)"},
    {"a month's wage that was paid twice",
     "SELECT period FROM payslips WHERE status = 'emitida' GROUP BY worker_id, period HAVING count(*) > 1"},
    {"a bank line that is settled by a voided or an unlike payment",
     "SELECT l.id FROM bank_statement_lines l LEFT JOIN payments p ON p.id = l.payment_id"
     " WHERE l.status = 'conciliado' AND l.transfer_id IS NULL AND (p.status IS NOT 'vigente'"
     " OR l.amount_minor <> iif(p.direction = 'entrada', p.amount_minor, -p.amount_minor))"},
    {"a bank line that became two expenses",
     "SELECT notes FROM expenses WHERE description <> 'Gasto del local' GROUP BY notes HAVING count(*) > 1"},
    {"a declared month whose payslips withheld another tax",
     "SELECT period FROM f29_periods f WHERE status = 'declarado' AND ifnull(result_json ->> '$.codes.48', 0) <>"
     " (SELECT ifnull(sum(tax_minor), 0) FROM payslips WHERE status = 'emitida' AND pay_date LIKE f.period || '%')"},
    {"a month that is not as it was last declared, closed or reopened",
     "SELECT entity_id FROM (SELECT entity_id, action, max(id) FROM audit_log WHERE action IN ('f29.declarar',"
     "  'f29.reabrir', 'contabilidad.cierre', 'contabilidad.reapertura') GROUP BY entity_id, action LIKE 'f29%')"
     " WHERE action IN ('f29.declarar', 'contabilidad.cierre') <> iif(action LIKE 'f29%',"
     "  entity_id IN (SELECT period FROM f29_periods WHERE status = 'declarado'),"
     "  entity_id IN (SELECT printf('%04d-%02d', year, month) FROM fiscal_periods WHERE status = 'cerrado'))"},
    {"an entry that stays frozen in an open month",
     "SELECT id FROM journal_entries WHERE status = 'contabilizado' AND substr(entry_date, 1, 7) NOT IN"
     " (SELECT printf('%04d-%02d', year, month) FROM fiscal_periods WHERE status = 'cerrado')"},
    {"a number that was used twice, or lost",
     "WITH used (type, number) AS (SELECT doc_type, number FROM quotes UNION ALL SELECT doc_type, number FROM sales"
     " UNION ALL SELECT doc_type, number FROM payments UNION ALL SELECT 'COM', number FROM purchases UNION ALL"
     " SELECT 'REC', number FROM receipts"
     " UNION ALL SELECT 'ING', number FROM stock_entries UNION ALL SELECT 'TRA', number FROM stock_transfers"
     " UNION ALL SELECT 'AJU', number FROM stock_adjustments UNION ALL SELECT 'GAS', number FROM expenses)"
     " SELECT type FROM used GROUP BY type HAVING count(DISTINCT number) <> count(*)"
     " OR count(*) <> (SELECT next_number - 1 FROM numbering_sequences WHERE doc_type = type)"},
    {"a row that belongs to nothing", "PRAGMA foreign_key_check"},
};

}  // namespace orvane
