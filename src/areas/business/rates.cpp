#include "areas/business/rates.hpp"

#include "base/date.hpp"
#include "base/money.hpp"
#include "base/text.hpp"

namespace orvane {
namespace {

struct KnownRate {
    string date;
    int64_t rate_e6;
    RECORD(date, rate_e6)
};

}  // namespace

bool is_currency(const View& view, const string& code) {
    return view.value<bool>("SELECT EXISTS (SELECT 1 FROM currencies WHERE code = ?1)", code);
}

vector<CurrencyRow> currencies(View& view) {
    return view.rows<CurrencyRow>(
        "SELECT c.code, c.name, c.decimals, c.symbol, e.rate_e6, e.rate_date FROM currencies c"
        " LEFT JOIN exchange_rates e ON e.currency_code = c.code"
        "  AND e.rate_date = (SELECT max(rate_date) FROM exchange_rates WHERE currency_code = c.code)"
        " ORDER BY c.code = 'CLP' DESC, c.code");
}

vector<ExchangeRateRow> rates(View& view, const string& currency) {
    constexpr int newest = 60;
    return view.rows<ExchangeRateRow>(
        "SELECT currency_code, rate_date, rate_e6, note, created_at FROM exchange_rates"
        " WHERE currency_code = ?1 ORDER BY rate_date DESC LIMIT ?2",
        currency, newest);
}

void set_rate(Change& change, const string& currency, const string& date, int64_t rate_e6, const optional<string>& note,
              const optional<bool>& confirmed) {
    if (currency == "CLP") refuse("el peso chileno es la moneda base: no lleva tipo de cambio");
    if (!is_currency(change, currency)) refuse("moneda no registrada");
    if (!parse_date(trim(date))) refuse("la fecha no es válida");
    string day = require_date("la fecha", date);
    if (rate_e6 < 1) refuse("el tipo de cambio debe ser mayor que cero");
    auto text = optional_text(note, 500, "la nota");
    if (!confirmed.value_or(false)) require_likely_rate(change, currency, day, rate_e6);

    auto stored = [&]() -> optional<string> {
        auto rate = change.row<ExchangeRateRow>(
            "SELECT currency_code, rate_date, rate_e6, note, created_at FROM exchange_rates"
            " WHERE currency_code = ?1 AND rate_date = ?2",
            currency, day);
        return rate ? optional(to_json(*rate)) : nullopt;
    };
    auto before = stored();
    change.run(
        "INSERT INTO exchange_rates (currency_code, rate_date, rate_e6, origin, note, created_at)"
        " VALUES (?1, ?2, ?3, 'manual', ?4, ?5) ON CONFLICT(currency_code, rate_date)"
        " DO UPDATE SET rate_e6 = excluded.rate_e6, note = excluded.note, created_at = excluded.created_at",
        currency, day, rate_e6, text, change.now);
    change.audit("moneda.tasa", "moneda", currency, before, stored());
}

bool far_apart(int64_t one_e6, int64_t other_e6) {
    auto [lower, higher] = std::minmax(one_e6, other_e6);
    return Wide(higher) * 4 > Wide(lower) * 5;
}

void require_likely_rate(const View& view, const string& currency, const string& date, int64_t rate_e6,
                         optional<int64_t> import_id) {
    auto known = view.row<KnownRate>(
        "SELECT day, rate_e6 FROM (SELECT 0 AS id, rate_date AS day, rate_e6 FROM exchange_rates"
        "  WHERE currency_code = ?1 UNION ALL"
        "  SELECT id, ifnull(purchase_date, date(created_at, 'localtime')), rate_e6 FROM imports"
        "  WHERE currency_code = ?1 AND rate_e6 > 0 AND is_scenario = 0 AND stage <> 'anulada' AND id IS NOT ?3)"
        " ORDER BY abs(julianday(day) - julianday(?2)), id LIMIT 1",
        currency, date, import_id);
    if (known && far_apart(rate_e6, known->rate_e6))
        throw Error("por_confirmar",
                    fmt::format("escribiste {} pesos por 1 {}, y el {} anotaste {}", decimal_text(rate_e6, 6), currency,
                                dmy_date_text(known->date), decimal_text(known->rate_e6, 6)));
}

}  // namespace orvane
