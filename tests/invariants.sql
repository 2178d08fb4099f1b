-- What must always be true of a business, whatever was done to it. Each rule has its name and a query for whatever
-- breaks it, so that all of them answer nothing. An empty line stands between two rules.

-- a document's total is the sum of its parts
SELECT number, net_minor, exempt_minor, tax_minor, total_minor FROM (
  SELECT number, net_minor, exempt_minor, tax_minor, total_minor FROM quotes
  UNION ALL SELECT number, net_minor, exempt_minor, tax_minor, total_minor FROM sales
  UNION ALL SELECT number, net_minor, exempt_minor, tax_minor, total_minor FROM purchase_orders
  UNION ALL SELECT number, net_minor, exempt_minor, tax_minor, total_minor FROM purchases
  UNION ALL SELECT number, net_minor, 0, tax_minor, total_minor FROM expenses)
WHERE total_minor <> net_minor + exempt_minor + tax_minor OR (net_minor = 0 AND tax_minor <> 0);

-- a document's lines add up to its net and its discount, and each line is its quantity times its price less its own
WITH lines (number, all_net_minor, all_discount_minor, net_minor, discount_minor, qty_milli, unit_minor) AS (
  SELECT number, d.net_minor + exempt_minor, d.discount_minor, i.net_minor, i.discount_minor, qty_milli,
    unit_price_minor FROM quotes d JOIN quote_items i ON i.quote_id = d.id
  UNION ALL
  SELECT number, d.net_minor + exempt_minor, d.discount_minor, i.net_minor, i.discount_minor, qty_milli,
    unit_price_minor FROM sales d JOIN sale_items i ON i.sale_id = d.id
  UNION ALL
  SELECT number, d.net_minor + exempt_minor, 0, i.net_minor, 0, qty_milli, unit_price_minor
  FROM purchase_orders d JOIN purchase_order_items i ON i.purchase_order_id = d.id
  UNION ALL
  SELECT number, d.net_minor + exempt_minor, 0, i.net_minor, 0, qty_milli, unit_price_minor
  FROM purchases d JOIN purchase_items i ON i.purchase_id = d.id)
SELECT number, all_net_minor, sum(net_minor), all_discount_minor, sum(discount_minor) FROM lines GROUP BY number
HAVING sum(net_minor) <> all_net_minor OR sum(discount_minor) <> all_discount_minor
  OR max(abs((net_minor + discount_minor) * 1000 - qty_milli * unit_minor)) > 500;

-- a live sale costs what its lines cost, and each line its quantity at the cost of that day
SELECT number, s.cost_minor, sum(i.cost_minor) FROM live_sales s JOIN sale_items i ON i.sale_id = s.id
GROUP BY s.id
HAVING s.cost_minor <> ifnull(sum(i.cost_minor), 0)
  OR max(abs(i.cost_minor * 10000000 - qty_milli * unit_cost_e4)) > 5000000;

-- a live sale is owed whole, and is as paid as its receivables
SELECT number, total_minor, s.paid_minor, sum(amount_minor), sum(r.paid_minor)
FROM live_sales s LEFT JOIN receivables r ON r.sale_id = s.id AND r.status <> 'anulada' WHERE total_minor > 0
GROUP BY s.id HAVING sum(amount_minor) IS NOT total_minor OR sum(r.paid_minor) IS NOT s.paid_minor;

-- a registered purchase is owed whole, and is as paid as its payable
SELECT number, total_minor, c.paid_minor, amount_minor, o.paid_minor
FROM live_purchases c LEFT JOIN payables o ON source_type = 'COM' AND source_id = c.id AND o.status <> 'anulada'
WHERE total_minor > 0 AND (amount_minor IS NOT total_minor OR o.paid_minor IS NOT c.paid_minor);

