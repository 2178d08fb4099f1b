ALTER TABLE purchases ADD COLUMN purchase_kind TEXT CHECK (purchase_kind IN ('giro', 'supermercado', 'activo_fijo', 'uso_comun', 'sin_derecho', 'bien_raiz'));
ALTER TABLE expenses ADD COLUMN purchase_kind TEXT CHECK (purchase_kind IN ('giro', 'supermercado', 'activo_fijo', 'uso_comun', 'sin_derecho', 'bien_raiz'));
-- What was typed again in the place of a voided purchase has the kind chosen last for either.
UPDATE purchases SET purchase_kind = (
  WITH RECURSIVE corrected (id) AS (SELECT purchases.id UNION SELECT l.target_id FROM corrected c CROSS JOIN document_links l ON l.source_type = 'COM' AND l.source_id = c.id AND l.target_type = 'COM')
  SELECT k.kind FROM corrected c CROSS JOIN purchases q ON q.id = c.id CROSS JOIN own_purchase_kinds k ON k.uid = q.uid ORDER BY c.id DESC LIMIT 1)
WHERE EXISTS (SELECT 1 FROM own_purchase_kinds);
UPDATE expenses SET purchase_kind = k.kind FROM own_purchase_kinds k WHERE k.uid = expenses.uid;
DROP TABLE own_purchase_kinds;
