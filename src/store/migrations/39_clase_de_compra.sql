CREATE TABLE own_purchase_kinds (
  uid TEXT PRIMARY KEY,
  kind TEXT NOT NULL CHECK (kind IN ('giro', 'supermercado', 'activo_fijo', 'uso_comun', 'sin_derecho', 'bien_raiz'))
) STRICT, WITHOUT ROWID;