-- an expense in force is owed whole
SELECT number, total_minor, amount_minor
FROM expenses g LEFT JOIN payables o ON source_type = 'GAS' AND source_id = g.id AND o.status <> 'anulada'
WHERE g.status = 'registrado' AND amount_minor IS NOT total_minor;

-- a debt has the day and the party of its document
SELECT number, s.due_date, r.due_date FROM receivables r JOIN sales s ON s.id = sale_id
WHERE r.due_date <> ifnull(s.due_date, issue_date) OR r.customer_id IS NOT s.customer_id
UNION ALL
SELECT number, c.due_date, o.due_date FROM payables o JOIN purchases c ON source_type = 'COM' AND c.id = source_id
WHERE o.due_date IS NOT c.due_date OR o.supplier_id IS NOT c.supplier_id
UNION ALL
SELECT number, g.due_date, o.due_date FROM payables o JOIN expenses g ON source_type = 'GAS' AND g.id = source_id
WHERE o.due_date IS NOT g.due_date OR o.supplier_id IS NOT g.supplier_id;

-- a document's payment state follows its amounts
SELECT number, payment_state, total_minor, paid_minor FROM (
  SELECT number, payment_state, total_minor, paid_minor FROM live_sales
  UNION ALL SELECT number, payment_state, total_minor, paid_minor FROM live_purchases)
WHERE payment_state <> CASE paid_minor WHEN total_minor THEN 'pagada' WHEN 0 THEN 'sin_pago' ELSE 'abonada' END;

-- a sale is closed exactly when it is paid and documented
SELECT number, commercial_state, payment_state, documentation_state FROM live_sales
WHERE (commercial_state = 'cerrada') <> (payment_state = 'pagada' AND documentation_state <> 'pendiente');

-- a quote becomes one sale
SELECT number, status, count(l.id)
FROM quotes q LEFT JOIN document_links l ON source_type = doc_type AND source_id = q.id AND relation = 'convertido'
GROUP BY q.id HAVING count(l.id) <> (status = 'convertida');

-- a voided document owes nothing
SELECT o.source_type, o.source_id, o.status FROM payables o
LEFT JOIN purchases c ON source_type = 'COM' AND c.id = source_id
LEFT JOIN expenses g ON source_type = 'GAS' AND g.id = source_id
LEFT JOIN import_costs k ON source_type = 'IMP' AND k.id = source_id
WHERE o.status <> 'anulada' AND coalesce(c.status, g.status, k.status) IN ('anulada', 'anulado')
UNION ALL
SELECT 'VEN', sale_id, status FROM receivables
WHERE status <> 'anulada' AND sale_id NOT IN (SELECT id FROM live_sales);

-- a debt in force is paid by payments in force, and closed exactly when it is paid
WITH debts AS (
  SELECT 'receivable' AS kind, id, status, amount_minor, paid_minor,
    (SELECT sum(a.amount_minor) FROM payment_allocations a JOIN valid_payments p ON p.id = payment_id
     WHERE receivable_id = r.id) AS payments_minor FROM receivables r
  UNION ALL
  SELECT 'payable', id, status, amount_minor, paid_minor,
    (SELECT sum(a.amount_minor) FROM payment_allocations a JOIN valid_payments p ON p.id = payment_id
     WHERE payable_id = o.id) FROM payables o)
SELECT * FROM debts
WHERE iif(status = 'anulada', payments_minor IS NOT NULL,
  ifnull(payments_minor, 0) <> paid_minor OR (status = 'pagada') <> (paid_minor = amount_minor));

-- a payment settles debts of its own party for all its money: it comes in for sales, and goes out for the rest
SELECT number, p.amount_minor, sum(a.amount_minor) FROM payments p
LEFT JOIN payment_allocations a ON payment_id = p.id
LEFT JOIN receivables r ON r.id = receivable_id LEFT JOIN payables o ON o.id = payable_id
GROUP BY p.id
HAVING sum(a.amount_minor) IS NOT p.amount_minor
  OR max((direction = 'entrada') <> (receivable_id IS NOT NULL) OR party_id IS NOT coalesce(customer_id, supplier_id));

