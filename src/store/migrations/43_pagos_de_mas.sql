-- What a payment brought on top of its document stays with the other party, in this account outside the business.
CREATE TABLE paid_beyond (payment_id INTEGER PRIMARY KEY REFERENCES payments(id), money_account_id INTEGER NOT NULL REFERENCES money_accounts(id), amount_minor INTEGER NOT NULL CHECK (amount_minor >= 0)) STRICT;
ALTER TABLE money_transfers ADD COLUMN party_id INTEGER;
