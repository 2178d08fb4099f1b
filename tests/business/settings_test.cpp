#include "support.hpp"

namespace orvane {
namespace {

struct Settings : TestBusiness, testing::Test {
    json::value patch(string_view patch) {
        return reply("update_business", fmt::format(R"({{"patch":{{{}}}}})", patch));
    }
    json::value logo(string_view logo) { return reply("set_business_logo", fmt::format(R"({{"logo":"{}"}})", logo)); }
    json::value sequence(string_view args) {
        return reply("update_sequence", fmt::format(R"({{"docType":"COT",{}}})", args));
    }
    static string outcome(const json::value& reply, string_view pointer) {
        return reply.as_object().contains("ok") ? at(reply, "/ok" + string(pointer)) : at(reply, "/refused/message");
    }
};

TEST_F(Settings, EachFieldOfTheProfileIsChecked) {
    const string long_text(300, 'x');
    struct Case {
        string patch, member, expected;
    };
    for (auto& [given, member, expected] : vector<Case>{
             {R"("name":"  Los Robles ")", "name", "Los Robles"},
             {R"("name":" ","rut":"1")", "name", "El nombre es obligatorio"},
             {R"("rut":" 12345678-5 ")", "rut", "12.345.678-5"},
             {R"("rut":"123456785")", "rut", "12.345.678-5"},
             {R"("rut":"12.345.678-4")", "rut",
              "RUT del negocio: el dígito verificador no corresponde (debería ser 5)"},
             {R"("rut":"  ")", "rut", "null"},
             {R"("activity":"Muebles")", "activity", "Muebles"},
             {R"("activity":null)", "activity", "Muebles"},
             {R"("activity":"")", "activity", "null"},
             {R"("legal_name":")" + long_text + R"( ")", "legal_name",
              "La razón social no puede superar 300 caracteres"},
             {R"("email":"ventas")", "email", "El correo del negocio no tiene un formato válido"},
             {R"("email":"ventas@robles.cl")", "email", "ventas@robles.cl"},
             {R"("tax_rate_user_ppm":999999)", "tax_rate_ppm", "999999"},
             {R"("tax_rate_user_ppm":1000000)", "tax_rate_ppm", "La tasa debe estar entre 0 % y 100 %"},
             {R"("tax_rate_user_ppm":-1)", "tax_rate_ppm", "La tasa debe estar entre 0 % y 100 %"},
             {R"("tax_rate_user_ppm":0)", "tax_rate_ppm", "null"},
             {R"("accent":" azul ")", "accent", "azul"},
             {R"("accent":"Azul")", "accent", "Color no válido"},
             {R"("accent":"turquesa")", "accent", "null"},
         })
        EXPECT_EQ(outcome(patch(given), "/" + member), expected) << given;
    EXPECT_EQ(at(call("business"), "/rut"), "null");
}

TEST_F(Settings, ANewNameIsKnownEverywhere) {
    EXPECT_EQ(outcome(patch(R"("name":"Los Robles","profile":"empresa")"), "/name"), "Los Robles");
    EXPECT_EQ(at(call("session_info"), "/company/name"), "Los Robles");
    EXPECT_EQ(at(call("app_info"), "/companies/0/name") + at(call("app_info"), "/companies/0/profile"),
              "Los Roblesempresa");
    EXPECT_EQ(at(call("open_company", fmt::format(R"({{"uid":"{}"}})", uid)), "/company/name"), "Los Robles");

    // The list of businesses is a copy: if it cannot follow, the change is made all the same.
    program.registry.script("CREATE TRIGGER no BEFORE UPDATE ON companies BEGIN SELECT RAISE(ABORT, 'no'); END");
    EXPECT_EQ(outcome(patch(R"("name":"El Roble")"), "/name"), "El Roble");
    EXPECT_EQ(at(call("business"), "/name"), "El Roble");
}

TEST_F(Settings, TheLogoIsAPicture) {
    const string png = "data:image/png;base64,";
    EXPECT_EQ(outcome(logo(png + "iVBORw0="), "/logo"), png + "iVBORw0=");
    for (string wrong : {string(), png, png + "iVBO=w0=", png + "iVB", png + "====", string("data:image/png,iVBO"),
                         string("data:image/svg+xml;base64,iVBO")})
        EXPECT_EQ(outcome(logo(wrong), "/logo"), "El logo debe ser una imagen PNG, JPG o WebP") << wrong;
    EXPECT_EQ(at(call("business"), "/logo"), png + "iVBORw0=");

    const string largest = png + string(559'976, 'A');
    EXPECT_EQ(outcome(logo(largest), "/logo"), largest);
    EXPECT_EQ(outcome(logo(largest + "AAAA"), "/logo"), "El logo es demasiado grande (máximo 400 KB)");
    patch("");
    EXPECT_EQ(value<int64_t>(
                  "SELECT count(*) FROM audit_log WHERE before_json LIKE '%base64%' OR after_json LIKE '%base64%'"),
              0);
    EXPECT_EQ(at(call("set_business_logo"), "/logo"), "null");
}

TEST_F(Settings, NumbersNeverComeAgain) {
    db().run("INSERT INTO app_meta (key, value) VALUES ('last_used.COT', '57')");
    struct Case {
        string args, expected;
    };
    for (auto& [args, expected] : vector<Case>{
             {R"("prefix":" pre ","nextNumber":58,"width":3)", "PRE"},
             {R"("prefix":"PRE","nextNumber":57,"width":3)",
              "El siguiente número debe ser mayor que 57, el último ya usado"},
             {R"("prefix":"PRÉ","nextNumber":58,"width":3)",
              "El prefijo debe tener de 1 a 6 letras o números, sin tildes"},
             {R"("prefix":"A-B","nextNumber":58,"width":3)",
              "El prefijo debe tener de 1 a 6 letras o números, sin tildes"},
             {R"("prefix":"","nextNumber":58,"width":3)",
              "El prefijo debe tener de 1 a 6 letras o números, sin tildes"},
             {R"("prefix":"ABCDEFG","nextNumber":58,"width":3)",
              "El prefijo debe tener de 1 a 6 letras o números, sin tildes"},
             {R"("prefix":"PRE","nextNumber":58,"width":2)", "El largo del número debe estar entre 3 y 12 dígitos"},
             {R"("prefix":"PRE","nextNumber":58,"width":13)", "El largo del número debe estar entre 3 y 12 dígitos"},
             {R"("prefix":"PRE","nextNumber":1000,"width":3)", "El siguiente número no cabe en el largo elegido"},
             {R"("prefix":"PRE","nextNumber":0,"width":3)", "El siguiente número no cabe en el largo elegido"},
             {R"("prefix":"VEN","nextNumber":999,"width":3)", "VEN"},
         })
        EXPECT_EQ(outcome(sequence(args), "/prefix"), expected) << args;
    EXPECT_EQ(program.change([](Change& change) { return change.number("COT"); }), "VEN-999");
    EXPECT_EQ(refused("update_sequence", R"({"docType":"cot","prefix":"A","nextNumber":1,"width":3})"),
              "No se encontró el tipo de documento");
}

TEST_F(Settings, ALastUsedNumberIsReadWithCare) {
    auto last_used = [&](string_view text) {
        db().run(
            "INSERT INTO app_meta (key, value) VALUES ('last_used.COT', ?1) ON CONFLICT DO UPDATE"
            " SET value = excluded.value",
            text);
        auto rows = call("sequences").as_array();
        return at(*std::ranges::find_if(rows, [](auto& row) { return at(row, "/doc_type") == "COT"; }), "/last_used");
    };
    for (auto& [text, number] : map<string, string>{{"12", "12"},
                                                    {"+7", "7"},
                                                    {"007", "7"},
                                                    {"-3", "-3"},
                                                    {"", "0"},
                                                    {"-", "0"},
                                                    {"12 ", "0"},
                                                    {"1,000", "0"},
                                                    {"1.5", "0"},
                                                    {"9223372036854775807", "9223372036854775807"},
                                                    {"9223372036854775808", "0"}})
        EXPECT_EQ(last_used(text), number) << text;
}

TEST_F(Settings, TheLatestRateIsTheOneWithTheLatestDate) {
    auto set_rate = [&](string_view date, int64_t rate) {
        call("set_rate", fmt::format(R"({{"currency":"USD","date":"{}","rateE6":{}}})", date, rate));
    };
    set_rate("2025-03-10", 950'500'000);
    set_rate("2025-03-01", 940'000'000);
    set_rate("2025-03-10", 951'000'000);
    auto currencies = call("currencies");
    EXPECT_EQ(at(currencies, "/0/code") + at(currencies, "/0/last_rate_e6") + at(currencies, "/3/code"), "CLPnullUSD");
    EXPECT_EQ(at(currencies, "/3/last_rate_e6") + at(currencies, "/3/last_rate_date"), "9510000002025-03-10");
    auto rates = call("rates", R"({"currency":"USD"})");
    EXPECT_EQ(rates.as_array().size(), 2u);
    EXPECT_EQ(at(rates, "/0/rate_date"), "2025-03-10");
}

}  // namespace
}  // namespace orvane
