// Random histories of a business, made through its commands, and the check that its books agree with everything else.
//
//     TestBusiness business;
//     make_history(business, {.seed = 7});
//     EXPECT_THAT(what_does_not_tie(business), IsEmpty());
#pragma once

#include "support.hpp"

namespace orvane {

struct HistoryPlan {
    unsigned seed = 1;
    int steps = 150;
    int days = 200;  // dates are drawn, in no order, from that many days up to today
    // Stock never goes below 0, nothing stays reserved, no goods cost 0, and purchases are received at their invoiced
    // price and voided only before their goods move. Only then the account of the goods follows the stock's value.
    bool orderly_stock = false;
};

// Fills a new business: sales, purchases, expenses, imports, payslips, stock documents, payments, transfers and voids.
void make_history(TestProgram& business, const HistoryPlan& plan);

// One sentence for each figure of the books that differs from the other screens or from the documents. It only reads,
// and holds for the default map, without manual entries, while no closed month has changed.
vector<string> what_does_not_tie(TestProgram& business, bool orderly_stock = false);

}  // namespace orvane
