#pragma once

#include "store/company.hpp"

namespace orvane {

// What a cost of an import is worth in pesos, for stock, the journal, the tax forms and the reports alike; 0 while no
// rate is known. Once it is in Dinero it is worth its payable, whatever becomes of the import's rate or currency.
int64_t import_cost_clp(const View& view, int64_t cost_id);

}  // namespace orvane
