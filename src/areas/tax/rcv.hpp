// Reads the register of purchases or sales (RCV) that the user downloads from the tax authority. It knows neither the
// month nor which of the two it is; the page has the same reader in rcv.ts.
#pragma once

#include "areas/tax/f29.hpp"

namespace orvane {

struct RcvRow {
    uint32_t sii_type;
    optional<string> folio, counterpart_rut, counterpart_name, issue_date;
    int64_t doc_count, exempt_minor, net_minor, tax_minor, tax_non_rec_minor, common_use_tax_minor, total_minor;
    PurchaseKind purchase_kind;  // should it be a purchase
    bool not_of_business;        // should it be a sale
    RECORD(sii_type, folio, counterpart_rut, counterpart_name, issue_date, doc_count, exempt_minor, net_minor,
           tax_minor, tax_non_rec_minor, common_use_tax_minor, total_minor, purchase_kind, not_of_business)
};

struct RcvParse {
    vector<RcvRow> rows;
    vector<string> skipped;  // "Línea 122: sin tipo de documento («Total»)"
    RECORD(rows, skipped)
};

RcvParse parse_rcv_csv(string_view text);  // refuses a text that is no register, and a line that cannot be stored

ENUM(RcvColumn, number, type, folio, rut, name, date, operation, count, exempt, net, tax, tax_non_rec, common_use_tax,
     fixed_net, fixed_tax, total)

struct RcvHeader {
    RcvColumn column;
    vector<string> names;  // the likeliest first
    bool amount = false;
    RECORD(column, names, amount)
};

const vector<RcvHeader>& rcv_headers();  // the build also prints them for the page

}  // namespace orvane
