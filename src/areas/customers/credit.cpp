#include "areas/customers/credit.hpp"

#include "areas/customers/customers.hpp"
#include "areas/documents/attachments.hpp"
#include "base/date.hpp"
#include "base/money.hpp"
#include "base/text.hpp"

#include <algorithm>

namespace orvane {
namespace {

struct StoredDoc {
    string kind, status;
    optional<string> attachment_uid, file_name, issued_on, verified_on, note;
    RECORD(kind, status, attachment_uid, file_name, issued_on, verified_on, note)
};

struct Debt {
    int64_t total_minor, overdue_minor;
    RECORD(total_minor, overdue_minor)
};

// An archived file is no longer shown, though its document stays.
constexpr const char* stored_docs =
    "SELECT d.kind, d.status, a.uid, a.file_name, d.issued_on, d.verified_on, d.note FROM customer_credit_docs d"
    " LEFT JOIN attachments a ON a.id = d.attachment_id AND a.archived_at IS NULL WHERE d.customer_id = ?1";

constexpr const char* customer_debt =
    "SELECT coalesce(sum(r.amount_minor - r.paid_minor), 0),"
    " coalesce(sum(r.amount_minor - r.paid_minor) FILTER (WHERE r.due_date < ?2), 0)"
    " FROM receivables r WHERE r.customer_id = ?1 AND r.status = 'abierta'";

const CreditDocKind& find_kind(const string& kind) {
    auto known = std::ranges::find(credit_doc_kinds, kind, &CreditDocKind::kind);
    if (known == credit_doc_kinds.end()) refuse("tipo de documento no válido");
    return *known;
}

// One entry for each kind, also where nothing is stored yet.
vector<CreditDocStatus> documents(const View& view, int64_t customer_id) {
    auto stored = view.rows<StoredDoc>(stored_docs, customer_id);
    vector<CreditDocStatus> docs;
    for (auto& kind : credit_doc_kinds) {
        CreditDocStatus doc{kind.kind,     kind.label,        kind.source,    kind.verify,
                            kind.look_for, kind.company_only, kind.fresh_days};
        if (auto row = std::ranges::find(stored, kind.kind, &StoredDoc::kind); row != stored.end()) {
            doc.status = row->status;
            doc.attachment_uid = row->attachment_uid;
            doc.file_name = row->file_name;
            doc.issued_on = row->issued_on;
            doc.verified_on = row->verified_on;
            doc.note = row->note;
            doc.stale =
                kind.fresh_days > 0 && row->issued_on && days_between(*row->issued_on, view.today) > kind.fresh_days;
        }
        docs.push_back(std::move(doc));
    }
    return docs;
}

vector<string> advice(const CustomerCredit& credit, const vector<const CreditDocStatus*>& applicable) {
    vector<string> texts;
    auto say = [&](bool holds, const string& text) {
        if (holds) texts.push_back(text);
    };
    auto say_of = [&](string_view what, auto holds) {
        vector<string> labels;
        for (auto* doc : applicable)
            if (holds(*doc)) labels.push_back(doc->label);
        say(!labels.empty(), fmt::format("{}: {}.", what, join(labels, ", ")));
    };
    say(credit.overdue_minor > 0,
        fmt::format("Tiene {} vencidos: pídele que se ponga al día antes de darle más crédito.",
                    format_pesos(credit.overdue_minor)));
    if (credit.enabled) {
        int64_t available = credit.available_minor.value_or(0);
        say(available < 0, fmt::format("Debe {} más que su cupo: véndele al contado hasta que baje la deuda.",
                                       format_pesos(-available)));
        say(!credit.limit_minor, "Ponle un cupo para saber hasta cuánto puede deberte.");
        say(credit.days == 0, "Fija los días de crédito: así acuerdan desde el principio cuándo te paga.");
        say(credit.docs_ready == 0,
            "Parte con un cupo bajo y un plazo corto, y súbelos cuando veas que paga a tiempo.");
    }
    say_of("Verifica antes de confiarte", [](auto& doc) { return doc.status == "recibido"; });
    say_of("Conviene actualizar", [](auto& doc) { return doc.stale; });
    return texts;
}

CustomerCredit credit_of(const View& view, const CustomerSummary& customer) {
    auto& terms = customer.details;
    Debt debt = view.value<Debt>(customer_debt, customer.id, view.today);
    CustomerCredit credit{terms.credit_enabled,    terms.payment_terms_days, terms.credit_limit_minor,
                          terms.credit_conditions, debt.total_minor,         debt.overdue_minor};
    if (credit.limit_minor) credit.available_minor = *credit.limit_minor - credit.debt_minor;
    credit.docs = documents(view, customer.id);

    vector<const CreditDocStatus*> applicable;
    for (auto& doc : credit.docs)
        if (doc.status != "no_aplica" && (!doc.company_only || terms.kind == "empresa")) applicable.push_back(&doc);
    credit.docs_applicable = int64_t(applicable.size());
    credit.docs_ready = std::ranges::count_if(
        applicable, [](auto* doc) { return doc->status == "recibido" || doc->status == "verificado"; });
    credit.advice = advice(credit, applicable);
    return credit;
}

string status_text(const string& status) {
    if (status == "no_aplica") return "no aplica";
    if (status != "pendiente" && status != "recibido" && status != "verificado")
        refuse("estado del documento no válido");
    return status;
}

optional<int64_t> attachment_id(const View& view, const optional<string>& uid) {
    auto wanted = trimmed(uid);
    if (!wanted) return nullopt;
    string one = "SELECT a.id FROM attachments a WHERE a.uid = ?1 AND " + visible_attachments(view);
    return found(view.row<int64_t>(one, wanted), "el documento adjunto");
}

// For whoever may see what he owes.
CustomerSummary find_debtor(const View& view, const string& uid) {
    view.require("clientes.ver");
    view.require("ventas.ver");
    return find_customer(view, uid);
}

}  // namespace

CustomerCredit customer_credit(View& view, const string& uid) { return credit_of(view, find_debtor(view, uid)); }

CustomerCredit save_credit_doc(Change& change, const string& uid, const string& kind, const CreditDocInput& input) {
    int64_t customer_id = find_debtor(change, uid).id;
    auto& label = find_kind(kind).label;
    string status = status_text(input.status);
    auto attachment = attachment_id(change, input.attachment_uid);
    auto issued_on = optional_date("la fecha del documento", trimmed(input.issued_on));
    auto verified_on = optional_date("la fecha de verificación", trimmed(input.verified_on));
    string note = trim(input.note.value_or(""));
    if (count_chars(note) > 1000) refuse("la nota admite hasta 1.000 caracteres");

    change.run(
        "INSERT INTO customer_credit_docs (customer_id, kind, status, attachment_id, issued_on, verified_on,"
        " note, updated_at) VALUES (?1, ?2, ?3, ?4, ?5, ?6, nullif(?7, ''), ?8)"
        " ON CONFLICT (customer_id, kind) DO UPDATE SET status = excluded.status,"
        " attachment_id = excluded.attachment_id, issued_on = excluded.issued_on, verified_on = excluded.verified_on,"
        " note = excluded.note, updated_at = excluded.updated_at",
        customer_id, kind, input.status, attachment, issued_on, verified_on, note, change.now);
    if (attachment)  // so that the file also stands among the customer's documents
        link_attachment(change, *attachment, "cliente", customer_id);
    change.note("cliente.credito", "cliente", uid, label + ": " + status);
    return customer_credit(change, uid);
}

}  // namespace orvane
