#include "base/random.hpp"
#include "bench/bench.hpp"
#include "store/migrate.hpp"

namespace orvane {
namespace {

void answer(TestProgram& program, string_view message) {
    dispatch(program.program, message, [](const string&) {});
}

const Section store("store", [](Bench& bench) {
    TestBusiness business;
    bench.measure(
        "an empty command's way through the dispatcher", 0.05,
        [&] { answer(business, R"({"call":"launch_company","args":{}})"); },
        [] { json::serialize(json::parse(R"({"call":"launch_company","args":{}})")); });
    bench.measure(
        "a command that reads one setting", 0.05, [&] { answer(business, R"({"call":"security","args":{}})"); },
        [&] { business.db().row<string>("SELECT value_json FROM settings WHERE key = 'seguridad'"); });

    TemporaryFolder temporary;
    bench.measure(
        "create_company", 500, [&] { business.call("create_company", R"({"name":"Otra","profile":"negocio"})"); },
        [&] {
            path file = temporary.folder / new_uid();
            Database db(file, OpenMode::create, DataKey::random().bytes);
            migrate(db);
        });
});

}  // namespace
}  // namespace orvane
