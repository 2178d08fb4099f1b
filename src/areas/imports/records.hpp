#pragma once

#include "areas/imports/landed_cost.hpp"
#include "areas/purchases/records.hpp"

#include <algorithm>

namespace orvane {

// --- What the page sends ---

struct ImportItemInput {
    optional<string> product_uid;
    string description;
    int64_t qty_milli, unit_price_minor;
    optional<int64_t> weight_g, volume_cm3;  // of one unit
    optional<int64_t> duty_ppm;
    optional<string> hs_code;
    RECORD(product_uid, description, qty_milli, unit_price_minor, weight_g, volume_cm3, duty_ppm, hs_code)
};

struct ImportInput {
    optional<string> supplier_uid, incoterm, transport_mode, origin_country, origin_port, destination_port;
    string currency_code;
    optional<int64_t> rate_e6;
    optional<string> purchase_date, production_eta, shipment_date, eta, arrival_date;
    string allocation_basis;
    optional<int64_t> vat_ppm;
    bool vat_recoverable;
    optional<int64_t> notional_insurance_ppm, transport_freight_minor;
    optional<string> notes;
    vector<ImportItemInput> items;
    RECORD(supplier_uid, incoterm, transport_mode, origin_country, origin_port, destination_port, currency_code,
           rate_e6, purchase_date, production_eta, shipment_date, eta, arrival_date, allocation_basis, vat_ppm,
           vat_recoverable, notional_insurance_ppm, transport_freight_minor, notes, items)
};

struct ImportCostInput {
    string kind;
    optional<string> description, supplier_uid;
    string currency_code;
    int64_t amount_minor;
    optional<int64_t> rate_e6;
    bool is_estimate, recoverable_tax = false;
    optional<string> allocation_basis, document_ref, cost_date;
    // Only of a new real cost, whose `payment` is por_pagar, pagado or no_registrar.
    optional<string> payment, due_date, paid_method, paid_account_uid;
    RECORD(kind, description, supplier_uid, currency_code, amount_minor, rate_e6, is_estimate,
           (may_miss, recoverable_tax), allocation_basis, document_ref, cost_date, payment, due_date, paid_method,
           paid_account_uid)
};

struct ImportReceiveLine {
    int64_t item_id, qty_milli;
    RECORD(item_id, qty_milli)
};

// --- What it gets ---

struct ImportSummary {
    string uid, number;
    optional<string> supplier_name;
    ImportStage stage;
    optional<string> incoterm;
    optional<TransportMode> transport_mode;
    string currency_code;
    optional<int64_t> fob_minor;
    optional<string> eta;
    int64_t eta_changes, eta_shift_days;
    optional<int64_t> landed_total_clp, estimated_landed_clp;
    int64_t items;
    string created_at;
    RECORD(uid, number, supplier_name, stage, incoterm, transport_mode, currency_code, fob_minor, eta, eta_changes,
           eta_shift_days, landed_total_clp, estimated_landed_clp, items, created_at)
};

struct ImportLine {
    int64_t id;
    optional<int64_t> product_id;
    bool stocked;  // its product keeps stock
    optional<string> product_uid, sku;
    string description;
    ImportGoods goods;
    int64_t received_milli;
    optional<string> hs_code;
    optional<int64_t> landed_unit_cost_e4, estimated_unit_cost_e4;
    optional<int64_t> stock_unit_cost_e4;  // at which it entered the stock, where it stays
    RECORD(id, (row_only, product_id), (row_only, stocked), product_uid, sku, description, (flat, goods),
           received_milli, hs_code, landed_unit_cost_e4, estimated_unit_cost_e4, stock_unit_cost_e4)

