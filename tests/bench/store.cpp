#include "base/random.hpp"
#include "bench/bench.hpp"
#include "store/migrate.hpp"

#include <openssl/sha.h>

namespace orvane {
namespace {

void answer(TestProgram& program, string_view message) {
    dispatch(program.program, message, [](const string&) {});
}

void write_entries(BigBusiness& business, int count) {
    Transaction transaction(business.db(), Transaction::writing);
    for (int i = 0; i < count; ++i)
        append_audit(business.db(), {"dueno",
                                     "venta.efectuar",
                                     "venta",
                                     new_uid(),
                                     {},
                                     R"({"texto":"Efectuada: quedan pendientes de despacho 3 productos"})",
                                     {}});
    transaction.commit();
}

void read_entries(BigBusiness& business) {
    unsigned char digest[SHA256_DIGEST_LENGTH];
    business.db().select("SELECT after_json FROM audit_log", {}, [&](Row& row) {
        string_view text = row.text();
        SHA256(reinterpret_cast<const unsigned char*>(text.data()), text.size(), digest);
        return true;
    });
}

const Section store("store", [](Bench& bench) {
    BigBusiness business;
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

    string open = fmt::format(R"({{"uid":"{}"}})", business.uid);
    auto open_company = [&] { business.call("open_company", open); };
    auto read_all = [&] { read_entries(business); };
    write_entries(business, 100'000);
    bench.measure("open_company with 100,000 audit entries", 300, open_company, read_all);
    write_entries(business, 500'000);
    bench.measure("open_company with 600,000 audit entries", 1000, open_company, read_all);
});

}  // namespace
}  // namespace orvane
