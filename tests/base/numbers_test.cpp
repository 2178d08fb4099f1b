#include "base/date.hpp"
#include "base/money.hpp"
#include "base/random.hpp"
#include "base/rut.hpp"
#include "base/text.hpp"
#include "support.hpp"

namespace orvane {
namespace {

TEST(Numbers, AgreeWithThePage) {
    json::value cases = shared_cases("base");
    auto check = [&](const char* name, auto result_of) {
        for (auto& row : cases.at(name).as_array()) {
            auto& given = row.as_array();
            EXPECT_EQ(json::value(result_of(given)), given.back()) << name << " " << given;
        }
    };
    auto number = [](const json::value& value) { return value.as_int64(); };
    auto text = [](const json::value& value) { return string_view(value.as_string()); };
    check("mul_div", [&](auto& row) { return mul_div(number(row[0]), number(row[1]), number(row[2])); });
    check("group_digits", [&](auto& row) { return group_digits(number(row[0])); });
    check("format_pesos", [&](auto& row) { return format_pesos(number(row[0])); });
    check("fold", [&](auto& row) { return fold(text(row[0])); });
    check("format_rut", [&](auto& row) { return normalize_rut(text(row[0])).shown(); });
    check("add_days", [&](auto& row) { return add_days(text(row[0]), int(number(row[1]))); });
    check("days_between", [&](auto& row) { return days_between(text(row[0]), text(row[1])); });
}

TEST(Numbers, NeverWrap) {
    constexpr int64_t most = INT64_MAX, least = INT64_MIN;
    struct {
        int64_t a, b, c;
        Rounding rounding;
        int64_t result;
    } fits[] = {
        {most, most, most, Rounding::nearest, most},
        {least, most, most, Rounding::nearest, least},
        {least, 1, 1, Rounding::up, least},
        {5, 1, 2, Rounding::down, 2},
        {-5, 1, 2, Rounding::down, -2},
        {5, 1, 2, Rounding::up, 3},
        {-5, 1, 2, Rounding::up, -3},
        {1, 1, most, Rounding::up, 1},
        {-1, 1, most, Rounding::up, -1},
        {1, 1, least, Rounding::up, -1},
        {4, 1, 2, Rounding::up, 2},
    };
    for (auto& c : fits) EXPECT_EQ(mul_div(c.a, c.b, c.c, c.rounding), c.result) << c.a << " " << c.b << " " << c.c;

    string too_large = "el monto excede el rango permitido";
    EXPECT_EQ(refusal([&] { mul_div(most, 2, 1); }), too_large);
    EXPECT_EQ(refusal([&] { mul_div(least, 1, -1); }), too_large);
    EXPECT_EQ(refusal([&] { mul_div(1, 1, 0); }), too_large);
    EXPECT_EQ(refusal([&] { add(most, 1); }), too_large);
    EXPECT_EQ(refusal([&] { multiply(least, -1); }), too_large);
    EXPECT_EQ(format_pesos(least), "−$9.223.372.036.854.775.808");
}

TEST(Rut, IsReadInEveryUsualWriting) {
    struct {
        string typed, result;
    } cases[] = {
        {"11.111.111-1", "11111111-1"},
        {"111111111", "11111111-1"},
        {" 1 1111111 - 1 ", "11111111-1"},
        {"6-k", "6-K"},
        {"6K", "6-K"},
        {"14-0", "14-0"},
        {"0014-0", "14-0"},
        {"4294967295-0", "4294967295-0"},
        {"6-0", "el dígito verificador no corresponde (debería ser K)"},
        {"", "el RUT está vacío"},
        {" .-", "el RUT está vacío"},
        {"5", "el número del RUT no es válido"},
        {"é", "el número del RUT no es válido"},
        {"0-0", "el número del RUT no es válido"},
        {"4294967296-9", "el número del RUT no es válido"},
        {"99999999999999999999999-9", "el número del RUT no es válido"},
        {"12a45678-5", "el RUT tiene caracteres no válidos"},
        {"12345678-X", "el RUT tiene caracteres no válidos"},
        {"12345678-é", "el RUT tiene caracteres no válidos"},
        {"12345678\t-5", "el RUT tiene caracteres no válidos"},
    };
    for (auto& [typed, result] : cases) {
        string read, refused = refusal([&] { read = normalize_rut(typed).text(); });
        EXPECT_EQ(read + refused, result) << typed;
    }
}

TEST(Dates, AreCalendarDatesAndNothingElse) {
    for (string valid : {"2024-02-29", "0001-01-01", "9999-12-31"})
        EXPECT_EQ(require_date("la fecha", " " + valid + "\n"), valid);
    for (string invalid :
         {"2023-02-29", "2025-1-01", "2025-01-1", "2025-13-01", "2025-00-10", "2025-01-32", "+2025-01-01", "-025-01-01",
          "2025-01-01T00:00", "2025/01/01", "", "20250101", "２０２５-01-01"})
        EXPECT_EQ(refusal([&] { require_date("la fecha del pago", invalid); }),
                  "la fecha del pago no es una fecha válida")
            << invalid;
    EXPECT_EQ(refusal([] { add_days("9999-12-31", 1); }), "«10000-01-01» no es una fecha válida");
}

TEST(Clock, WritesMomentsAndReadsThemBack) {
    for (string text : {"2025-03-14T18:00:00Z", "2025-03-14T18:00:00.25Z", "1969-12-31T23:59:59.999999999Z",
                        "2024-02-29T00:00:00.000001Z"})
        EXPECT_EQ(time_text(parse_time(text).value()), text);
    for (string text : {"", "2025-03-14", "2025-03-14T18:00:00", "2025-02-30T18:00:00Z", "2025-03-14T18:00:00.5",
                        "2025-03-14T18:00:00Zz"})
        EXPECT_FALSE(parse_time(text)) << text;
}

TEST(Uids, ShowWhatWasMadeFirst) {
    string last;
    for (int i = 0; i < 5000; ++i) {
        string uid = new_uid();
        ASSERT_LT(last, uid);
        last = uid;
    }
}

}  // namespace
}  // namespace orvane
