#include "areas/business/profile.hpp"

#include "base/clock.hpp"
#include "store/meta.hpp"

#include <boost/json.hpp>

#include <algorithm>
#include <charconv>
#include <cmath>

namespace orvane {

const vector<string> accents = {"turquesa", "azul", "verde", "morado", "naranjo", "frambuesa", "grafito", "dorado"};

namespace {

struct RuleRow {
    string data_json, source, rule_set;
    RECORD(data_json, source, rule_set)
};

optional<string> text_in(const json::object& object, const char* name) {
    auto* value = object.if_contains(name);
    return value && value->is_string() ? optional(string(value->get_string())) : nullopt;
}

// {"value": "0.19"} as parts per million, halves to the even neighbour.
optional<int64_t> rate_of(const string& data_json) {
    boost::system::error_code error;
    auto data = json::parse(data_json, error);
    if (error || !data.is_object()) return nullopt;
    auto text = text_in(data.get_object(), "value");
    if (!text) return nullopt;
    bool plain = text->find_first_of("eE") == string::npos;
    // 0.0000615e6 is read exactly, where a product would be rounded twice.
    string millionfold = plain ? *text + "e6" : *text;
    double ppm;
    auto [end, failure] = std::from_chars(millionfold.data(), millionfold.data() + millionfold.size(), ppm);
    if (failure != std::errc() || end != millionfold.data() + millionfold.size()) return nullopt;
    ppm = std::nearbyint(plain ? ppm : ppm * 1'000'000);
    return std::abs(ppm) < 9e18 ? optional(int64_t(ppm)) : nullopt;
}

// Every document asks for the VAT rate, and need not read a picture for it.
BusinessProfile profile_without_logo(const View& view) {
    // As it is stored: another window may have changed it since this one was opened.
    BusinessProfile profile{
        meta(view.company.db, "company_name").value_or(view.company.name),
        find_text<CompanyProfile>(meta(view.company.db, "profile").value_or("")).value_or(view.company.profile)};
    auto stored = view.setting("negocio");
    const json::object settings = stored && stored->is_object() ? stored->get_object() : json::object();

    if (auto* rate = settings.if_contains("tax_rate_user_ppm"); rate && rate->is_int64())
        profile.tax_rate_user_ppm = rate->get_int64();
    auto rule = view.row<RuleRow>(
        "SELECT v.data_json, v.source, s.code FROM rule_values v JOIN rule_sets s ON s.id = v.rule_set_id"
        " WHERE v.code = 'IVA_TASA_GENERAL' AND v.valid_from <= ?1 AND (v.valid_until IS NULL OR v.valid_until >= ?1)"
        " ORDER BY v.valid_from DESC LIMIT 1",
        utc_today());
    if (rule) profile.tax_rate_ppm = rate_of(rule->data_json);
    if (profile.tax_rate_ppm) profile.tax_rule_source = rule->rule_set + " · " + rule->source;
    else if (profile.tax_rate_user_ppm) {
        profile.tax_rate_ppm = profile.tax_rate_user_ppm;
        profile.tax_rule_source = "Tasa anotada por ti en Configuración → Mi negocio";
    }

    profile.rut = text_in(settings, "rut");
    profile.legal_name = text_in(settings, "legal_name");
    profile.activity = text_in(settings, "activity");
    profile.address = text_in(settings, "address");
    profile.phone = text_in(settings, "phone");
    profile.email = text_in(settings, "email");
    auto switched = [&](const char* name) {
        auto* value = settings.if_contains(name);
        return value && value->is_bool() ? value->get_bool() : profile.profile != CompanyProfile::emprendedor;
    };
    profile.documentation_reminder = switched("documentation_reminder");
    profile.tax_enabled = switched("tax_enabled");
    if (auto accent = text_in(settings, "accent"); accent && std::ranges::count(accents, *accent))
        profile.accent = accent;
    return profile;
}

}  // namespace

BusinessProfile load_business_profile(View& view) {
    BusinessProfile profile = profile_without_logo(view);
    if (auto logo = view.setting("negocio.logo"); logo && logo->is_string()) profile.logo = string(logo->get_string());
    return profile;
}

bool lacks_vat_rate(const View& view) {
    BusinessProfile profile = profile_without_logo(view);
    return profile.tax_enabled && !profile.tax_rate_ppm;
}

optional<int64_t> vat_rate_ppm(View& view) {
    BusinessProfile profile = profile_without_logo(view);
    return profile.tax_enabled ? profile.tax_rate_ppm : nullopt;
}

}  // namespace orvane
