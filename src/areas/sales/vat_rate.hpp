// The business's VAT rate, and every price that follows it.
#pragma once

#include "areas/business/profile.hpp"

namespace orvane {

// How many have prices of which only the user knows whether they include VAT, since nobody has typed its rate yet.
struct PricesWithoutVat {
    int64_t products, quotes, sales;  // sales not made yet
    RECORD(products, quotes, sales)
};

PricesWithoutVat prices_without_vat(View& view);
BusinessProfile update_business(Program& program, const BusinessPatch& patch);

}  // namespace orvane
