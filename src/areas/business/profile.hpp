// The business's own data, and the VAT rate that its documents use.
#pragma once

#include "store/program.hpp"

namespace orvane {

struct BusinessProfile {
    string name;
    CompanyProfile profile;
    optional<string> rut, legal_name, activity, address, phone, email;
    bool documentation_reminder, tax_enabled;
    optional<int64_t> tax_rate_ppm;
    optional<string> tax_rule_source;
    optional<int64_t> tax_rate_user_ppm;
    optional<string> logo, accent;
    RECORD(name, profile, rut, legal_name, activity, address, phone, email, documentation_reminder, tax_enabled,
           tax_rate_ppm, tax_rule_source, tax_rate_user_ppm, logo, accent)
};

// What is absent stays as it is; an empty text or a rate of 0 clears.
struct BusinessPatch {
    optional<string> name;
    optional<CompanyProfile> profile;
    optional<string> rut, legal_name, activity, address, phone, email;
    optional<bool> documentation_reminder, tax_enabled;
    optional<int64_t> tax_rate_user_ppm;
    optional<string> accent;
    RECORD(name, profile, rut, legal_name, activity, address, phone, email, documentation_reminder, tax_enabled,
           tax_rate_user_ppm, accent)
};

extern const vector<string> accents;  // the first is the default

BusinessProfile load_business_profile(View& view);
optional<int64_t> vat_rate_ppm(View& view);  // none when the business calculates no VAT
bool lacks_vat_rate(const View& view);       // it wants to, and nobody has typed the rate yet

BusinessProfile update_business(Program& program, const BusinessPatch& patch);
// A picture as a data URL; none removes it.
BusinessProfile set_business_logo(Change& change, const optional<string>& logo);

}  // namespace orvane
