#pragma once

#include "store/company.hpp"

namespace orvane {

struct WarehouseSummary {
    int64_t id;
    string uid, code, name;
    bool is_default, archived;
    int64_t stock_value_minor, products_with_stock;
    RECORD((row_only, id), uid, code, name, is_default, archived, stock_value_minor, products_with_stock)
};

struct Warehouse {
    int64_t id;
    string name;
    bool is_default, archived;
    RECORD(id, name, is_default, archived)
};

Warehouse require_warehouse(const View& view, const string& uid);  // archived ones too
int64_t default_warehouse(Change& change);  // made here when a business brought from elsewhere has none yet
// Only a void moves goods in an archived warehouse, where nothing could reach them afterwards.
void reopen_warehouse(Change& change, int64_t id);

// The commands. Those that change a warehouse answer the whole list.
vector<WarehouseSummary> list_warehouses(const View& view);
vector<WarehouseSummary> create_warehouse(Change& change, const string& name);
vector<WarehouseSummary> rename_warehouse(Change& change, const string& uid, const string& name);
vector<WarehouseSummary> set_default_warehouse(Change& change, const string& uid);
vector<WarehouseSummary> archive_warehouse(Change& change, const string& uid);

}  // namespace orvane
