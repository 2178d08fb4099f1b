#include "areas/business/rates.hpp"

#include "base/date.hpp"
#include "base/text.hpp"

namespace orvane {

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

void set_rate(Change& change, const string& currency, const string& date, int64_t rate_e6,
              const optional<string>& note) {
    if (currency == "CLP") refuse("el peso chileno es la moneda base: no lleva tipo de cambio");
    if (!is_currency(change, currency)) refuse("moneda no registrada");
    string day = trim(date);
    if (!parse_date(day)) refuse("la fecha no es válida");
    if (rate_e6 < 1) refuse("el tipo de cambio debe ser mayor que cero");
    auto text = optional_text(note, 500, "la nota");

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

}  // namespace orvane
