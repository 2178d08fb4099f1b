// The owner's home. One command serves every role: what a user may not see is 0, none or empty.
#pragma once

#include "areas/money/dues.hpp"
#include "areas/reports/alerts.hpp"

namespace orvane {

struct LowStockItem {
    string uid, name;
    int64_t on_hand_milli, min_milli;
    RECORD(uid, name, on_hand_milli, min_milli)
};

struct UpcomingPayment {
    string label, date;
    int64_t amount_minor;
    DueKind kind;
    RECORD(label, date, amount_minor, kind)
};

struct SalesMonth {
    string month;
    int64_t sales_minor, margin_minor;
    RECORD(month, sales_minor, margin_minor)
};

struct HomeDashboard {
    int64_t today_sales_minor, today_sales_count, month_sales_minor, month_prev_sales_minor, month_expenses_minor,
        month_profit_minor, receivable_minor, receivable_overdue_minor, payable_minor, cash_minor;
    optional<int64_t> tax_estimate_minor;
    vector<LowStockItem> low_stock;
    int64_t pending_documentation;
    vector<UpcomingPayment> upcoming_payments;
    vector<SalesMonth> series;
    int64_t today_profit_minor, today_customers, month_net_minor;
    optional<int64_t> month_margin_ppm;
    int64_t month_purchases_minor, month_prev_same_minor;
    int64_t month_stock_losses, month_uncosted_sales;  // how many the month's profit knows nothing of
    vector<Alert> alerts;
    RECORD(today_sales_minor, today_sales_count, month_sales_minor, month_prev_sales_minor, month_expenses_minor,
           month_profit_minor, receivable_minor, receivable_overdue_minor, payable_minor, cash_minor,
           tax_estimate_minor, low_stock, pending_documentation, upcoming_payments, series, today_profit_minor,
           today_customers, month_net_minor, month_margin_ppm, month_purchases_minor, month_prev_same_minor,
           month_stock_losses, month_uncosted_sales, alerts)
};

HomeDashboard dashboard(View& view);

}  // namespace orvane
