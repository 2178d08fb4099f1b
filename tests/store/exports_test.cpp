#include "support.hpp"

#include <fstream>

namespace orvane {
namespace {

namespace fs = std::filesystem;

// The file itself still fits onto the disk, and its entry in the audit log no longer does.
TEST(Exports, ThatAreRefusedLeaveTheFolderAsItWas) {
    TestBusiness business;
    path out = business.temporary.folder / "salida";
    fs::create_directory(out);
    std::ofstream(out / "ventas.csv") << "de ayer";
    string document = at(business.ask("add_attachment", {{"path", (out / "ventas.csv").string()}}), "/uid"),
           customer = at(business.call("add_customer", R"({"input":{"name":"Ana"}})"), "/uid");
    auto place = [&](string_view name) { return (out / name).string(); };
    auto files = [&] {
        map<path, string> contents;
        for (const path& folder : {out, business.program.backups_folder()})
            if (fs::exists(folder))
                for (auto& file : fs::recursive_directory_iterator(folder))
                    contents[file.path()] = file.is_regular_file() ? file_content(file.path()) : "";
        return contents;
    };

    auto before = files();
    business.db().script("CREATE TRIGGER full BEFORE INSERT ON audit_log BEGIN SELECT RAISE(ABORT, 'no cabe'); END");
    struct {
        const char* command;
        json::object args;
    } exports[] = {
        {"save_report_file", {{"reportId", "iva"}, {"path", place("iva.csv")}, {"bytes", "YQ=="}}},
        {"save_report_file", {{"reportId", "iva"}, {"path", place("ventas.csv")}, {"bytes", "YQ=="}}},
        {"export_attachment", {{"uid", document}, {"path", place("copia.csv")}}},
        {"export_customer_folder", {{"uid", customer}, {"path", out.string()}}},
        {"create_backup", {{"password", "secreta12"}}},
    };
    for (auto& [command, args] : exports) {
        EXPECT_EQ(business.denied(command, args), "Error de base de datos: no cabe") << command;
        EXPECT_EQ(files(), before) << command;
    }
}

}  // namespace
}  // namespace orvane
