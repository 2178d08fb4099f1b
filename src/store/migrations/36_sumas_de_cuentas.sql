CREATE TABLE account_sums (money_account_id INTEGER PRIMARY KEY REFERENCES money_accounts(id), moved_minor INTEGER NOT NULL) STRICT;
INSERT INTO account_sums SELECT money_account_id, sum(iif(direction = 'entrada', amount_minor, -amount_minor)) FROM payments WHERE status = 'vigente' GROUP BY money_account_id;
CREATE TRIGGER payments_summed AFTER INSERT ON payments WHEN new.status = 'vigente' BEGIN
 INSERT INTO account_sums VALUES (new.money_account_id, iif(new.direction = 'entrada', new.amount_minor, -new.amount_minor))
 ON CONFLICT DO UPDATE SET moved_minor = moved_minor + excluded.moved_minor;
END;
CREATE TRIGGER payments_voided AFTER UPDATE OF status ON payments WHEN old.status = 'vigente' AND new.status = 'anulado' BEGIN
 UPDATE account_sums SET moved_minor = moved_minor - iif(old.direction = 'entrada', old.amount_minor, -old.amount_minor) WHERE money_account_id = old.money_account_id;
END;
CREATE TRIGGER payments_no_update BEFORE UPDATE OF money_account_id, direction, amount_minor ON payments BEGIN SELECT RAISE(ABORT, 'los pagos no se modifican: anula y registra otro'); END;
CREATE TRIGGER payments_no_return BEFORE UPDATE OF status ON payments WHEN old.status = 'anulado' AND new.status <> 'anulado' BEGIN SELECT RAISE(ABORT, 'un pago anulado no vuelve: registra otro'); END;
CREATE TRIGGER payments_no_delete BEFORE DELETE ON payments BEGIN SELECT RAISE(ABORT, 'los pagos no se borran: anúlalos'); END;
