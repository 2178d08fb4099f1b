#pragma once

#include "areas/inventory/records.hpp"
#include "store/company.hpp"

namespace orvane {

struct Warehouse {
    int64_t id;
    string name;
    bool is_default, archived;
    RECORD(id, name, is_default, archived)
};

Warehouse require_warehouse(const View& view, const string& uid);  // archived ones too

// The commands. Those that change a warehouse answer the whole list.
vector<WarehouseSummary> list_warehouses(const View& view);
vector<WarehouseSummary> create_warehouse(Change& change, const string& name);
vector<WarehouseSummary> rename_warehouse(Change& change, const string& uid, const string& name);
vector<WarehouseSummary> set_default_warehouse(Change& change, const string& uid);
vector<WarehouseSummary> archive_warehouse(Change& change, const string& uid);
vector<WarehouseStock> warehouse_stock(View& view, const string& uid);

}  // namespace orvane
