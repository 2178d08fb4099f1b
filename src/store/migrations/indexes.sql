-- Indexes of our own, run after the migrations; user_version does not count them.
CREATE INDEX IF NOT EXISTS idx_reservations_source ON stock_reservations (source_type, source_id);
