// What needs the owner today. Nothing is stored but his settings: every call looks afresh.
#pragma once

#include "store/company.hpp"

namespace orvane {

struct AlertSettings {
    vector<string> disabled;  // kinds
    int64_t idle_days = 90, due_soon_days = 7, price_rise_pct = 5, low_margin_pct = 10;
    RECORD(disabled, idle_days, due_soon_days, price_rise_pct, low_margin_pct)
};

enum class AlertSeverity { alta, media, info };
TEXTS(AlertSeverity, alta, media, info)

struct AlertLine {
    string label, value;
    optional<string> href = {};
    RECORD(label, value, href)
};

struct Alert {
    string kind;
    AlertSeverity severity;
    string title, detail;
    int64_t count;
    optional<int64_t> amount_minor;
    string href, action;
    vector<AlertLine> lines;  // a few examples
    RECORD(kind, severity, title, detail, count, amount_minor, href, action, lines)
};

class Facts;
using AlertRule = optional<Alert>(Facts& facts);

struct AlertKind {
    string kind, label, hint;
    vector<string> permissions;  // one of them is enough
    AlertRule* rule;
    RECORD(kind, label, hint, permissions)
};

const vector<AlertKind>& alert_kinds();  // alerts of equal severity come in this order

AlertSettings load_alert_settings(View& view);
AlertSettings update_alert_settings(Change& change, const AlertSettings& settings);

vector<Alert> compute_alerts(Facts& facts);
vector<Alert> alerts(View& view);

}  // namespace orvane
