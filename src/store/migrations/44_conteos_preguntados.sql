-- Until here nobody was asked whether what a voided document gave back had been counted.
INSERT INTO app_meta (key, value) SELECT 'counts_asked_since', max(id) FROM stock_movements HAVING max(id) > 0;
