// Stock that moves without buying or selling: goods that arrived, went to another warehouse, or turned out to be more
// or fewer. Nothing of it is edited or deleted; a mistake is corrected by another document.
#pragma once

#include "areas/inventory/records.hpp"
#include "store/company.hpp"

namespace orvane {

StockDocumentResult add_stock(Change& change, const StockEntryInput& input);
StockDocumentResult transfer_stock(Change& change, const TransferInput& input);
StockDocumentResult adjust_stock(Change& change, const AdjustmentInput& input);
vector<StockDocument> stock_documents(View& view);  // the newest 200

}  // namespace orvane
