#include "store/migrate.hpp"
#include "support.hpp"

#include <fstream>
#include <thread>

namespace orvane {
namespace {

int64_t version(Database& db) { return db.value<int64_t>("PRAGMA user_version"); }

vector<string> schema(Database& db) {
    return db.rows<string>(
        "SELECT type || ' ' || name || ' ' || ifnull(sql, '') FROM sqlite_master ORDER BY type, name");
}

// A file as an older program left it.
path old_database(const path& folder, int last) {
    path file = folder / fmt::format("version-{}.db", last);
    Database db(file, OpenMode::create);
    db.script("PRAGMA synchronous = OFF");
    vector<path> scripts;
    for (auto& entry : std::filesystem::directory_iterator(tests_folder() / "../src/store/migrations"))
        if (isdigit(entry.path().filename().string()[0])) scripts.push_back(entry.path());
    std::ranges::sort(scripts);
    for (int i = 0; i < last; ++i) db.script(file_content(scripts.at(i)));
    db.script(fmt::format("PRAGMA user_version = {}", last));
    return file;
}

TEST(Migrations, ANewFileAndAnOldOneEndAtTheSameSchema) {
    TemporaryFolder temporary;
    Database fresh(temporary.folder / "fresh.db", OpenMode::create),
        old(old_database(temporary.folder, 20), OpenMode::existing);
    migrate(fresh);
    migrate(old);
    EXPECT_EQ(version(fresh), schema_version);
    EXPECT_EQ(schema(fresh), schema(old));
    migrate(old);
    EXPECT_EQ(version(old), schema_version);
}

TEST(Migrations, ANewerFileIsRefusedUnchanged) {
    TemporaryFolder temporary;
    Database db(temporary.folder / "new.db", OpenMode::create);
    db.script(fmt::format("PRAGMA user_version = {}", schema_version + 1));
    EXPECT_EQ(refusal([&] { migrate(db); }),
              fmt::format("la base fue creada por una versión más nueva de ORVANE (esquema {}, esta versión soporta"
                          " hasta {})",
                          schema_version + 1, schema_version));
    EXPECT_TRUE(schema(db).empty());
}

TEST(Migrations, AFailingOneLeavesNothingAndIsTakenUpAgain) {
    TemporaryFolder temporary;
    Database db(old_database(temporary.folder, 18), OpenMode::existing);
    db.script("CREATE TABLE workers (id)");  // which version 20 wants to create
    EXPECT_NE(refusal([&] { migrate(db); }), "");
    EXPECT_EQ(version(db), 19);
    db.script("DROP TABLE workers");
    migrate(db);
    EXPECT_EQ(version(db), schema_version);
}

TEST(Migrations, ACostOfNothingThatNobodyHadToldIsNone) {
    TemporaryFolder temporary;
    Database db(old_database(temporary.folder, 32), OpenMode::existing);
    db.script(R"(
        INSERT INTO warehouses (id, uid, code, name, created_at) VALUES (1, 'w', 'B1', 'Bodega', '');
        INSERT INTO products (id, uid, name, created_at) VALUES (1, 'a', 'Nunca dicho', ''), (2, 'b', 'Regalado', '');
        INSERT INTO stock_movements (product_id, warehouse_id, movement_date, kind, qty_milli, unit_cost_e4,
            avg_cost_after_e4, source_type, source_id, created_at)
        SELECT column1, 1, '2025-03-10', column2, 5000, 0, 0, column3, 1, ''
        FROM (VALUES (1, 'inicial', 'AJU'), (2, 'entrada', 'REC'));
        INSERT INTO sales (id, uid, number, issue_date, created_at) VALUES (1, 'v', 'VEN-1', '2025-03-10', '');
        INSERT INTO sale_items (sale_id, line_no, product_id, description, qty_milli, list_price_minor,
            unit_price_minor, net_minor, unit_cost_e4, cost_minor)
        SELECT 1, id, id, name, 1000, 1, 1, 1, 0, 0 FROM products;
        UPDATE sales SET commercial_state = 'aceptada';
        UPDATE sales SET commercial_state = 'efectuada';)");
    migrate(db);
    for (auto costs : {"SELECT quote(unit_cost_e4) FROM sale_items ORDER BY product_id",
                       "SELECT quote(last_cost_e4) FROM products ORDER BY id"})
        EXPECT_THAT(db.rows<string>(costs), testing::ElementsAre("NULL", "0"));
}

TEST(Migrations, WhatStockWasToldToCostHoldsForWhatWasSoldBefore) {
    TemporaryFolder temporary;
    Database db(old_database(temporary.folder, 34), OpenMode::existing);
    db.script(R"(
        CREATE TABLE told_costs (id INTEGER PRIMARY KEY, product_id INTEGER NOT NULL, told_on TEXT NOT NULL,
            qty_milli INTEGER NOT NULL, unit_cost_e4 INTEGER NOT NULL, receipt_id INTEGER) STRICT;
        INSERT INTO warehouses (id, uid, code, name, created_at) VALUES (1, 'w', 'B1', 'Bodega', '');
        INSERT INTO products (id, uid, name, created_at) VALUES (1, 'a', 'Dicho a mano', ''), (2, 'b', 'Comprado', '');
        INSERT INTO sales (id, uid, number, issue_date, created_at) VALUES (1, 'v', 'VEN-1', '2025-03-10', '');
        INSERT INTO sale_items (id, sale_id, line_no, product_id, description, qty_milli, list_price_minor,
            unit_price_minor, net_minor, cost_minor) SELECT id, 1, id, id, name, 3000, 9, 9, 27, 0 FROM products;
        UPDATE sales SET commercial_state = 'aceptada';
        UPDATE sales SET commercial_state = 'efectuada', cost_minor = 0;
        INSERT INTO stock_movements (product_id, warehouse_id, movement_date, kind, qty_milli, unit_cost_e4,
            avg_cost_after_e4, source_type, source_id, source_line_id, created_at)
        SELECT p.id, 1, '2025-03-10', column1, column2, column3, column3, column4, 1, p.id, '2025-03-10T15:00:00Z'
        FROM products p, (VALUES ('inicial', 8000, 0, 'AJU'), ('salida', -3000, 0, 'VEN'), ('entrada', 1, 50000, 'REC'))
        WHERE p.id = 2 OR column1 <> 'entrada';
        UPDATE products SET avg_cost_e4 = 50000, last_cost_e4 = 50000;
        INSERT INTO told_costs (product_id, told_on, qty_milli, unit_cost_e4, receipt_id)
        VALUES (1, '2025-03-10', 5000, 50000, NULL), (2, '2025-03-10', 5000, 50000, 1);)");
    migrate(db);
    EXPECT_THAT(db.rows<string>("SELECT product_id || kind || unit_cost_e4 || ' ' || ifnull((SELECT k.unit_cost_e4 FROM"
                                " movement_costs k WHERE movement_id = id), '') FROM stock_movements ORDER BY 1"),
                testing::ElementsAre("1inicial0 50000", "1salida0 50000", "2entrada50000 ", "2inicial0 50000",
                                     "2salida0 50000"));
    EXPECT_EQ(db.value<int64_t>("SELECT cost_minor FROM sales"), 30);
    EXPECT_EQ(db.value<int64_t>("SELECT sum(cost_minor) FROM sale_items"), 30);
    EXPECT_EQ(db.value<int64_t>("SELECT count(*) FROM typed_costs"), 1);
}

TEST(Migrations, AVoidedImportCostLearnsItsDayFromTheHistory) {
    TemporaryFolder temporary;
    Database db(old_database(temporary.folder, 36), OpenMode::existing);
    db.script(R"(
        INSERT INTO imports (id, uid, number, created_at) VALUES (1, 'a', 'IMP-1', ''), (2, 'b', 'IMP-2', '');
        INSERT INTO import_costs (import_id, kind, currency_code, amount_minor, created_at, status)
        VALUES (1, 'iva_importacion', 'CLP', 1, '', 'anulado'), (1, 'flete', 'CLP', 1, '', 'anulado'),
            (1, 'flete', 'CLP', 1, '', 'vigente'), (2, 'iva_importacion', 'CLP', 1, '', 'anulado');
        INSERT INTO audit_log (ts_utc, user_name, action, entity, entity_id, after_json, prev_hash, hash)
        SELECT column1, '', column2, 'importacion', column3, json_object('text', column4), '', column1
        FROM (VALUES ('1', 'importacion.costo', 'a', 'Costo anulado: IVA de importación · repetido'),
            ('2', 'importacion.costo', 'a', 'Costo anulado: Flete internacional · repetido'),
            ('3', 'importacion.costo', 'a', 'Costo real flete internacional'),
            ('4', 'importacion.anular', 'b', 'Anulada: repetida'));)");
    migrate(db);
    EXPECT_THAT(db.rows<string>("SELECT ifnull(voided_at, '-') FROM import_costs ORDER BY id"),
                testing::ElementsAre("1", "2", "-", "4"));
}

TEST(Migrations, EachDeclarationOfAMonthIsLearnedFromTheHistory) {
    TemporaryFolder temporary;
    Database db(old_database(temporary.folder, 39), OpenMode::existing);
    db.script(R"(
        INSERT INTO f29_periods (period, status, declared_77, declared_91, declared_at, updated_at)
        VALUES ('2025-03', 'declarado', 0, 1134200, '4', '4'), ('2025-02', 'borrador', 0, 7, '2', '2'),
            ('2025-04', 'borrador', NULL, NULL, NULL, '2');
        INSERT INTO money_accounts (id, uid, kind, name, created_at) VALUES (1, 'a', 'caja', 'A', ''),
            (2, 'b', 'caja', 'B', '');
        INSERT INTO money_transfers (id, uid, from_account_id, to_account_id, transfer_date, amount_minor, created_at)
        VALUES (8, 'x', 1, 2, '2025-04-20', 1, '3');
        INSERT INTO audit_log (ts_utc, user_name, action, entity, entity_id, after_json, reason, prev_hash, hash)
        SELECT column1, '', 'f29.declarar', 'f29', '2025-03', json_object('texto', 'Marcó el F29 como declarado: total '
            || column2 || ' · remanente $5.000 · difiere del borrador en −$6'), column3, '', column1
        FROM (VALUES ('1', '$100.000', NULL), ('2', '$100.000', 'Igual que antes'), ('4', '$1.134.200', NULL));)");
    migrate(db);
    EXPECT_THAT(db.rows<string>("SELECT concat_ws(' ', period, declared_at, declared_91, last_transfer_id)"
                                " FROM f29_declarations ORDER BY id"),
                testing::ElementsAre("2025-03 1 100000 0", "2025-03 4 1134200 8", "2025-02 2 7 0"));
}

TEST(Migrations, WhatWasPaidBeyondADocumentHasItsAccount) {
    TemporaryFolder temporary;
    Database db(old_database(temporary.folder, 42), OpenMode::existing);
    db.script(R"(
        INSERT INTO money_accounts (id, uid, kind, name, created_at) VALUES (1, 'a', 'caja', 'Caja', '');
        INSERT INTO payables (id, source_type, source_id, due_date, amount_minor)
        VALUES (1, 'COM', 1, '2025-03-10', 70);
        INSERT INTO payments (id, uid, doc_type, number, direction, money_account_id, payment_date, method,
            amount_minor, created_at) SELECT value, value, 'EGR', value, 'salida', 1, '2025-03-10', 'efectivo', 40, ''
        FROM json_each('[1, 2]');
        INSERT INTO payment_allocations (payment_id, payable_id, amount_minor, created_at)
        VALUES (1, 1, 40, ''), (2, 1, 30, '');)");
    migrate(db);
    EXPECT_THAT(db.rows<string>("SELECT concat_ws(' ', payment_id, amount_minor, name) FROM paid_beyond"
                                " LEFT JOIN money_accounts a ON a.id = money_account_id"),
                testing::ElementsAre("2 10 Pagos de más a proveedores"));
    EXPECT_EQ(db.value<int64_t>("SELECT count(*) FROM money_accounts"), 2);
}

TEST(Migrations, TheKindChosenForAVoidedPurchaseIsThatOfWhatTookItsPlace) {
    TemporaryFolder temporary;
    Database db(old_database(temporary.folder, 39), OpenMode::existing);
    db.script(R"(
        INSERT INTO suppliers (id, uid, name, created_at) VALUES (1, 's', 'Inmobiliaria', '');
        INSERT INTO purchases (id, uid, number, supplier_id, issue_date, status, void_reason, created_at)
        SELECT value, 'c' || value, 'COM-' || value, 1, '2025-03-10', iif(value < 3, 'anulada', 'registrada'), '', ''
        FROM json_each('[1, 2, 3, 4]');
        INSERT INTO document_links (source_type, source_id, target_type, target_id, relation, created_at)
        VALUES ('COM', 2, 'COM', 1, 'referencia', ''), ('COM', 3, 'COM', 2, 'referencia', '');
        INSERT INTO expenses (uid, number, category_id, expense_date, description, net_minor, total_minor, created_at)
        SELECT value, value, (SELECT min(id) FROM expense_categories), '2025-03-10', '', 1, 1, ''
        FROM json_each('["g1", "g2"]');
        INSERT INTO own_purchase_kinds VALUES ('c1', 'giro'), ('c2', 'uso_comun'), ('g2', 'sin_derecho');)");
    migrate(db);
    EXPECT_THAT(db.rows<string>("SELECT uid || ' ' || ifnull(purchase_kind, '-') FROM purchases UNION ALL"
                                " SELECT uid || ' ' || ifnull(purchase_kind, '-') FROM expenses ORDER BY 1"),
                testing::ElementsAre("c1 giro", "c2 uso_comun", "c3 uso_comun", "c4 -", "g1 -", "g2 sin_derecho"));
}

TEST(Migrations, SeveralWindowsMayOpenAnOldFileAtOnce) {
    TemporaryFolder temporary;
    path file = old_database(temporary.folder, 3);
    vector<string> failures(4);
    vector<std::jthread> windows;
    for (string& failure : failures)
        windows.emplace_back([&] {
            failure = refusal([&] {
                Database db(file, OpenMode::existing);
                migrate(db);
            });
        });
    windows.clear();
    EXPECT_THAT(failures, testing::Each(""));
    Database db(file, OpenMode::existing);
    EXPECT_EQ(version(db), schema_version);
}

}  // namespace
}  // namespace orvane
