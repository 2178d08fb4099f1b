#include "support.hpp"

namespace orvane {

// Every query of the tests comes here. It is refused when column A fills member B while column B fills member A.
void Described::record_columns(const RecordType& type, Row& row, void* into) {
    vector<std::pair<string_view, string_view>> filled;
    for (auto& member : type.members) {
        string_view column = row.name() ? row.name() : "";
        for (auto& [other, its_column] : filled)
            if (column.contains(other) && its_column.contains(member.name))
                refuse("{} takes {} and {} the wrong way round", type.name, other, member.name);
        filled.emplace_back(member.name, column);
        member.type().column(row, static_cast<char*>(into) + member.offset);
    }
}

namespace {

ENUM(Size, small, large)
ENUM(Colour, rojo, verde, azul)

struct Amounts {
    int64_t net, tax;
    RECORD(net, tax)
};

struct Part {
    string name;
    optional<string> note;
    RECORD(name, note)
};

struct Everything {
    int64_t id = 7;
    int64_t whole;
    uint32_t small;
    double real;
    bool flag;
    string text;
    Colour colour;
    optional<Size> size;
    vector<Part> parts;
    map<string, int64_t> counts;
    json::value any;
    Amounts amounts;
    int64_t days = 15;
    RECORD((row_only, id), whole, small, real, flag, text, colour, size, parts, counts, any, (flat, amounts),
           (may_miss, days))
};

template <class T>
string read(string_view text) {  // written back, or why it cannot be read
    try {
        return to_json(from_json<T>(text));
    } catch (const Unreadable& unreadable) { return unreadable.detail; }
}

TEST(Records, AreWrittenInTheirOrderWithEveryMember) {
    EXPECT_EQ(
        read<Everything>(
            R"({"days":3,"whole":-5,"small":4294967295,"real":1.5,"flag":true,"text":"ñ/\"\\\n\u0001","colour":"azul",
                                   "size":null,"parts":[{"name":"a"},{"name":"b","note":"c","más":[1]}],
                                   "counts":{"z":1,"a":2},
                                   "any":{"b":[1,2.5,null],"a":"x"},"net":1,"tax":2,"id":99})"),
        R"({"whole":-5,"small":4294967295,"real":1.5,"flag":true,"text":"ñ/\"\\\n\u0001","colour":"azul","size":null,)"
        R"("parts":[{"name":"a","note":null},{"name":"b","note":"c"}],"counts":{"a":2,"z":1},"any":{"a":"x",)"
        R"("b":[1,2.5,null]},)"
        R"("net":1,"tax":2,"days":3})");
    double awkward[] = {100000, 0.1, 1e300, NAN};
    EXPECT_EQ(to_json(vector(std::begin(awkward), std::end(awkward))), "[100000.0,0.1,1e+300,null]");
}

TEST(Records, SayWhatCannotBeRead) {
    struct {
        string given, expected;
    } parts[] = {
        {R"({"note":"x"})", "missing field `name`"},
        {R"({"note":5})",
         "invalid type: integer `5`, expected a string"},  // what is given is read before what is missing
        {R"({"name":null})", "invalid type: null, expected a string"},
        {R"({"Name":"x","name":"y"})", R"({"name":"y","note":null})"},
        {R"("texto")", R"(invalid type: string "texto", expected struct Part)"},
        {R"(["a","b"])", R"({"name":"a","note":"b"})"},
        {R"(["a"])", "invalid length 1, expected struct Part with 2 elements"},
        {R"(["a","b","c"])", "invalid length 3, expected fewer elements in array"},
    };
    for (auto& [given, expected] : parts) EXPECT_EQ(read<Part>(given), expected) << given;

    struct {
        string given, integer, small, flag;
    } plain[] = {
        {"1.0", "invalid type: floating point `1.0`, expected i64", "invalid type: floating point `1.0`, expected u32",
         "invalid type: floating point `1.0`, expected a boolean"},
        {"1e3", "invalid type: floating point `1000.0`, expected i64",
         "invalid type: floating point `1000.0`, expected u32",
         "invalid type: floating point `1000.0`, expected a boolean"},
        {"-1", "-1", "invalid value: integer `-1`, expected u32", "invalid type: integer `-1`, expected a boolean"},
        {"4294967296", "4294967296", "invalid value: integer `4294967296`, expected u32",
         "invalid type: integer `4294967296`, expected a boolean"},
        {"9223372036854775808", "invalid value: integer `9223372036854775808`, expected i64",
         "invalid value: integer `9223372036854775808`, expected u32",
         "invalid type: integer `9223372036854775808`, expected a boolean"},
        {"true", "invalid type: boolean `true`, expected i64", "invalid type: boolean `true`, expected u32", "true"},
    };
    for (auto& [given, integer, small, flag] : plain) {
        EXPECT_EQ(read<int64_t>(given), integer);
        EXPECT_EQ(read<uint32_t>(given), small);
        EXPECT_EQ(read<bool>(given), flag);
    }
    EXPECT_EQ(read<vector<int64_t>>("{}"), "invalid type: map, expected a sequence");
    EXPECT_EQ(read<Everything>("[1]"),
              "invalid type: sequence, expected struct Everything");  // flat members have no place of their own
    EXPECT_EQ(read<Size>(R"("Small")"), "unknown variant `Small`, expected `small` or `large`");
    EXPECT_EQ(read<Colour>(R"("")"), "unknown variant ``, expected one of `rojo`, `verde`, `azul`");
}