-- an archived account is empty
SELECT name FROM money_accounts a WHERE archived_at IS NOT NULL AND opening_minor
  + (SELECT ifnull(sum(signed_minor), 0) FROM valid_payments WHERE money_account_id = a.id)
  + (SELECT ifnull(sum(iif(to_account_id = a.id, amount_minor, -amount_minor)), 0) FROM money_transfers
     WHERE a.id IN (from_account_id, to_account_id)) <> 0;

-- a bank line is settled by one payment in force or one transfer, of its account and its amount
SELECT l.id, l.status, l.amount_minor, p.number, t.id FROM bank_statement_lines l
LEFT JOIN signed_payments p ON p.id = payment_id LEFT JOIN money_transfers t ON t.id = transfer_id
WHERE (l.status = 'conciliado') <> ((p.id IS NOT NULL) + (t.id IS NOT NULL) = 1)
  OR p.status = 'anulado' OR p.money_account_id <> l.money_account_id
  OR l.amount_minor <> p.signed_minor
  OR l.amount_minor <> t.amount_minor * ((l.money_account_id = to_account_id) - (l.money_account_id = from_account_id));

-- no movement settles two bank lines of an account
SELECT money_account_id, payment_id, transfer_id FROM bank_statement_lines WHERE status = 'conciliado'
GROUP BY 1, 2, 3 HAVING count(*) > 1;

-- the stock is the sum of its movements
SELECT b.product_id, b.warehouse_id, on_hand_milli, sum(qty_milli)
FROM stock_balances b LEFT JOIN stock_movements m USING (product_id, warehouse_id)
GROUP BY 1, 2 HAVING on_hand_milli IS NOT sum(qty_milli);

-- a product costs what all of it that is there cost on average
SELECT p.name, p.avg_cost_e4, sum(1.0 * on_hand_milli * b.avg_cost_e4) / sum(on_hand_milli) AS average
FROM products p JOIN stock_balances b ON b.product_id = p.id WHERE on_hand_milli > 0
GROUP BY p.id HAVING abs(p.avg_cost_e4 - average) > 1 + average / 1e12;

-- what one warehouse hands over, another receives
SELECT source_id, product_id, sum(qty_milli) FROM stock_movements WHERE source_type = 'TRA'
GROUP BY 1, 2 HAVING sum(qty_milli) <> 0;

-- the goods of a live sale left exactly once, and those of any other sale are here
SELECT number, line_no, qty_milli, dispatched_milli, left_milli FROM (
  SELECT number, s.id IN (SELECT id FROM live_sales) AS live, line_no, i.qty_milli, dispatched_milli,
    (SELECT ifnull(-sum(qty_milli), 0) FROM stock_movements
     WHERE source_type = s.doc_type AND source_id = s.id AND source_line_id = i.id) AS left_milli
  FROM sales s JOIN sale_items i ON i.sale_id = s.id JOIN products p ON p.id = i.product_id AND track_stock = 1
  LEFT JOIN stock_reservations r ON r.source_type = s.doc_type AND r.source_id = s.id AND r.source_line_id = i.id)
WHERE left_milli <> iif(live, ifnull(dispatched_milli, qty_milli), 0);

-- a reservation is open until all of it is dispatched or its sale is voided
SELECT number, r.status, qty_milli, dispatched_milli
FROM stock_reservations r JOIN sales s ON s.id = source_id AND doc_type = source_type
WHERE dispatched_milli > qty_milli OR r.status IS NOT CASE
  WHEN dispatched_milli = qty_milli THEN 'consumida'
  WHEN commercial_state = 'anulada' THEN 'liberada'
  WHEN commercial_state IN ('efectuada', 'cerrada') THEN 'activa' END;

