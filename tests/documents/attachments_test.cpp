#include "store/vault.hpp"
#include "support.hpp"

#include <sys/stat.h>

#include <fstream>

namespace orvane {
namespace {

namespace fs = std::filesystem;

struct Attachments : testing::Test {
    TestBusiness business;
    path outside = business.temporary.folder / "afuera";

    Attachments() { fs::create_directory(outside); }

    string file(string_view name, string_view content) {
        path place = outside / name;
        std::ofstream(place, std::ios::binary) << content;
        return place.string();
    }
    json::value attach(const string& file, string_view rest = "") {
        return business.call("add_attachment", fmt::format(R"({{"path":"{}"{}}})", file, rest));
    }
    string list(string_view query, string_view link = "null") {
        string names;
        json::value rows = business.call("list_attachments", fmt::format(R"({{"query":"{}","link":{}}})", query, link));
        for (auto& row : rows.as_array()) names += at(row, "/file_name") + " " + at(row, "/links") + ";";
        return names;
    }
    string with_uid(const json::value& document, string_view rest = "") {
        return fmt::format(R"({{"uid":"{}"{}}})", at(document, "/uid"), rest);
    }
    int64_t stored_files() {
        return std::ranges::count_if(fs::recursive_directory_iterator(business.program.company().folder / "documents"),
                                     [](auto& entry) { return entry.is_regular_file(); });
    }
    int64_t audited(string_view action) {
        return business.value<int64_t>("SELECT count(*) FROM audit_log WHERE action = ?1", action);
    }
};

TEST_F(Attachments, AreStoredEncryptedListedExportedAndArchived) {
    string customer = at(business.call("add_customer", R"({"input":{"name":"Ana"}})"), "/uid");
    string link = fmt::format(R"({{"entity":"cliente","uid":"{}"}})", customer);
    string source = file("Factura Ñ.PDF", "hola");
    auto first = attach(source, R"(,"description":" De marzo ","link":)" + link);
    EXPECT_EQ(at(first, "/mime_type") + " " + at(first, "/size_bytes") + " " + at(first, "/description") + " " +
                  at(first, "/links"),
              R"(application/pdf 4 De marzo ["cliente:1"])");
    EXPECT_EQ(at(first, "/created_by"), business.value<string>("SELECT display_name FROM users"));
    stop_clock(*parse_time("2025-03-14T18:00:01Z"));
    auto second = attach(source);
    EXPECT_EQ(stored_files(), 1);  // the same content

    EXPECT_EQ(list(""), R"(Factura Ñ.PDF [];Factura Ñ.PDF ["cliente:1"];)");
    EXPECT_EQ(list(" MARZO "), R"(Factura Ñ.PDF ["cliente:1"];)");
    EXPECT_EQ(list("nada", link), R"(Factura Ñ.PDF ["cliente:1"];)");
    EXPECT_EQ(business.call("attachment", with_uid(first)), first);

    path copy = outside / "copia.pdf";
    business.call("export_attachment", with_uid(first, fmt::format(R"(,"path":"{}")", copy.string())));
    string content;
    std::getline(std::ifstream(copy), content);
    EXPECT_EQ(content, "hola");
    EXPECT_THAT(business.refused("export_attachment", with_uid(first, R"(,"path":"/no/hay/copia.pdf")")),
                testing::StartsWith("Error de archivo: "));
    EXPECT_EQ(audited("documento.exportar"), 1);
    EXPECT_EQ(std::distance(fs::directory_iterator(outside), {}), 2);  // nothing half-written stays

    EXPECT_EQ(business.refused("archive_attachment", with_uid(first, R"(,"reason":"  ")")),
              "Escribe por qué quitas el documento: queda en la auditoría");
    business.call("archive_attachment", with_uid(first, R"(,"reason":" duplicado ")"));
    EXPECT_EQ(business.value<string>("SELECT reason FROM audit_log WHERE action = 'documento.quitar'"), "duplicado");
    for (string command : {"attachment", "archive_attachment", "attachment_preview", "export_attachment"})
        EXPECT_EQ(business.refused(command, with_uid(first, R"(,"reason":"x","path":"/tmp/x")")),
                  "No se encontró el documento");
    EXPECT_EQ(list("", link), "");
    EXPECT_EQ(list(""), "Factura Ñ.PDF [];");
}

TEST_F(Attachments, ShowWhatBelongsToARecordOnlyToWhoeverMaySeeThat) {
    business.make_up("INSERT INTO imports (uid, number, created_at) VALUES ('i', 'IMP-000001', '2025')");
    string customer = at(business.call("add_customer", R"({"input":{"name":"Ana"}})"), "/uid");
    string of_import = R"({"entity":"importacion","uid":"i"})";
    auto invoice = attach(file("factura.png", "a"), R"(,"link":)" + of_import);
    auto shared = attach(file("contrato.png", "b"), R"(,"link":)" + of_import);
    attach(file("suelto.png", "c"));
    business.db().run("INSERT INTO attachment_links VALUES (?1, 'cliente', 1)", shared.at("id").as_int64());
    auto take = [&](string_view right) {  // also from the connections that work on files
        business.make_up("DELETE FROM role_permissions WHERE permission_code = ?1", right);
        business.program.company().user_read_at_version.reset();
    };

    take("comex.ver");
    EXPECT_EQ(list(""), R"(suelto.png [];contrato.png ["cliente:1","importacion:1"];)");
    EXPECT_EQ(business.call("count_attachments", R"({"query":"png"})"), 2);
    EXPECT_EQ(business.call("global_search", R"({"query":"png"})").as_array().size(), 2u);
    for (string command : {"attachment", "attachment_preview", "export_attachment", "archive_attachment"})
        EXPECT_EQ(business.refused(command, with_uid(invoice, R"(,"reason":"x","path":"/tmp/x")")),
                  "No se encontró el documento");
    EXPECT_EQ(business.refused("list_attachments", R"({"query":"","link":)" + of_import + "}"),
              "No tienes permiso para realizar esta acción");
    take("clientes.ver");
    EXPECT_EQ(list(""), "suelto.png [];");
    EXPECT_THAT(business.refused("export_customer_folder",
                                 fmt::format(R"({{"uid":"{}","path":"{}"}})", customer, outside.string())),
                testing::StartsWith("No tienes permiso"));
}

TEST_F(Attachments, RefuseWhatIsNoFileOrBelongsNowhere) {
    string fine = file("a.txt", "a");
    auto refused = [&](const string& file, string_view rest = "") {
        return business.refused("add_attachment", fmt::format(R"({{"path":"{}"{}}})", file, rest));
    };
    EXPECT_EQ(refused(fine, R"(,"link":{"entity":"Cliente","uid":"x"})"),
              "No se pueden adjuntar documentos a «Cliente»");
    EXPECT_EQ(refused(fine, R"(,"link":{"entity":"venta","uid":"x"})"), "No se encontró el registro de venta");
    EXPECT_EQ(refused(fine, fmt::format(R"(,"description":"{}")", string(501, 'x'))),
              "La descripción admite hasta 500 caracteres");
    string pipe = (outside / "tubo").string();
    mkfifo(pipe.c_str(), 0600);
    EXPECT_EQ(refused(pipe), "Error de archivo: no es un archivo");
    EXPECT_EQ(refused(outside.string()), "Error de archivo: no es un archivo");
    string large = file("grande.zip", "");
    fs::resize_file(large, max_attachment_bytes + 1);
    EXPECT_EQ(refused(large), "El archivo supera el máximo de 50 MB");
    EXPECT_EQ(stored_files(), 0);
    EXPECT_EQ(list(""), "");
    fs::resize_file(large, max_attachment_bytes);
    EXPECT_EQ(at(attach(large), "/size_bytes"), "52428800");
}

TEST_F(Attachments, OnlyImagesOfAModestSizeHaveAPreview) {
    auto preview = [&](const string& file) {
        return at(business.call("attachment_preview", with_uid(attach(file))), "");
    };
    EXPECT_EQ(preview(file("foto.JPG", "abcd")), "data:image/jpeg;base64,YWJjZA==");
    EXPECT_EQ(preview(file("foto.pdf", "abcd")), "null");
    for (string name : {"foto.heic", ".png", "png"})
        EXPECT_EQ(at(attach(file(name, "x")), "/mime_type"), "application/octet-stream") << name;
    string large = file("grande.png", "");
    fs::resize_file(large, 15 * 1024 * 1024);
    EXPECT_EQ(preview(large).size(), strlen("data:image/png;base64,") + 20 * 1024 * 1024);
    fs::resize_file(large, 15 * 1024 * 1024 + 1);
    EXPECT_EQ(preview(large), "null");
}

TEST_F(Attachments, AFileIsReadToItsEndWhateverItsSizeSays) {
    std::ifstream whole("/proc/version");
    string content(std::istreambuf_iterator<char>(whole), {});
    ASSERT_EQ(fs::file_size("/proc/version"), 0u);
    EXPECT_EQ(at(attach("/proc/version"), "/size_bytes"), std::to_string(content.size()));
}

}  // namespace
}  // namespace orvane
