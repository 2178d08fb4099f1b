#include "areas/customers/customers.hpp"

#include "base/limits.hpp"
#include "base/rut.hpp"
#include "base/text.hpp"
#include "store/search.hpp"

namespace orvane {
namespace {

constexpr int64_t most_found = 200;

const string select_customer =
    "SELECT c.id, c.uid, c.rut, c.name, c.email, c.phone, c.created_at, c.kind, c.trade_name, c.business_activity,"
    " c.address, c.commune, c.city, c.region, c.contact_name, c.invoice_email, c.payment_terms_days,"
    " c.credit_limit_minor, c.notes, c.credit_enabled, c.credit_conditions, c.preferred FROM customers c ";

const string matching = "JOIN customers_fts f ON f.rowid = c.id WHERE customers_fts MATCH ?1 AND c.archived_at IS NULL";

// The average counts the days on which he bought: two sales of one day are one visit.
constexpr const char* customer_sales =
    "SELECT count(*), coalesce(sum(total_minor), 0), coalesce(sum(total_minor - paid_minor), 0), max(issue_date),"
    " CASE WHEN count(DISTINCT issue_date) > 1 THEN CAST(round("
    "  (julianday(max(issue_date)) - julianday(min(issue_date))) / (count(DISTINCT issue_date) - 1)) AS INTEGER) END"
    " FROM live_sales WHERE customer_id = ?1";

constexpr const char* recent_sales = "SELECT " SALE_ROW_COLUMNS SALE_ROW_TABLES("live_sales")
                                     " WHERE s.customer_id = ?1"
                                     " ORDER BY s.issue_date DESC, s.id DESC LIMIT 8";

void require_at_sign(const optional<string>& email, string_view label) {
    if (email && email->find('@') == string::npos) refuse("{} no tiene un formato válido", label);
}

// The form as it is stored.
NewCustomer checked(const NewCustomer& input) {
    NewCustomer customer = input;
    auto& details = customer.details;
    auto limit = [](optional<string>& text, size_t most, string_view label) {
        text = optional_text(text, most, label);
    };

    customer.name = require_name(input.name);
    customer.rut = optional_rut(input.rut);
    limit(customer.email, 254, "el correo");
    require_at_sign(customer.email, "el correo");
    limit(customer.phone, 40, "el teléfono");

    limit(details.trade_name, 200, "el nombre de fantasía");
    limit(details.business_activity, 200, "el giro");
    limit(details.address, 200, "la dirección");
    limit(details.commune, 80, "la comuna");
    limit(details.city, 80, "la ciudad");
    limit(details.region, 80, "la región");
    limit(details.contact_name, 120, "el contacto");
    limit(details.invoice_email, 254, "el correo para facturas");
    require_at_sign(details.invoice_email, "el correo para facturas");
    if (!within(details.payment_terms_days, 0, 365)) refuse("los días de crédito van de 0 a 365");
    if (!within(details.credit_limit_minor, 0, most_money)) refuse("el cupo de crédito no es válido");
    limit(details.notes, 2000, "las notas");
    details.credit_conditions = trimmed(details.credit_conditions);
    if (count_chars(details.credit_conditions.value_or("")) > 2000)
        refuse("las condiciones del crédito admiten hasta 2.000 caracteres");
    if (details.kind != "empresa") details.kind = "persona";
    return customer;
}

// Every field is replaced: what the form leaves out is cleared.
void store(Change& change, const string& uid, const NewCustomer& customer) {
    auto& details = customer.details;
    change.run(
        "UPDATE customers SET name = ?2, rut = ?3, email = ?4, phone = ?5, kind = ?6, trade_name = ?7,"
        " business_activity = ?8, address = ?9, commune = ?10, city = ?11, region = ?12, contact_name = ?13,"
        " invoice_email = ?14, payment_terms_days = ?15, credit_limit_minor = ?16, notes = ?17,"
        " credit_enabled = ?18, credit_conditions = ?19, preferred = ?20 WHERE uid = ?1",
        uid, customer.name, customer.rut, customer.email, customer.phone, details.kind, details.trade_name,
        details.business_activity, details.address, details.commune, details.city, details.region, details.contact_name,
        details.invoice_email, details.payment_terms_days, details.credit_limit_minor, details.notes,
        details.credit_enabled, details.credit_conditions, details.preferred);
}

}  // namespace

CustomerSummary find_customer(const View& view, const string& uid) {
    return found(view.row<CustomerSummary>(select_customer + "WHERE c.uid = ?1", uid), "el cliente");
}

vector<CustomerSummary> search_customers(View& view, const string& query, optional<int64_t> limit,
                                         const optional<Stretch>& stretch) {
    auto terms = fts_match_party(query);
    if (!terms) {
        auto [from, count] = stretch.value_or(Stretch{0, limit.value_or(-1)});
        return view.rows<CustomerSummary>(
            select_customer + "WHERE c.archived_at IS NULL ORDER BY c.id LIMIT ?1 OFFSET ?2", count, from);
    }
    auto [from, count] = stretch.value_or(Stretch{0, std::min(limit.value_or(most_found), most_found)});
    return view.rows<CustomerSummary>(select_customer + matching + " ORDER BY f.rank, c.id LIMIT ?2 OFFSET ?3", *terms,
                                      count, from);
}

int64_t count_customers(View& view, const string& query) {
    if (auto terms = fts_match_party(query))
        return view.value<int64_t>("SELECT count(*) FROM customers c " + matching, *terms);
    return view.value<int64_t>("SELECT count(*) FROM customers WHERE archived_at IS NULL");
}

CustomerCard customer_card(View& view, const string& uid) {
    CustomerCard card{find_customer(view, uid)};
    if (view.can("ventas.ver")) {
        card.sales = view.value<CustomerSales>(customer_sales, card.customer.id);
        card.recent = view.rows<SaleListRow>(recent_sales, card.customer.id);
    }
    return card;
}

CustomerSummary add_customer(Change& change, const NewCustomer& input) {
    NewCustomer customer = checked(input);
    string uid = change.new_uid();
    change.run("INSERT INTO customers (uid, name, created_at) VALUES (?1, ?2, ?3)", uid, customer.name, change.now);
    store(change, uid, customer);
    auto stored = find_customer(change, uid);
    change.audit("cliente.crear", "cliente", uid, {}, to_json(stored));
    return stored;
}

CustomerSummary update_customer(Change& change, const string& uid, const NewCustomer& input) {
    auto before = find_customer(change, uid);
    store(change, uid, checked(input));
    auto after = find_customer(change, uid);
    change.audit("cliente.editar", "cliente", uid, to_json(before), to_json(after));
    return after;
}

}  // namespace orvane
