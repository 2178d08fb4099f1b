#include "areas/documents/links.hpp"
#include "store/migrate.hpp"
#include "support.hpp"

namespace orvane {
namespace {

TEST(Audit, HashesAreThoseOfTheCompactList) {
    TemporaryFolder temporary;
    Database db(temporary.folder / "a.db", OpenMode::create);
    migrate(db);
    stop_clock(*parse_time("2025-03-14T18:00:00Z"));
    append_audit(db, {"dueño", "a.b", "cosa", {}, {}, R"({"a":"ñ/\n"})", "línea\n\"dos\"\t\x01"});
    append_audit(db, {"", "", "", "", {}, {}, {}});
    EXPECT_EQ(db.rows<string>("SELECT prev_hash FROM audit_log UNION ALL SELECT hash FROM audit_log WHERE id = 2"),
              (vector<string>{string(64, '0'), "cb56649bcf012502c1c0c4bc85edc9d704bb96f7518fb3aef96be82fbee4ecf4",
                              "d331092c395ea7bccbf08f6a230dd8af74362d7d30ff051c5fefa69c727c3d8f"}));
}

TEST(Audit, ALongChainProvenInStretchesTellsTheFirstBreak) {
    TestBusiness business;
    Database& db = business.db();
    Transaction transaction(db, Transaction::writing);
    for (int i = 2; i <= 12'000; ++i) append_audit(db, {"dueno", "a.b", "cosa", {}, {}, {}, {}});
    transaction.commit();
    auto check = [&] { return json::serialize(business.call("verify_audit")); };
    EXPECT_EQ(check(), R"({"entries":12000,"ok":true,"broken_at":null})");

    db.script("DROP TRIGGER audit_log_no_update; DROP TRIGGER audit_log_no_delete");
    struct {
        const char* damage;
        string found;
    } cases[] = {
        // each before the last one; two stretches meet after 6000
        {"UPDATE audit_log SET reason = 'x' WHERE id = 9000", R"({"entries":9000,"ok":false,"broken_at":9000})"},
        {"DELETE FROM audit_log WHERE id = 6001", R"({"entries":6001,"ok":false,"broken_at":6002})"},
        {"DELETE FROM audit_log WHERE id = 6000", R"({"entries":6000,"ok":false,"broken_at":6002})"},
        {"UPDATE audit_log SET prev_hash = hash WHERE id = 100", R"({"entries":100,"ok":false,"broken_at":100})"},
        {"DELETE FROM audit_log WHERE id = 1", R"({"entries":1,"ok":false,"broken_at":2})"},
    };
    for (auto& [damage, found] : cases) {
        business.make_up(damage);
        EXPECT_EQ(check(), found) << damage;
    }
}

TEST(Audit, TheSessionLooksOnlyAtWhatCameSince) {
    TestBusiness business;
    auto entries = [&] { return at(business.call("session_info"), "/audit/entries"); };
    EXPECT_EQ(entries(), "1");
    append_audit(business.db(), {"dueno", "a.b", "cosa", {}, {}, {}, {}});
    EXPECT_EQ(entries(), "2");
    business.db().script("DROP TRIGGER audit_log_no_update; UPDATE audit_log SET reason = 'x' WHERE id = 1");
    EXPECT_EQ(at(business.call("session_info"), "/audit/ok"), "true");
    EXPECT_EQ(at(business.call("verify_audit"), "/broken_at"), "1");
    EXPECT_EQ(at(business.call("session_info"), "/audit/ok"), "false");
}

TEST(Audit, AnEntryPutBeforeTheFirstIsSeen) {
    TestBusiness business;
    for (int64_t id : {int64_t(0), INT64_MIN}) {
        business.make_up(
            "INSERT INTO audit_log (id, ts_utc, user_name, action, entity, prev_hash, hash)"
            " SELECT ?1, ts_utc, 'otro', action, entity, prev_hash, format('%064x', ?1) FROM audit_log WHERE id = 1",
            id);
        EXPECT_EQ(at(business.call("verify_audit"), "/broken_at"), std::to_string(id));
    }
}

TEST(Audit, AnEntryThatIsNoTextBreaksTheChainAndNothingElse) {
    struct {
        string column, bytes, shown;
    } cases[] = {
        {"user_name", "61ff62", "a\uFFFDb"},
        {"after_json", "7b22746578746f223a22ff227d", "{\"texto\":\"\uFFFD\"}"},
        {"prev_hash", "ff", ""},
        {"hash", "ff", ""},
    };
    for (auto& [column, bytes, shown] : cases) {
        TestBusiness business;
        string owner = business.program.company().user->uid;
        business.ask("set_password", {{"uid", owner}, {"password", "secreta1"}});
        business.make_up(
            fmt::format("DROP TRIGGER audit_log_no_update; UPDATE audit_log SET {} = CAST(x'{}' AS TEXT) WHERE id = 2",
                        column, bytes));
        EXPECT_EQ(json::serialize(business.call("verify_audit")), R"({"entries":2,"ok":false,"broken_at":2})")
            << column;
        business.call("logout");
        auto session = business.ask("login", {{"username", "dueno"}, {"password", "secreta1"}});
        EXPECT_EQ(at(session, "/audit/broken_at"), "2");
        auto log = business.call("audit_log", R"({"query":""})");
        EXPECT_EQ(log.as_array().size(), 4u);
        if (!shown.empty()) { EXPECT_EQ(at(log, "/2/" + column), shown); }
        business.program.view([&](View& view) { EXPECT_EQ(timeline(view, "usuario", owner, "").size(), 3u); });
    }
}

TEST(Audit, AnEndlessReasonRefusesTheWholeChange) {
    TestBusiness business;
    business.call("mark_f29_declared", R"({"period":"2025-02","declared77":0,"declared91":0})");
    auto reopening = [](size_t letters) {
        return fmt::format(R"({{"period":"2025-02","reason":"{}"}})", string(letters, 'x'));
    };
    EXPECT_EQ(business.refused("reopen_f29", reopening(501)), "El motivo no puede superar 500 caracteres");
    EXPECT_EQ(at(business.call("f29", R"({"period":"2025-02"})"), "/status"), "declarado");
    EXPECT_EQ(at(business.call("reopen_f29", reopening(500)), "/status"), "borrador");
}

}  // namespace
}  // namespace orvane
