-- Indexes of our own, run after the migrations; user_version does not count them.
CREATE INDEX IF NOT EXISTS idx_reservations_source ON stock_reservations (source_type, source_id);
CREATE INDEX IF NOT EXISTS idx_payments_balance ON payments (money_account_id, direction, amount_minor) WHERE status = 'vigente';
CREATE INDEX IF NOT EXISTS idx_transfers_from ON money_transfers (from_account_id, transfer_date);
CREATE INDEX IF NOT EXISTS idx_transfers_to ON money_transfers (to_account_id, transfer_date);
CREATE INDEX IF NOT EXISTS idx_sales_list ON sales (issue_date);
CREATE INDEX IF NOT EXISTS idx_sales_drafts ON sales (issue_date) WHERE commercial_state IN ('borrador', 'cotizada', 'aceptada');
CREATE INDEX IF NOT EXISTS idx_sales_owed ON sales (issue_date) WHERE commercial_state IN ('efectuada', 'cerrada') AND payment_state <> 'pagada';
CREATE INDEX IF NOT EXISTS ix_attachment_links_attachment ON attachment_links (attachment_id);
CREATE INDEX IF NOT EXISTS ix_purchases_list ON purchases (status, issue_date);
CREATE INDEX IF NOT EXISTS ix_purchase_orders_list ON purchase_orders (order_date);
CREATE INDEX IF NOT EXISTS ix_purchase_order_items_product ON purchase_order_items (product_id);
CREATE INDEX IF NOT EXISTS idx_stock_movements_day ON stock_movements (movement_date, product_id, kind, source_type, qty_milli);
CREATE INDEX IF NOT EXISTS ix_receipts_pending ON receipts (id) WHERE status = 'pendiente';
CREATE INDEX IF NOT EXISTS ix_sales_voided ON sales (issue_date) WHERE commercial_state = 'anulada';
CREATE INDEX IF NOT EXISTS idx_import_items_import ON import_items (import_id);
CREATE INDEX IF NOT EXISTS idx_eta_changes_import ON eta_changes (import_id);
CREATE INDEX IF NOT EXISTS idx_receipts_import ON receipts (import_id) WHERE import_id IS NOT NULL;