    // Only products arrive.
    int64_t pending_milli() const { return product_id ? not_below_zero(goods.qty_milli - received_milli) : 0; }
};

ENUM(ImportCostStatus, vigente, anulado)

struct ImportCost {
    int64_t id;
    optional<int64_t> supplier_id, payable_id;
    ImportCostKind kind;
    optional<string> description, supplier_uid, supplier_name;
    string currency_code;
    int currency_decimals;
    int64_t amount_minor;
    optional<int64_t> rate_e6;
    bool is_estimate, recoverable_tax;
    optional<AllocationBasis> allocation_basis;
    ImportCostStatus status;
    optional<string> document_ref, cost_date;
    string created_at;
    optional<string> payable_due;
    optional<int64_t> payable_amount_minor, payable_paid_minor;
    int64_t amount_clp;
    vector<DocPayment> payments;
    RECORD(id, (row_only, supplier_id), (row_only, payable_id), kind, description, supplier_uid, supplier_name,
           currency_code, currency_decimals, amount_minor, rate_e6, is_estimate, recoverable_tax, allocation_basis,
           status, document_ref, cost_date, created_at, payable_due, payable_amount_minor, payable_paid_minor,
           amount_clp, payments)

    bool counts() const { return status == ImportCostStatus::vigente; }
};

struct StageChange {
    optional<ImportStage> from_stage;
    ImportStage to_stage;
    string changed_at;
    optional<string> changed_by, note;
    RECORD(from_stage, to_stage, changed_at, changed_by, note)
};

struct EtaChange {
    optional<string> old_eta;
    string new_eta;
    optional<string> reason;
    string changed_at;
    optional<string> changed_by;
    RECORD(old_eta, new_eta, reason, changed_at, changed_by)
};

struct IncotermContent {
    string grupo, transporte, entrega, riesgo;
    vector<string> vendedor, comprador;  // what each of them pays
    vector<ImportCostKind> agregar;      // the costs that the price leaves out
    string nota;
    RECORD(grupo, transporte, entrega, riesgo, vendedor, comprador, agregar, nota)
};

struct IncotermInfo {
    string code, version, name, content_json;
    optional<IncotermContent> content;  // none when what is stored cannot be read
    string source;
    RECORD(code, version, name, (row_only, content_json), content, source)
};

struct ImportHeader {
    int64_t id;
    optional<int64_t> supplier_id;
    string uid, number;
    optional<string> supplier_uid, supplier_name, incoterm, incoterm_version;
    optional<TransportMode> transport_mode;
    optional<string> origin_country, origin_port, destination_port;
    string currency_code;
    int currency_decimals;
    optional<int64_t> rate_e6;
    ImportStage stage;
    optional<string> purchase_date, production_eta, shipment_date, eta, arrival_date, reception_date;
    AllocationBasis allocation_basis;
    optional<int64_t> vat_ppm;
    bool vat_recoverable;
    optional<int64_t> notional_insurance_ppm, transport_freight_minor;
    optional<int64_t> fob_minor, landed_total_clp;  // as the last reception or the closing found them
    optional<int64_t> estimated_landed_clp;         // as the first confirmation found it
    optional<string> estimated_at, notes, void_reason;
    string created_at;
    RECORD((row_only, id), (row_only, supplier_id), uid, number, supplier_uid, supplier_name, incoterm,
           incoterm_version, transport_mode, origin_country, origin_port, destination_port, currency_code,
           currency_decimals, rate_e6, stage, purchase_date, production_eta, shipment_date, eta, arrival_date,
           reception_date, allocation_basis, vat_ppm, vat_recoverable, notional_insurance_ppm, transport_freight_minor,
           fob_minor, landed_total_clp, estimated_landed_clp, estimated_at, notes, void_reason, created_at)

    bool on_its_way() const { return stage < ImportStage::recibida; }  // a quotation too
    bool ended() const { return stage > ImportStage::recibida; }
    optional<int64_t> pesos_e6() const { return !rate_e6 && currency_code == "CLP" ? 1'000'000 : rate_e6; }
};

struct ImportDetail {
    ImportHeader header;
    vector<ImportLine> items;
    vector<ImportCost> costs;
    LandedCostSheet calc;
    bool has_estimates, editable, receivable;
    vector<StageChange> stage_history;
    vector<EtaChange> eta_history;
    vector<ReceiptRef> receipts;
    optional<IncotermInfo> incoterm_info;
    vector<TimelineEntry> timeline;
    RECORD((flat, header), items, costs, calc, has_estimates, editable, receivable, stage_history, eta_history,
           receipts, incoterm_info, timeline)

    bool has_received() const {
        return std::ranges::any_of(items, [](auto& item) { return item.received_milli > 0; });
    }
};

}  // namespace orvane
