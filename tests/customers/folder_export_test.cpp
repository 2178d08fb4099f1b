#include "store/vault.hpp"
#include "support.hpp"

#include <fstream>

namespace orvane {
namespace {

namespace fs = std::filesystem;

struct FolderExport : ::testing::Test {
    TestBusiness business;
    path out = business.temporary.folder / "salida";
    string customer = at(business.call("add_customer", R"({"input":{"name":"Comercial A/B: Ltda."}})"), "/uid");

    void attach(string_view uid, string_view file_name, string_view content) {
        auto& company = business.program.company();
        string sha256 = Vault(company.folder, company.key).store(Bytes(content.begin(), content.end()));
        business.db().run(
            "INSERT INTO attachments (uid, sha256, file_name, mime_type, size_bytes, created_at)"
            " VALUES (?1, ?2, ?3, '', 1, ?1)",
            uid, sha256, file_name);
        business.db().script(
            "INSERT INTO attachment_links SELECT id, 'cliente', 1 FROM attachments WHERE true ON CONFLICT DO NOTHING");
    }
    string args() { return fmt::format(R"({{"uid":"{}","path":"{}"}})", customer, out.string()); }
    vector<string> written(string_view folder) {
        vector<string> names;
        for (auto& entry : fs::directory_iterator(out / folder)) {
            string content;
            std::getline(std::ifstream(entry.path()), content);
            names.push_back(entry.path().filename().string() + "=" + content);
        }
        return names;
    }
    int64_t audited() {
        return business.value<int64_t>("SELECT count(*) FROM audit_log WHERE action = 'cliente.exportar_carpeta'");
    }
};

TEST_F(FolderExport, WritesEveryDocumentIntoANewFolder) {
    EXPECT_THAT(business.refused("export_customer_folder", args()), ::testing::StartsWith("Error de archivo: "));
    fs::create_directory(out);
    attach("4", "nota.txt", "nueva");
    attach("3", "nota.txt", "vieja");
    attach("2", "../" + string(200, 'x') + ".pdf", "larga");
    attach("1", "vig.pdf", "vigente");
    business.call(
        "save_credit_doc",
        fmt::format(R"({{"uid":"{}","kind":"vigencia","input":{{"status":"recibido","attachment_uid":"1"}}}})",
                    customer));

    auto answer = business.call("export_customer_folder", args());
    EXPECT_EQ(at(answer, "/folder") + " " + at(answer, "/files"), (out / "Comercial A_B_ Ltda").string() + " 4");
    EXPECT_THAT(
        written("Comercial A_B_ Ltda"),
        ::testing::UnorderedElementsAre("nota.txt=nueva", "nota (2).txt=vieja", ".._" + string(77, 'x') + ".pdf=larga",
                                        "Certificado de vigencia - vig.pdf=vigente"));
    business.db().script("DELETE FROM attachment_links");
    EXPECT_EQ(at(business.call("export_customer_folder", args()), "/files"), "0");
    EXPECT_TRUE(fs::is_empty(out / "Comercial A_B_ Ltda (2)"));
    EXPECT_EQ(audited(), 2);
}

TEST_F(FolderExport, LeavesNothingWhenOneDocumentIsDamaged) {
    fs::create_directory(out);
    attach("1", "a.txt", "uno");
    attach("2", "b.txt", "dos");
    business.db().script(
        "UPDATE attachments SET sha256 = replace(sha256, substr(sha256, 1, 4), 'zzzz') WHERE uid = '1'");
    EXPECT_EQ(business.refused("export_customer_folder", args()),
              "El documento guardado está dañado o no corresponde a esta empresa");
    EXPECT_TRUE(fs::is_empty(out));
    EXPECT_EQ(audited(), 0);
}

}  // namespace
}  // namespace orvane
