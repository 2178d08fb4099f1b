#include "areas/catalog/reference_kinds.hpp"
#include "areas/sales/sales.hpp"
#include "base/date.hpp"
#include "base/rut.hpp"
#include "base/text.hpp"

#include <algorithm>

namespace orvane {
namespace {

const vector<string> payment_forms = {"efectivo", "tarjeta", "transferencia", "credito", "cheque", "otro"};

void check_credit(SaleTerms& checked, const SaleTerms& terms, const string& issue_date) {
    int64_t days = terms.credit_days.value_or(30);
    if (days < 1 || days > 365) refuse("los días de crédito van de 1 a 365");
    checked.credit_days = days;
    checked.due_date =
        given(terms.due_date) ? require_date("el vencimiento", *terms.due_date) : add_days(issue_date, int(days));
    if (*checked.due_date < issue_date) refuse("el vencimiento no puede ser anterior al documento");
}

// Only what belongs to the chosen form of payment is kept.
SaleTerms check_payment(const SaleTerms& terms, const string& issue_date) {
    SaleTerms checked;
    checked.payment = lower(trim(terms.payment));
    const string& form = checked.payment;
    if (form.empty()) return checked;
    if (!std::ranges::count(payment_forms, form)) refuse("forma de pago no válida");
    if (form == "tarjeta") checked.card = terms.card == "credito" ? "credito" : "debito";
    if (form == "credito") check_credit(checked, terms, issue_date);
    if (form == "transferencia")
        checked.transfer_date = optional_date("la fecha de la transferencia", terms.transfer_date);
    if (form == "transferencia" || form == "cheque") checked.bank = optional_text(terms.bank, 80, "el banco");
    if (form != "efectivo" && form != "credito")
        checked.operation = optional_text(terms.operation, 60, "el número de operación");
    return checked;
}

string check_kind(const string& kind) {
    if (std::ranges::any_of(builtin_reference_kinds, [&](auto& builtin) { return kind == builtin.code; })) return kind;
    return "C:" + require_text(kind.starts_with("C:") ? kind.substr(2) : "", 40, "tipo de referencia no válido");
}

vector<SaleReference> check_references(const vector<SaleReference>& references) {
    if (references.size() > 20) refuse("un documento admite hasta 20 referencias");
    vector<SaleReference> checked;
    for (auto& reference : references) {
        string folio = trim(reference.folio);
        if (folio.empty() && !given(reference.date)) continue;  // a row that the user left empty
        string kind = check_kind(reference.kind);
        if (folio.empty() || count_chars(folio) > 40)
            refuse("cada referencia necesita su número o folio (hasta 40 caracteres)");
        checked.push_back({kind, folio, optional_date("la fecha de la referencia", reference.date),
                           optional_text(reference.note, 120, "el detalle de la referencia")});
    }
    return checked;
}

optional<string> check_rut(const optional<string>& rut) {
    return trimmed(rut) ? optional(require_rut("RUT del receptor", *rut).text()) : nullopt;
}

optional<Receiver> check_receiver(const Receiver& receiver) {
    Receiver checked{
        check_rut(receiver.rut),
        optional_text(receiver.name, 200, "la razón social"),
        optional_text(receiver.trade_name, 200, "el nombre de fantasía"),
        optional_text(receiver.activity, 200, "el giro"),
        optional_text(receiver.address, 200, "la dirección"),
        optional_text(receiver.commune, 80, "la comuna"),
        optional_text(receiver.city, 80, "la ciudad"),
        optional_text(receiver.region, 80, "la región"),
        optional_text(receiver.email, 254, "el correo"),
        optional_text(receiver.phone, 40, "el teléfono"),
        optional_text(receiver.contact, 120, "el contacto"),
    };
    return to_json(checked) == to_json(Receiver()) ? nullopt : optional(checked);
}

}  // namespace

SaleTerms check_terms(const SaleTerms& terms, const string& issue_date) {
    SaleTerms checked = check_payment(terms, issue_date);
    checked.references = check_references(terms.references);
    if (terms.receiver) checked.receiver = check_receiver(*terms.receiver);
    return checked;
}

}  // namespace orvane
