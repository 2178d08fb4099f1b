ALTER TABLE purchase_items ADD COLUMN gross_price_minor INTEGER CHECK (gross_price_minor >= 0);
ALTER TABLE purchase_order_items ADD COLUMN gross_price_minor INTEGER CHECK (gross_price_minor >= 0);