TEST(Records, OfTwoBadMembersTheFirstByNameIsReported) {
    EXPECT_EQ(read<Everything>(R"({"whole":"x","flag":0})"), "invalid type: integer `0`, expected a boolean");
}

TEST(Records, AreReadFromRowsByPosition) {
    TestBusiness business;
    auto row = business.db().row<Everything>("SELECT 1, 2, 3, 4.5, 1, 'texto', 'verde', NULL, '[1]', 5, 6, 30");
    ASSERT_TRUE(row);
    EXPECT_EQ(row->id, 1);
    EXPECT_EQ(to_json(*row),
              R"({"whole":2,"small":3,"real":4.5,"flag":true,"text":"texto","colour":"verde","size":null,)"
              R"("parts":[],"counts":{},"any":[1],"net":5,"tax":6,"days":30})");
    EXPECT_THAT(refusal([&] { business.db().row<Part>("SELECT 'a'"); }), testing::HasSubstr("Invalid column index: 1"));
    EXPECT_THAT(refusal([&] { business.db().row<Part>("SELECT 'a', 'b', 'c'"); }),
                testing::HasSubstr("sobran columnas"));
    EXPECT_THAT(refusal([&] { business.db().row<Part>("SELECT 5 AS name, NULL"); }),
                testing::HasSubstr("Invalid column type Integer at index: 0, name: name"));
    EXPECT_EQ(refusal([&] { business.db().row<Part>("SELECT 'a' AS note, 'b' AS name"); }),
              "Part takes name and note the wrong way round");
    auto read_text = [&](const char* bytes) {
        return refusal([&] { business.db().value<string>(fmt::format("SELECT CAST(x'{}' AS TEXT)", bytes)); });
    };
    EXPECT_EQ(read_text("c3b1"), "");
    EXPECT_THAT(read_text("61ff62"), testing::HasSubstr("invalid utf-8 sequence of 1 bytes from index 1 at index 0"));
    EXPECT_THAT(read_text("61e282"), testing::HasSubstr("incomplete utf-8 byte sequence from index 1 at index 0"));
}

TEST(Statements, RunWholeOrNotAtAll) {
    Database db(":memory:", OpenMode::create);
    db.run("CREATE TABLE t (a, b); -- one statement\n");
    EXPECT_EQ(refusal([&] { db.run("INSERT INTO t VALUES (1, 2); INSERT INTO t VALUES (3, 4)"); }),
              "error de base de datos: Multiple statements provided");
    EXPECT_EQ(refusal([&] { db.run("INSERT INTO t VALUES (?1, ?2)", 1); }),
              "error de base de datos: Wrong number of parameters passed to query. Got 1, needed 2");
    EXPECT_EQ(db.value<int64_t>("SELECT count(*) FROM t"), 0);
}

TEST(Records, TwoOfOneNameAreNoticedWhenThePageIsDescribed) {
    Describer page;
    page.record(record_type<Part>());
    page.record(record_type<Part>());
    EXPECT_EQ(page.declared["Part"], "export type Part = {\n    name: string;\n    note: string | null;\n};\n");
    RecordType other("Part", {});
    EXPECT_THROW(page.record(other), std::logic_error);
}

}  // namespace
}  // namespace orvane
