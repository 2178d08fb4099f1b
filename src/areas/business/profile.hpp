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
    optional<bool> prices_with_vat;  // how the business writes them; none until it chose
    optional<string> logo, accent;
    RECORD(name, profile, rut, legal_name, activity, address, phone, email, documentation_reminder, tax_enabled,
           tax_rate_ppm, tax_rule_source, tax_rate_user_ppm, prices_with_vat, logo, accent)
};

// What is absent stays as it is; an empty text or a rate of 0 clears.
struct BusinessPatch {
    optional<string> name;
    optional<CompanyProfile> profile;
    optional<string> rut, legal_name, activity, address, phone, email;
    optional<bool> documentation_reminder, tax_enabled;
    optional<int64_t> tax_rate_user_ppm;
    optional<bool> prices_with_vat;  // with the first rate, those noted until then are meant too
    optional<string> accent;
    RECORD(name, profile, rut, legal_name, activity, address, phone, email, documentation_reminder, tax_enabled,
           tax_rate_user_ppm, prices_with_vat, accent)
};

extern const vector<string> accents;  // the first is the default

BusinessProfile load_business_profile(View& view);
optional<int64_t> vat_rate_ppm(View& view);  // none when the business calculates no VAT
int64_t without_vat(int64_t gross_minor, int64_t vat_ppm);
bool calculates_vat(const View& view);  // it wants to, also while nobody has typed the rate yet
bool lacks_vat_rate(const View& view);

// For `update_business`, which stands among the sales: the last prices that follow the VAT rate are theirs.
BusinessProfile update_profile(Program& program, Change& change, const BusinessPatch& patch);
// A picture as a data URL; none removes it.
BusinessProfile set_business_logo(Change& change, const optional<string>& logo);

}  // namespace orvane