-- the goods of a receipt entered the stock, and left it if it was voided
SELECT receipt_id, product_id, sum(qty_milli) FROM (
  SELECT receipt_id, product_id, qty_milli FROM receipt_items i JOIN receipts r ON r.id = receipt_id
  WHERE status = 'confirmada'
  UNION ALL SELECT source_id, product_id, -qty_milli FROM stock_movements WHERE source_type = 'REC')
GROUP BY 1, 2 HAVING sum(qty_milli) <> 0;

-- of an order's line as much was received as its receipts say, and the order's state says so too
SELECT number, o.status, line_no, received_milli, (SELECT sum(qty_milli) FROM receipt_items
  WHERE purchase_order_item_id = i.id) AS receipts_milli
FROM purchase_orders o JOIN purchase_order_items i ON i.purchase_order_id = o.id
LEFT JOIN products p ON p.id = i.product_id
WHERE received_milli > qty_milli OR (track_stock = 1 AND received_milli <> ifnull(receipts_milli, 0))
  OR (o.status = 'recibida' AND received_milli < qty_milli)
  OR (o.status IN ('borrador', 'emitida', 'anulada') AND received_milli > 0);

-- of an import's line as much was received as entered the stock, and it is received once all has arrived
SELECT number, stage, i.id, received_milli, (SELECT sum(qty_milli) FROM stock_movements m
  JOIN receipts r ON r.id = m.source_id AND r.import_id = t.id
  WHERE source_type = 'REC' AND source_line_id = i.id) AS entered_milli
FROM imports t JOIN import_items i ON i.import_id = t.id LEFT JOIN products p ON p.id = i.product_id
WHERE received_milli > qty_milli OR (track_stock = 1 AND received_milli <> ifnull(entered_milli, 0))
  OR (stage IN ('recibida', 'cerrada') AND i.product_id IS NOT NULL AND received_milli < qty_milli);

-- there is one main warehouse, and an archived one is empty
SELECT 'main', sum(is_default AND archived_at IS NULL) AS count FROM warehouses HAVING count <> 1
UNION ALL
SELECT name, on_hand_milli FROM warehouses w JOIN stock_balances b ON b.warehouse_id = w.id
WHERE archived_at IS NOT NULL AND on_hand_milli <> 0;

-- a product's main category is none of its extra ones
SELECT name FROM products p JOIN product_extra_categories x ON product_id = p.id AND x.category_id = p.category_id;

-- no category stands below itself
WITH RECURSIVE below (id, above) AS (
  SELECT id, parent_id FROM categories
  UNION SELECT below.id, parent_id FROM below JOIN categories c ON c.id = above)
SELECT id FROM below WHERE id = above;

-- a posted entry balances
SELECT journal_entry_id, sum(debit_minor), sum(credit_minor) FROM journal_entry_lines
GROUP BY 1 HAVING sum(debit_minor) <> sum(credit_minor);

-- a reversal takes back its whole entry, and there is one at most
SELECT reversal_of, account_id, sum(debit_minor) - sum(credit_minor) AS left_minor, count(DISTINCT e.id)
FROM (SELECT id, reversal_of FROM journal_entries WHERE reversal_of IS NOT NULL
      UNION SELECT reversal_of, reversal_of FROM journal_entries WHERE reversal_of IS NOT NULL) e
JOIN journal_entry_lines ON journal_entry_id = e.id
GROUP BY 1, 2 HAVING left_minor <> 0 OR count(DISTINCT e.id) <> 2;

-- a closed month's entries in force have all the numbers from the first to the last
SELECT substr(entry_date, 1, 7) AS month, min(id), max(id), count(*) FROM journal_entries
WHERE origin IN ('automatico', 'apertura') AND status = 'contabilizado'
GROUP BY month HAVING max(id) - min(id) + 1 <> count(*);

