// The reports that there are, who may open each, and what every request goes through.
#pragma once

#include "areas/reports/report.hpp"

namespace orvane {

struct ReportDefinition {
    string id, group, title, description;
    vector<string> permissions;  // all of them are needed
    ReportBuilder* build;
    bool uses_period = true;
    vector<vector<string>> groupings = {};  // each a key and its label
    RECORD(id, group, title, description, permissions, uses_period, groupings)
};

const vector<ReportDefinition>& report_definitions();

struct ReportDescriptor {
    string id, group, title, description;
    bool uses_period;
    vector<vector<string>> groupings;
    bool available;
    RECORD(id, group, title, description, uses_period, groupings, available)
};

struct ReportParams {
    string id;
    optional<string> from, to, group;
    optional<uint32_t> shown;  // only so many rows are wanted: ten years of a book are 100 MB
    RECORD(id, from, to, group, shown)
};

vector<ReportDescriptor> report_catalog(View& view);
ReportResult build_report(View& view, const ReportParams& params);

ReportBuilder sales_by_period, sales_by_customer, sales_by_product, sales_by_category;    // sales.cpp
ReportBuilder profit_by_month, break_even_by_month;                                       // profit.cpp
ReportBuilder purchases_by_supplier, expenses_by_category, imports_summary;               // spending.cpp
ReportBuilder inventory_valuation;                                                        // inventory.cpp
ReportBuilder receivables_by_age, payables_by_age, cash_flow_by_month, vat_by_month;      // money.cpp
ReportBuilder journal_book, ledger_book, trial_balance, income_statement, balance_sheet;  // books.cpp

}  // namespace orvane
