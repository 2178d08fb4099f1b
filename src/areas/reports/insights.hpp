// Which products earn and which customers are drifting away, each with a sentence that says why.
#pragma once

#include "base/stretch.hpp"
#include "store/company.hpp"

namespace orvane {

// Which rows are shown, and what comes first. The situations and the orders stand beside each list.
struct InsightFilter {
    optional<string> query, situation, order;
    RECORD(query, situation, order)
};

ENUM(Quadrant, estrella, volumen, oportunidad, revisar, sin_ventas, sin_datos)

struct ProductInsight {
    string uid, sku, name;
    optional<string> category;
    string unit;
    bool is_service;
    int64_t qty_milli, net_minor, cost_minor, margin_minor;
    optional<int64_t> margin_ppm;
    int64_t prev_net_minor;
    optional<int64_t> growth_ppm;
    int64_t sales_count;
    optional<string> last_sale;
    optional<int64_t> days_since_sale;
    int64_t on_hand_milli, stock_value_minor;
    string abc;
    Quadrant quadrant;
    bool idle, low_margin, growing, falling;
    string explanation;
    RECORD(uid, sku, name, category, unit, is_service, qty_milli, net_minor, cost_minor, margin_minor, margin_ppm,
           prev_net_minor, growth_ppm, sales_count, last_sale, days_since_sale, on_hand_milli, stock_value_minor, abc,
           quadrant, idle, low_margin, growing, falling, explanation)
};

struct ProductInsights {
    string from, to;
    int64_t window_days;
    bool costs_visible;
    int64_t idle_days, low_margin_pct, total_net_minor, total_margin_minor, idle_value_minor;
    map<string, int64_t> situations = {};  // how many products are in each
    int64_t count = 0;                     // that the filter finds
    vector<ProductInsight> rows = {};
    RECORD(from, to, window_days, costs_visible, idle_days, low_margin_pct, total_net_minor, total_margin_minor,
           idle_value_minor, situations, count, rows)
};

struct TrendMonth {
    string month;
    int64_t qty_milli, net_minor, cost_minor;
    RECORD(month, qty_milli, net_minor, cost_minor)
};

ENUM(CustomerState, nuevo, activo, en_riesgo, perdido, ocasional, sin_compras)

struct CustomerInsight {
    string uid, name;
    optional<string> rut;
    int64_t purchases;
    optional<string> first_purchase, last_purchase;
    optional<int64_t> days_since, avg_interval_days;
    int64_t net_12m_minor, margin_12m_minor, purchases_12m, avg_ticket_minor, pending_minor, overdue_minor;
    string abc;
    CustomerState state;
    string explanation;
    RECORD(uid, name, rut, purchases, first_purchase, last_purchase, days_since, avg_interval_days, net_12m_minor,
           margin_12m_minor, purchases_12m, avg_ticket_minor, pending_minor, overdue_minor, abc, state, explanation)
};

struct CustomerInsights {
    bool costs_visible;
    int64_t total_net_12m_minor, top_share_ppm;
    map<string, int64_t> situations;
    int64_t count;
    vector<CustomerInsight> rows;
    RECORD(costs_visible, total_net_12m_minor, top_share_ppm, situations, count, rows)
};

// "A" for the largest that make 80 % of the sum, "B" up to 95 %, then "C"; nothing for a value that adds nothing.
vector<string> abc_classes(const vector<int64_t>& values);

ProductInsights product_insights(View& view, int64_t window_days, const optional<InsightFilter>& filter,
                                 const optional<Stretch>& stretch);
vector<TrendMonth> product_trend(View& view, const string& uid);

CustomerInsights customer_insights(View& view, const optional<InsightFilter>& filter, const optional<Stretch>& stretch);
vector<CustomerInsight> drifting_customers(const View& view);  // those at risk, with their purchases alone

}  // namespace orvane
