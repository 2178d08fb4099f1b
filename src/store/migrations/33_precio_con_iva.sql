ALTER TABLE products ADD COLUMN gross_price_minor INTEGER CHECK (gross_price_minor >= 0);
ALTER TABLE quote_items ADD COLUMN gross_price_minor INTEGER CHECK (gross_price_minor >= 0);
ALTER TABLE sale_items ADD COLUMN gross_price_minor INTEGER CHECK (gross_price_minor >= 0);
DROP TRIGGER sale_items_lock_update;
CREATE TRIGGER sale_items_lock_update BEFORE UPDATE ON sale_items WHEN (SELECT commercial_state FROM sales WHERE id = old.sale_id) NOT IN ('borrador','cotizada','aceptada') AND NOT (old.unit_cost_e4 IS NULL AND new.unit_cost_e4 IS NOT NULL AND old.qty_milli = new.qty_milli AND old.net_minor = new.net_minor AND old.unit_price_minor = new.unit_price_minor AND old.gross_price_minor IS new.gross_price_minor) BEGIN SELECT RAISE(ABORT, 'las líneas de una venta efectuada no se modifican'); END;
