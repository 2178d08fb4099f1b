// What the two shops are held against, read straight from the tables.
#pragma once

#include "base/prelude.hpp"

namespace orvane {

#define PAYMENTS                                                          \
    " FROM payments p JOIN money_accounts m ON m.id = p.money_account_id" \
    " JOIN payment_allocations a ON a.payment_id = p.id"

// What a command leaves behind, one text for each time that it was done.
inline const map<string, string> deeds = {
    {"save_quote", "SELECT uid FROM quotes"},
    {"convert_quote",
     "SELECT s.uid FROM document_links l JOIN sales s ON s.id = l.target_id WHERE l.relation = 'convertido'"},
    {"save_sale",
     "SELECT uid FROM sales WHERE id NOT IN (SELECT target_id FROM document_links WHERE relation = 'convertido')"},
    {"effect_sale", "SELECT uid FROM sales WHERE issued_at IS NOT NULL"},
    {"register_payment",
     "SELECT concat_ws(' ', s.uid, p.amount_minor, m.uid)" PAYMENTS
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
    {"pay_purchase", "SELECT concat_ws(' ', c.uid, p.amount_minor, m.uid)" PAYMENTS
                     " JOIN payables o ON o.id = a.payable_id JOIN purchases c ON c.id = o.source_id"
                     " WHERE o.source_type = 'COM' AND p.method = 'transferencia'"},
    {"void_purchase", "SELECT uid FROM purchases WHERE status = 'anulada'"},
    {"transfer_money", "SELECT amount_minor FROM money_transfers"},
    {"register_expense", "SELECT uid FROM expenses WHERE description = 'Gasto del local'"},
    {"pay_expense",
     "SELECT concat_ws(' ', e.uid, p.amount_minor, m.uid)" PAYMENTS
     " JOIN payables o ON o.id = a.payable_id JOIN expenses e ON e.id = o.source_id"
     " WHERE o.source_type = 'GAS' AND p.method = 'transferencia' AND e.description = 'Gasto del local'"},
    {"void_expense", "SELECT uid FROM expenses WHERE status = 'anulado'"},
    {"add_import_cost", "SELECT amount_minor FROM import_costs"},
    {"pay_import_cost",
     "SELECT concat_ws(' ', o.source_id, p.amount_minor, m.uid)" PAYMENTS
     " JOIN payables o ON o.id = a.payable_id WHERE o.source_type = 'IMP' AND p.method = 'transferencia'"},
    {"remove_import_cost", "SELECT id FROM import_costs WHERE status = 'anulado'"},
    {"receive_import",
     "SELECT i.qty_milli FROM receipt_items i JOIN receipts r ON r.id = i.receipt_id WHERE r.import_id IS NOT NULL"},
    {"emit_payslip", "SELECT id FROM payslips WHERE emitted_at IS NOT NULL"},
    {"void_payslip", "SELECT id FROM payslips WHERE status = 'anulada'"},
    {"import_bank_statement", "SELECT uid FROM bank_statements"},
    {"reconcile_bank_line", "SELECT description FROM expenses WHERE description <> 'Gasto del local'"},
    // These four undo each other; a rule holds the months' states against the same entries.
    {"mark_f29_declared", "SELECT entity_id FROM audit_log WHERE action = 'f29.declarar'"},
    {"reopen_f29", "SELECT entity_id FROM audit_log WHERE action = 'f29.reabrir'"},
    {"close_period", "SELECT entity_id FROM audit_log WHERE action = 'contabilidad.cierre'"},
    {"reopen_period", "SELECT entity_id FROM audit_log WHERE action = 'contabilidad.reapertura'"},
};

// What must never be found either, whatever happened.
inline const map<string, string> contradictions = {
    {"more bread sold than there was",
     "SELECT id FROM (SELECT m.id, sum(m.qty_milli) OVER (PARTITION BY m.warehouse_id ORDER BY m.id) AS left_milli"
     " FROM stock_movements m JOIN products p ON p.id = m.product_id WHERE p.name = 'Pan') WHERE left_milli < 0"},
    {"a bank line that became two expenses",
     "SELECT notes FROM expenses WHERE description <> 'Gasto del local' GROUP BY notes HAVING count(*) > 1"},
};

}  // namespace orvane
