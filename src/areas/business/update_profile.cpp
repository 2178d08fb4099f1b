#include "areas/business/profile.hpp"

#include "base/rut.hpp"
#include "base/text.hpp"
#include "store/meta.hpp"

#include <algorithm>

namespace orvane {
namespace {

// The part of the profile that the setting "negocio" keeps.
struct BusinessSettings {
    optional<string> accent, activity, address;
    bool documentation_reminder;
    optional<string> email, legal_name, phone, rut;
    bool tax_enabled;
    optional<int64_t> tax_rate_user_ppm;
    RECORD(accent, activity, address, documentation_reminder, email, legal_name, phone, rut, tax_enabled,
           tax_rate_user_ppm)
};

BusinessSettings settings_of(const BusinessProfile& profile) {
    return {profile.accent,      profile.activity,         profile.address, profile.documentation_reminder,
            profile.email,       profile.legal_name,       profile.phone,   profile.rut,
            profile.tax_enabled, profile.tax_rate_user_ppm};
}

optional<string> checked_rut(const string& text) {
    return trimmed(text) ? optional(require_rut("RUT del negocio", text).shown()) : nullopt;
}

void take_text(const optional<string>& given, optional<string>& into, string_view label) {
    constexpr size_t most = 300;
    if (!given) return;
    if (count_chars(*given) > most) refuse("{} no puede superar {} caracteres", label, most);
    into = optional_text(given, most, label);
}

optional<string> checked_accent(const string& text) {
    string accent = trim(text);
    if (accent.empty() || accent == accents.front()) return nullopt;
    if (!std::ranges::count(accents, accent)) refuse("color no válido");
    return accent;
}

void apply(const BusinessPatch& patch, BusinessProfile& profile) {
    if (patch.name) profile.name = require_name(*patch.name);
    if (patch.profile) profile.profile = *patch.profile;
    if (patch.rut) profile.rut = checked_rut(*patch.rut);
    take_text(patch.legal_name, profile.legal_name, "la razón social");
    take_text(patch.activity, profile.activity, "el giro");
    take_text(patch.address, profile.address, "la dirección");
    take_text(patch.phone, profile.phone, "el teléfono");
    take_text(patch.email, profile.email, "el correo");
    if (profile.email && !profile.email->contains('@')) refuse("el correo del negocio no tiene un formato válido");
    if (patch.documentation_reminder) profile.documentation_reminder = *patch.documentation_reminder;
    if (patch.tax_enabled) profile.tax_enabled = *patch.tax_enabled;
    if (auto rate = patch.tax_rate_user_ppm) {
        if (*rate < 0 || *rate >= 1'000'000) refuse("la tasa debe estar entre 0 % y 100 %");
        profile.tax_rate_user_ppm = *rate ? rate : nullopt;
    }
    if (patch.accent) profile.accent = checked_accent(*patch.accent);
}

string without_logo(BusinessProfile profile) {  // a picture would fill the audit log
    profile.logo.reset();
    return to_json(profile);
}

void check_logo(string_view logo) {
    constexpr const char* wrong = "el logo debe ser una imagen PNG, JPG o WebP";
    const string_view data = ";base64,";
    size_t start = logo.find(data);
    string_view kind = logo.substr(0, start);
    if (start == string_view::npos ||
        (kind != "data:image/png" && kind != "data:image/jpeg" && kind != "data:image/webp"))
        refuse(wrong);
    if (logo.size() > 560'000) refuse("el logo es demasiado grande (máximo 400 KB)");

    string_view text = logo.substr(start + data.size());
    size_t letters = text.find_first_not_of("ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/");
    string_view padding = letters == string_view::npos ? "" : text.substr(letters);
    if (text.empty() || text.size() % 4 != 0 || (!padding.empty() && padding != "=" && padding != "==")) refuse(wrong);
}

}  // namespace

BusinessProfile update_business(Program& program, const BusinessPatch& patch) {
    return program.change([&](Change& change) {
        OpenCompany& company = change.company;
        const BusinessProfile before = load_business_profile(change);
        BusinessProfile after = before;
        apply(patch, after);

        change.set_setting("negocio", settings_of(after));
        set_meta(company.db, "company_name", after.name);
        set_meta(company.db, "profile", text_of(after.profile));
        change.audit("negocio.editar", "negocio", company.uid, without_logo(before), without_logo(after));

        change.after([&program, &company, name = after.name, profile = after.profile] {
            company.name = name;
            company.profile = profile;
            program.rename_company(company.uid, name, profile);
        });
        return load_business_profile(change);  // with the rate that now applies
    });
}

BusinessProfile set_business_logo(Change& change, const optional<string>& logo) {
    if (logo) check_logo(*logo);
    change.set_setting("negocio.logo", to_json(logo));
    change.audit(logo ? "negocio.logo" : "negocio.logo_quitar", "negocio", change.company.uid);
    return load_business_profile(change);
}

}  // namespace orvane
