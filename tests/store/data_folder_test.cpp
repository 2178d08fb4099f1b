#include "base/random.hpp"
#include "support.hpp"

#include <fstream>

namespace orvane {
namespace {

namespace fs = std::filesystem;

TEST(DataFolder, ACopyOrAMovedOneOpensItsOwnBusiness) {
    TestBusiness business;
    path copy = business.temporary.folder / "copia", moved = business.temporary.folder / "movida";
    fs::copy(business.program.place.data_folder, copy, fs::copy_options::recursive);
    business.call("add_customer", R"({"input":{"name":"Solo en el original"}})");
    auto customers_in = [&](const path& folder) {
        Program program({folder, folder, {}}, business.keys, business.shell);
        return open_company(program, business.uid).db.value<int64_t>("SELECT count(*) FROM customers");
    };
    EXPECT_EQ(customers_in(copy), 0);
    fs::rename(business.program.place.data_folder, moved);
    EXPECT_EQ(customers_in(moved), 1);
}

TEST(DataFolder, AStartRemovesOnlyWhatTheProgramBegan) {
    TestProgram first;
    path backups = first.program.backups_folder(), ours = backups / (".nuevo-" + new_uid());
    vector<path> foreign = {backups / "Fotos", backups / new_uid(), backups / ".nuevo-mío",
                            first.program.place.data_folder / "companies/Fotos"};
    auto leave = [](const path& folder) {
        fs::create_directories(folder), std::ofstream(folder.string() + ".sin-terminar");
    };
    leave(ours);
    std::ranges::for_each(foreign, leave);
    std::ofstream(backups / ".sin-terminar");

    Program next(first.program.place, first.keys, first.shell);
    EXPECT_FALSE(fs::exists(ours));
    for (auto& folder : foreign) EXPECT_TRUE(fs::exists(folder)) << folder;
}

TEST(DataFolder, NoExportWritesInside) {
    TestBusiness business;
    path note = business.temporary.folder / "nota.txt", link = business.temporary.folder / "atajo",
         data = business.program.place.data_folder;
    std::ofstream(note) << "hola";
    fs::create_directory_symlink(business.program.company().folder, link);
    string document = at(business.call("add_attachment", fmt::format(R"({{"path":"{}"}})", note.string())), "/uid");
    string customer = at(business.call("add_customer", R"({"input":{"name":"Ana"}})"), "/uid");
    auto to = [](const string& uid, const path& place) {
        return fmt::format(R"({{"uid":"{}","path":"{}"}})", uid, place.string());
    };

    const string outside = "Elige una carpeta fuera de la carpeta de datos de ORVANE";
    for (path place : {business.db().file(), link / "company.db", link / "../../app.db", data / "nuevo.txt"})
        EXPECT_EQ(business.refused("export_attachment", to(document, place)), outside) << place;
    for (path place : {data, link})
        EXPECT_EQ(business.refused("export_customer_folder", to(customer, place)), outside) << place;
    EXPECT_EQ(business.refused("export_customer_folder", to(customer, "/tmp\\u0000")),
              "El texto contiene un carácter no permitido");
    business.call("export_attachment", to(document, data.string() + " 2.txt"));
}

}  // namespace
}  // namespace orvane