-- frozen entries stand in closed months only
SELECT id, entry_date FROM journal_entries
WHERE origin IN ('automatico', 'apertura') AND status = 'contabilizado' AND substr(entry_date, 1, 7) NOT IN
  (SELECT printf('%04d-%02d', year, month) FROM fiscal_periods WHERE status = 'cerrado');

-- a worker has one payslip a month, and its figures are those that were emitted
SELECT worker_id, period, count(*) FROM payslips WHERE status <> 'anulada' GROUP BY 1, 2
HAVING count(*) > 1 OR max(status = 'emitida' AND (tax_minor IS NOT snapshot_json ->> '$.result.tax'
  OR to_pay_minor IS NOT snapshot_json ->> '$.result.to_pay'));

-- a declared month has the tax that its payslips withheld
SELECT period, result_json ->> '$.codes.48' AS declared, (SELECT sum(tax_minor) FROM payslips
  WHERE status = 'emitida' AND substr(pay_date, 1, 7) = f.period) AS withheld
FROM f29_periods f WHERE status = 'declarado' AND ifnull(declared, 0) <> ifnull(withheld, 0);

-- a month is as it was last declared, closed or reopened
SELECT entity_id, action FROM (
  SELECT entity_id, action, max(id) FROM audit_log
  WHERE action IN ('f29.declarar', 'f29.reabrir', 'contabilidad.cierre', 'contabilidad.reapertura')
  GROUP BY entity_id, action LIKE 'f29%')
WHERE action IN ('f29.declarar', 'contabilidad.cierre') <> iif(action LIKE 'f29%',
  entity_id IN (SELECT period FROM f29_periods WHERE status = 'declarado'),
  entity_id IN (SELECT printf('%04d-%02d', year, month) FROM fiscal_periods WHERE status = 'cerrado'));

-- every number was used once, and none was lost unless the user changed their order
WITH used (type, number) AS (
  SELECT doc_type, number FROM quotes UNION ALL SELECT doc_type, number FROM sales
  UNION ALL SELECT doc_type, number FROM payments UNION ALL SELECT 'ENV', number FROM shipments
  UNION ALL SELECT 'OC', number FROM purchase_orders UNION ALL SELECT 'REC', number FROM receipts
  UNION ALL SELECT 'COM', number FROM purchases UNION ALL SELECT 'GAS', number FROM expenses
  UNION ALL SELECT 'IMP', number FROM imports UNION ALL SELECT 'ING', number FROM stock_entries
  UNION ALL SELECT 'TRA', number FROM stock_transfers UNION ALL SELECT 'AJU', number FROM stock_adjustments)
SELECT type, next_number, count(*) FROM used JOIN numbering_sequences ON doc_type = type
GROUP BY type HAVING count(DISTINCT number) <> count(*)
  OR max(iif(number LIKE prefix || '-%', substr(number, length(prefix) + 2) + 0, 0)) >= next_number
  OR (count(*) <> next_number - 1
    AND type NOT IN (SELECT entity_id FROM audit_log WHERE action = 'numeracion.editar'));

-- somebody can manage the users
SELECT 'nobody' WHERE NOT EXISTS (
  SELECT 1 FROM users u JOIN user_roles ON user_id = u.id JOIN role_permissions USING (role_id)
  WHERE permission_code = 'usuarios.gestionar' AND is_active = 1 AND archived_at IS NULL);

-- the activity log is one chain
SELECT id FROM (SELECT id, prev_hash, lag(hash) OVER (ORDER BY id) AS last_hash FROM audit_log)
WHERE prev_hash <> last_hash;

-- what is kept of a closed month is what its entries come to
SELECT s.* FROM closed_sums s WHERE (debit_minor, credit_minor, lines) IS NOT (
  SELECT sum(l.debit_minor), sum(l.credit_minor), count(*) FROM journal_entry_lines l
  WHERE l.account_id = s.account_id AND journal_entry_id BETWEEN first_id AND last_id);

-- nothing points to what is not there
PRAGMA foreign_key_check;
