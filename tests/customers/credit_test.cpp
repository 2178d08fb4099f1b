#include "support.hpp"

namespace orvane {
namespace {

struct Credit : ::testing::Test {
    TestBusiness business;  // 2025-03-14
    string uid;

    void customer(string_view input) {
        uid = at(business.call("add_customer", fmt::format(R"({{"input":{}}})", input)), "/uid");
    }
    string args(string_view kind, string_view input) {
        return fmt::format(R"({{"uid":"{}","kind":"{}","input":{}}})", uid, kind, input);
    }
    json::value save(string_view kind, string_view input) {
        return business.call("save_credit_doc", args(kind, input));
    }
    string refused(string_view kind, string_view input) {
        return business.refused("save_credit_doc", args(kind, input));
    }
    void owe(int64_t amount, string_view due) {
        int64_t sale = business.value<int64_t>("SELECT count(*) + 1 FROM sales");
        business.make_up(
            "INSERT INTO sales (id, uid, doc_type, number, customer_id, issue_date, created_at)"
            " VALUES (?1, ?1, 'VEN', ?1, 1, ?2, '')",
            sale, due);
        business.make_up(
            "INSERT INTO receivables (customer_id, sale_id, due_date, amount_minor)"
            " VALUES (1, ?1, ?2, ?3)",
            sale, due, amount);
    }
};

TEST_F(Credit, AdvisesByDebtAndDocuments) {
    customer(
        R"({"name":"Sol","kind":"empresa","credit_enabled":true,"payment_terms_days":30,"credit_limit_minor":500000})");
    owe(500000, "2025-03-14");  // due today is not late
    owe(120000, "2025-03-13");
    auto credit = save("vigencia", R"({"status":"recibido","issued_on":"2025-01-12"})");  // 61 days ago
    EXPECT_EQ(at(credit, "/available_minor") + " " + at(credit, "/docs_ready") + " " + at(credit, "/docs_applicable"),
              "-120000 1 7");
    EXPECT_EQ(
        json::serialize(credit.at("advice")),
        R"(["Tiene $120.000 vencidos: pídele que se ponga al día antes de darle más crédito.",)"
        R"("Debe $120.000 más que su cupo: véndele al contado hasta que baje la deuda.",)"
        R"("Verifica antes de confiarte: Certificado de vigencia.","Conviene actualizar: Certificado de vigencia."])");
}

TEST_F(Credit, KeepsOneDocumentOfEachKind) {
    customer(R"({"name":"Ana"})");
    auto fresh = business.call("customer_credit", fmt::format(R"({{"uid":"{}"}})", uid));
    EXPECT_EQ(at(fresh, "/docs_applicable") + at(fresh, "/docs_ready") + at(fresh, "/advice"), "40[]");

    save("otro", R"({"status":"verificado","issued_on":"2010-01-01","note":" pagaré "})");
    EXPECT_EQ(at(save("otro", R"({"status":"recibido","issued_on":"2010-01-01"})"), "/docs/6/note"), "null");
    auto credit = save("informe_comercial", R"({"status":"no_aplica"})");
    EXPECT_EQ(at(credit, "/docs_applicable") + at(credit, "/docs_ready") + at(credit, "/docs/6/stale"), "31false");
    EXPECT_EQ(at(save("situacion_sii", R"({"status":"recibido","issued_on":"2025-02-12"})"), "/docs/0/stale"), "false");
    EXPECT_EQ(at(save("situacion_sii", R"({"status":"recibido","issued_on":"2025-02-11"})"), "/docs/0/stale"), "true");

    EXPECT_EQ(refused("carnet", R"({"status":"recibido"})"), "Tipo de documento no válido");
    EXPECT_EQ(refused("otro", "{}"), "Estado del documento no válido");
    EXPECT_EQ(refused("otro", R"({"status":"recibido","verified_on":"2025-02-30"})"),
              "La fecha de verificación no es una fecha válida");
    EXPECT_EQ(refused("otro", R"({"status":"recibido","attachment_uid":"x"})"), "No se encontró el documento adjunto");
    EXPECT_EQ(refused("otro", fmt::format(R"({{"status":"recibido","note":"{}"}})", string(1001, 'a'))),
              "La nota admite hasta 1.000 caracteres");
}

TEST_F(Credit, ShowsTheFileUntilItIsArchived) {
    customer(R"({"name":"Ana"})");
    business.db().run(
        "INSERT INTO attachments (uid, sha256, file_name, mime_type, size_bytes, created_at)"
        " VALUES ('a', ?1, 'vig.pdf', '', 1, '')",
        string(64, '0'));
    EXPECT_EQ(at(save("vigencia", R"({"status":"recibido","attachment_uid":"a"})"), "/docs/2/file_name"), "vig.pdf");
    EXPECT_EQ(
        business.value<int64_t>("SELECT count(*) FROM attachment_links WHERE entity = 'cliente' AND entity_id = 1"), 1);
    business.db().script("UPDATE attachments SET archived_at = 'x'");
    auto credit = business.call("customer_credit", fmt::format(R"({{"uid":"{}"}})", uid));
    EXPECT_EQ(at(credit, "/docs/2/file_name") + at(credit, "/docs/2/attachment_uid") + at(credit, "/docs/2/status"),
              "nullnullrecibido");
}

}  // namespace
}  // namespace orvane
