// An import begins as a quotation, and can be rewritten until goods arrive.
#include "areas/business/rates.hpp"
#include "areas/imports/imports.hpp"
#include "areas/purchases/suppliers.hpp"
#include "base/date.hpp"
#include "base/limits.hpp"
#include "base/text.hpp"

namespace orvane {
namespace {

struct CheckedImport {
    ImportInput input;  // trimmed, and what was blank is none
    optional<int64_t> supplier_id;
    optional<string> incoterm_version;
    vector<optional<int64_t>> product_ids;
};

void check_dates(ImportInput& input) {
    input.purchase_date = optional_date("la fecha de compra", trimmed(input.purchase_date));
    input.production_eta = optional_date("la fecha de término de producción", trimmed(input.production_eta));
    input.shipment_date = optional_date("la fecha de embarque", trimmed(input.shipment_date));
    input.arrival_date = optional_date("la fecha de arribo", trimmed(input.arrival_date));
}

void check_terms(const View& view, CheckedImport& checked) {
    ImportInput& input = checked.input;
    for (auto* text :
         {&input.incoterm, &input.origin_country, &input.origin_port, &input.destination_port, &input.notes})
        *text = trimmed(*text);
    if (given(input.supplier_uid)) checked.supplier_id = find_supplier(view, *input.supplier_uid).id;
    input.currency_code = trim(input.currency_code);
    if (!is_currency(view, input.currency_code)) refuse("elige una moneda registrada en Configuración → Monedas");
    if (!within(input.rate_e6, 1, 1'000'000'000'000)) refuse("el tipo de cambio no es válido");
    checked.incoterm_version =
        view.value<optional<string>>("SELECT max(version) FROM incoterm_definitions WHERE code = ?1", input.incoterm);
    if (input.incoterm && !checked.incoterm_version) refuse("el Incoterm {} no está en la guía", *input.incoterm);
    if (!given(input.transport_mode)) input.transport_mode.reset();
    else require_choice<TransportMode>(*input.transport_mode, "medio de transporte no válido");
    read_allocation_basis(input.allocation_basis);
    if (!is_rate(input.vat_ppm)) refuse("la tasa de IVA de importación debe estar entre 0 % y 100 %");
    if (!is_rate(input.notional_insurance_ppm)) refuse("el seguro teórico debe estar entre 0 % y 100 %");
    if (!within(input.transport_freight_minor, 0, most_money)) refuse("revisa el flete del documento de transporte");
}

optional<int64_t> check_item(const View& view, size_t number, ImportItemInput& item) {  // answers its product
    optional<int64_t> product;
    if (given(item.product_uid))
        product = found(view.row<int64_t>("SELECT id FROM products WHERE uid = ?1", item.product_uid),
                        fmt::format("el producto de la línea {}", number));
    if (trim(item.description).empty() || count_chars(item.description) > 300)
        refuse("línea {}: escribe la descripción del producto", number);
    if (!within(item.qty_milli, 1, most_milli)) refuse("línea {}: la cantidad debe ser mayor que cero", number);
    if (!within(item.unit_price_minor, 0, most_money)) refuse("línea {}: el precio no es válido", number);
    auto [least, most] = std::minmax({item.weight_g.value_or(0), item.volume_cm3.value_or(0)});
    if (least < 0) refuse("línea {}: peso y volumen no pueden ser negativos", number);
    if (most > 1'000'000'000) refuse("línea {}: revisa el peso y el volumen", number);
    if (!is_rate(item.duty_ppm)) refuse("línea {}: el arancel debe estar entre 0 % y 100 %", number);
    item.description = trim(item.description);
    item.hs_code = optional_text(item.hs_code, 20, "la partida arancelaria");
    return product;
}

void write_terms(Change& change, int64_t id, const CheckedImport& checked) {
    const ImportInput& input = checked.input;
    change.run(
        "UPDATE imports SET supplier_id = ?2, incoterm = ?3, incoterm_version = ?4, transport_mode = ?5,"
        " origin_country = ?6, origin_port = ?7, destination_port = ?8, currency_code = ?9, rate_e6 = ?10,"
        " purchase_date = ?11, production_eta = ?12, shipment_date = ?13, arrival_date = ?14,"
        " allocation_basis = ?15, vat_ppm = ?16, vat_recoverable = ?17, notional_insurance_ppm = ?18,"
        " transport_freight_minor = ?19, notes = ?20 WHERE id = ?1",
        id, checked.supplier_id, input.incoterm, checked.incoterm_version, input.transport_mode, input.origin_country,
        input.origin_port, input.destination_port, input.currency_code, input.rate_e6, input.purchase_date,
        input.production_eta, input.shipment_date, input.arrival_date, input.allocation_basis, input.vat_ppm,
        input.vat_recoverable, input.notional_insurance_ppm, input.transport_freight_minor, input.notes);
}

// A product keeps the unit cost that was estimated for it when the order was confirmed.
void replace_items(Change& change, int64_t id, const CheckedImport& checked, const vector<ImportLine>& before) {
    change.run("DELETE FROM import_items WHERE import_id = ?1", id);
    for (size_t i = 0; auto& item : checked.input.items) {
        auto product = checked.product_ids[i++];
        auto same = product ? std::ranges::find(before, product, &ImportLine::product_id) : before.end();
        change.run(
            "INSERT INTO import_items (import_id, product_id, description, qty_milli, unit_price_minor, weight_g,"
            " volume_cm3, duty_ppm, hs_code, estimated_unit_cost_e4)"
            " VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ?10)",
            id, product, item.description, item.qty_milli, item.unit_price_minor, item.weight_g, item.volume_cm3,
            item.duty_ppm, item.hs_code, same == before.end() ? nullopt : same->estimated_unit_cost_e4);
    }
}

ImportDetail create_import(Change& change, const optional<string>& eta) {
    ImportDetail import{};
    ImportHeader& header = import.header;
    header.uid = change.new_uid();
    header.number = change.number("IMP");
    header.id =
        change.insert("INSERT INTO imports (uid, number, eta, created_by, created_at) VALUES (?1, ?2, ?3, ?4, ?5)",
                      header.uid, header.number, eta, change.user().id, change.now);
    change.note("importacion.crear", "importacion", header.uid, header.number + " creada como cotización");
    return import;
}

}  // namespace

AllocationBasis read_allocation_basis(string_view text) {
    return require_choice<AllocationBasis>(text, "criterio de reparto no válido");
}

ImportDetail save_import(Change& change, const ImportInput& typed, const optional<string>& uid) {
    CheckedImport checked{typed};
    ImportInput& input = checked.input;
    check_dates(input);
    optional<ImportDetail> stored;
    if (given(uid)) stored = load_import(change, *uid);
    if (stored && !stored->editable)
        refuse("esta importación ya tiene mercadería recibida o está cerrada: solo puedes cambiar costos");
    check_terms(change, checked);
    if (input.items.empty() || input.items.size() > 500) refuse("agrega al menos un producto a la importación");
    for (size_t number = 0; auto& item : input.items) checked.product_ids.push_back(check_item(change, ++number, item));
    auto eta = optional_date("la fecha estimada de llegada", trimmed(input.eta));

    if (stored) {
        change.run("UPDATE imports SET updated_at = ?2 WHERE id = ?1", stored->header.id, change.now);
        if (eta) set_eta(change, stored->header.id, *eta);
        change.note("importacion.editar", "importacion", *uid, "Datos de la importación actualizados");
    } else {
        stored = create_import(change, eta);
    }
    write_terms(change, stored->header.id, checked);
    replace_items(change, stored->header.id, checked, stored->items);
    return import_within_range(change, stored->header.uid);
}

}  // namespace orvane
