#include "support.hpp"

#include <sys/resource.h>

#include <csignal>
#include <fstream>

namespace orvane {
namespace {

struct Exporting : TestBusiness {
    path folder = temporary.folder;

    string saving(const path& name, string_view base64) const {
        return fmt::format(R"({{"reportId":"iva","path":"{}","bytes":"{}"}})", (folder / name).string(), base64);
    }
    string content(const path& name) const { return file_content(folder / name); }
    vector<string> exports() {
        return db().rows<string>("SELECT entity_id || after_json FROM audit_log WHERE action = 'reporte.exportar'");
    }
};

TEST(ReportFiles, AFileIsReplacedAndEveryExportRecorded) {
    Exporting shop;
    for (auto [base64, bytes] : {std::pair{"AP8B", string("\0\xff\1", 3)}, {"YWI=", "ab"}, {"YQ==", "a"}, {"", ""}}) {
        shop.call("save_report_file", shop.saving("Año.CSV", base64));
        EXPECT_EQ(shop.content("Año.CSV"), bytes);
    }
    EXPECT_EQ(shop.exports(), vector<string>(4, R"(iva{"archivo":"Año.CSV"})"));
}

TEST(ReportFiles, ARefusedExportLeavesTheEarlierOne) {
    Exporting shop;
    shop.call("save_report_file", shop.saving("iva.xlsx", "YQ=="));
    for (auto name : {"iva.xls", "iva", ".csv"})
        EXPECT_EQ(shop.refused("save_report_file", shop.saving(name, "")), "El archivo debe terminar en .xlsx o .csv");
    for (auto broken : {"YQ=", "==", "Y!=="})
        EXPECT_EQ(shop.refused("save_report_file", shop.saving("iva.xlsx", broken)),
                  "El contenido del archivo no es válido");

    rlimit room;  // as on a full disk, the writing fails half way
    getrlimit(RLIMIT_FSIZE, &room);
    rlimit little{100, room.rlim_max};
    auto handler = signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &little);
    auto reply = shop.reply("save_report_file", shop.saving("iva.xlsx", string(400, 'A')));
    setrlimit(RLIMIT_FSIZE, &room);
    signal(SIGXFSZ, handler);
    EXPECT_THAT(at(reply, "/refused/message"), testing::StartsWith("No se pudo guardar el archivo: "));
    EXPECT_EQ(shop.content("iva.xlsx"), "a");
    EXPECT_EQ(shop.exports().size(), 1u);
}

}  // namespace
}  // namespace orvane
