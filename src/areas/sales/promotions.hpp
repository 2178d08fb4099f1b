// Discount rules. The page applies them while a sale is written and sends the result as discounts of its lines.
#pragma once

#include "store/company.hpp"

namespace orvane {

ENUM(PromotionKind, pack, cantidad, lleva_paga, cliente, preferencial)

ENUM(PromotionStatus, activa, programada, vencida, pausada)

struct PromoItem {
    string product_uid;
    int64_t qty_milli = 0;  // how many of it a pack holds
    RECORD((may_miss, product_uid), (may_miss, qty_milli))
};

struct Tier {
    int64_t min_milli = 0, pct_ppm = 0;
    RECORD((may_miss, min_milli), (may_miss, pct_ppm))
};

struct PromoRule {            // stored in this same form; which members matter depends on the kind
    vector<PromoItem> items;  // the products; else those of a category; else all of them
    optional<string> category_uid;
    bool all_products = false;
    optional<int64_t> pack_price_minor, pct_ppm;
    vector<Tier> tiers;  // from the smallest quantity up
    bool mixed = false;  // the quantities of different products count together
    int64_t buy = 0, pay = 0;
    vector<string> customer_uids;
    RECORD((may_miss, items), category_uid, (may_miss, all_products), pack_price_minor, pct_ppm, (may_miss, tiers),
           (may_miss, mixed), (may_miss, buy), (may_miss, pay), (may_miss, customer_uids))
};

struct PromotionInput {
    string name, kind;
    PromoRule rule;
    optional<string> starts_on, ends_on;
    bool active = true;
    optional<string> notes;
    RECORD(name, kind, rule, starts_on, ends_on, (may_miss, active), notes)
};

struct PromotionHead {
    string uid, name;
    PromotionKind kind;
    RECORD(uid, name, kind)
};

struct PromotionValidity {
    optional<string> starts_on, ends_on;
    bool active;
    PromotionStatus status;
    optional<string> notes;
    string created_at;
    RECORD(starts_on, ends_on, active, status, notes, created_at)
};

struct PromoProduct {
    string uid, sku, name, unit;
    int64_t price_minor, cost_e4, qty_milli;
    RECORD(uid, sku, name, unit, price_minor, cost_e4, qty_milli)
};

struct PromoCustomer {
    string uid, name;
    RECORD(uid, name)
};

struct PromotionEntry {
    PromotionHead head;
    PromoRule rule;
    PromotionValidity validity;
    vector<PromoProduct> products;
    optional<string> category;
    vector<string> category_product_uids;
    vector<PromoCustomer> customers;
    RECORD((flat, head), rule, (flat, validity), products, category, category_product_uids, customers)
};

// Each answers every promotion that is not deleted, the newest first.
vector<PromotionEntry> promotions(View& view);
vector<PromotionEntry> save_promotion(Change& change, const optional<string>& uid, const PromotionInput& input);
vector<PromotionEntry> set_promotion_active(Change& change, const string& uid, bool active);
vector<PromotionEntry> delete_promotion(Change& change, const string& uid);

}  // namespace orvane
