// The suppliers' documents: registering one, paying it, voiding it.
#include "areas/business/profile.hpp"
#include "areas/purchases/purchases.hpp"
#include "areas/purchases/suppliers.hpp"
#include "areas/stock/movements.hpp"
#include "areas/stock/warehouses.hpp"
#include "base/date.hpp"
#include "base/money.hpp"
#include "base/seen.hpp"
#include "base/text.hpp"
#include "store/words.hpp"

#include <algorithm>

namespace orvane {
namespace {

// The document as it will be stored, once everything that the user typed has been checked.
struct CheckedPurchase {
    SupplierSummary supplier;
    string issue_date;
    optional<string> doc_kind, doc_number, notes;
    optional<PurchaseOrderDetail> order;
    optional<PurchaseDetail> guide;  // whose place it takes
    bool receives;                   // its goods enter the stock
    string due_date;
    PricedLines priced;
};

// Only the user can tell whether the supplier sent more, or his document is registered already.
void doubt_order(View& view, const CheckedPurchase& document, vector<string>& doubts) {
    if (!document.order) return;
    auto& number = document.order->summary.number;
    auto lines = order_lines(view, document.order->id);
    auto is_invoiced = [](const PurchaseOrderLine& line) { return line.invoiced_milli >= line.qty_milli; };
    if (std::ranges::all_of(lines, is_invoiced)) {
        doubts.push_back(fmt::format("la orden {} ya tiene registrado todo lo que pediste", number));
        return;
    }
    vector<string> beyond;
    for (auto& [line, product, amounts] : document.priced.lines)
        if (int64_t more_milli = charge(lines, line.product_uid, line.description, line.qty_milli); more_milli > 0)
            beyond.push_back(fmt::format("{} de {}", qty_text(more_milli), line.description));
    if (!beyond.empty())
        doubts.push_back(fmt::format("este documento cobra más de lo que faltaba registrar de la orden {}: {}", number,
                                     join(beyond, ", ")));
}

string products_of(const CheckedPurchase& document) {  // for json_each
    vector<int64_t> products;
    for (auto& [line, product, amounts] : document.priced.lines)
        if (product) products.push_back(product->id);
    return fmt::format("[{}]", fmt::join(products, ","));
}

// Without a number, or after its guide, a document could be one that is registered already.
void doubt_twin(View& view, const CheckedPurchase& document, vector<string>& doubts) {
    if (!doubts.empty()) return;
    auto twin = view.row<string>(
        "SELECT iif(guide, 'si es la factura de la guía de despacho ' || ifnull(supplier_doc_number || ' ', '') ||"
        "   '(' || number || '), regístrala desde esa guía',"
        "  'ya registraste ' || number || ' de este proveedor, con el mismo día y total')"
        " FROM (SELECT *, is_guide(supplier_doc_kind) AND NOT is_guide(?5) AS guide FROM counted_purchases"
        "  WHERE supplier_id = ?1 AND issue_date BETWEEN date(?3, '-60 days') AND ?3)"
        " WHERE guide AND id IN (SELECT purchase_id FROM purchase_items JOIN json_each(?6) ON product_id = value)"
        " OR total_minor = ?2 AND total_minor > 0"
        "  AND (guide OR issue_date = ?3 AND (supplier_doc_number IS NULL OR ?4 IS NULL)) ORDER BY id DESC LIMIT 1",
        document.supplier.id, document.priced.totals.total_minor, document.issue_date, document.doc_number,
        document.doc_kind, products_of(document));
    if (twin) doubts.push_back(*twin);
}

struct KnownCosts {
    string product_uid;
    int64_t usual;
    RECORD(product_uid, usual)

    int64_t last(View& view) const {
        auto prices = price_history(view, product_uid);
        return prices.empty() ? usual : prices[0].unit_price_minor;
    }
};

// A figure too many or too few makes a cost ten times another one, and one copied with its VAT a fifth dearer.
void doubt_costs(View& view, const CheckedPurchase& document, vector<string>& doubts) {
    if (!view.can("costos.ver")) return;
    constexpr int64_t far_off = 5, dearer_than_sold = 2;
    auto vat_ppm = vat_rate_ppm(view);
    for (auto& [line, product, amounts] : document.priced.lines) {
        int64_t cost = line.unit_price_minor;
        if (!product || cost == 0) continue;
        auto known =
            view.value<KnownCosts>("SELECT uid, (avg_cost_e4 + 5000) / 10000 FROM products WHERE id = ?1", product->id);
        int64_t usual = known.usual;
        string typed = fmt::format("anotas {} a {}", product->name, format_pesos(cost));
        if (usual > 0 && (cost / far_off >= usual || usual / far_off >= cost))
            doubts.push_back(fmt::format("{}, y hasta ahora te costaba {}", typed, format_pesos(usual)));
        else if (auto last = known.last(view);
                 vat_ppm && line.taxable && cost > last && without_vat(cost, *vat_ppm) == last)
            doubts.push_back(
                fmt::format("{}, que son los {} de antes más IVA: si ya lo trae, marca «Los costos incluyen IVA»",
                            typed, format_pesos(last)));
        else if (product->price_minor > 0 && cost / dearer_than_sold >= product->price_minor)
            doubts.push_back(fmt::format("{}, y lo vendes a {} sin IVA", typed, format_pesos(product->price_minor)));
    }
}

struct GuidedGoods {
    int64_t product_id, qty_milli;
    string name;
    RECORD(product_id, qty_milli, name)
};

// The stock is what the invoice says, and what came could be more.
void doubt_goods(View& view, const CheckedPurchase& document, vector<string>& doubts) {
    if (!document.guide || !document.guide->received_stock) return;
    for (auto& goods : view.rows<GuidedGoods>(
             "SELECT p.id, sum(i.qty_milli), p.name FROM purchase_items i JOIN products p ON p.id = i.product_id"
             " WHERE i.purchase_id = ?1 AND p.track_stock GROUP BY p.id ORDER BY min(i.line_no)",
             document.guide->id)) {
        int64_t charged_milli = 0;
        for (auto& [line, product, amounts] : document.priced.lines)
            if (id_of(product) == goods.product_id) charged_milli += line.qty_milli;
        if (charged_milli != goods.qty_milli)
            doubts.push_back(fmt::format("con la guía entraron {} de {}, y con esta factura quedan {}",
                                         qty_text(goods.qty_milli), goods.name, qty_text(charged_milli)));
    }
}

// Who copies costs that hold their VAT may take it off the lines to reach the document's total.
void doubt_credit(View& view, const CheckedPurchase& document, vector<string>& doubts) {
    auto& [net, exempt, discount, tax, total] = document.priced.totals;
    string kind = document.doc_kind.value_or("");
    if (vat_rate_ppm(view) && tax == 0 && total > 0 && sii_type_of(kind, 1, 0) == 33 && fold(kind).contains("factura"))
        doubts.push_back(
            "esta factura queda sin IVA, y pierdes su crédito fiscal: marca el IVA de sus líneas y, si sus"
            " costos ya lo traen, «Los costos incluyen IVA». Si es exenta, elige «Factura exenta»");
}

void doubt_names(View&, const CheckedPurchase& document, vector<string>& doubts) {
    if (document.receives) doubt_renamed(document.priced.lines, doubts);
}

void require_sure(View& view, const CheckedPurchase& document) {
    vector<string> doubts;
    for (auto* doubt : {doubt_order, doubt_twin, doubt_goods, doubt_names, doubt_credit, doubt_costs})
        doubt(view, document, doubts);
    ask_about(doubts);
}

CheckedPurchase check(Change& change, const PurchaseInput& input, const optional<PurchaseDetail>& guide) {
    CheckedPurchase document{find_supplier(change, input.supplier_uid)};
    document.guide = guide;
    document.receives = input.receive_stock;
    document.issue_date = require_date("la fecha del documento", input.issue_date);
    document.doc_kind = optional_text(input.doc_kind, 60, "el tipo de documento");
    document.doc_number = optional_text(input.doc_number, 40, "el número del documento");
    document.notes = optional_text(input.notes, 2000, "las notas");
    if (given(input.order_uid)) {
        document.order = find_order(change, *input.order_uid);
        auto status = document.order->summary.status;
        if (document.order->supplier_id != document.supplier.id) refuse("la orden de compra es de otro proveedor");
        if (status == OrderStatus::borrador || status == OrderStatus::anulada)
            refuse("la orden de compra no está emitida: {}", state_told(change, document.order->summary));
        if (input.receive_stock) refuse("la mercadería de una orden de compra se recibe desde la orden");
    }
    if (input.paid_method) change.require("dinero.registrar");
    document.due_date = given(input.due_date)
                            ? require_date("el vencimiento", *input.due_date, agreed_years)
                            : add_days(document.issue_date, int(document.supplier.payment_terms_days));
    if (document.due_date < document.issue_date) refuse("el vencimiento no puede ser anterior al documento");
    document.priced =
        price_buy_lines(change, input.lines, is_boleta(document.doc_kind.value_or("")), input.receive_stock);
    if (hides_vat(document.doc_kind.value_or(""), document.priced.totals.tax_minor))
        refuse("un documento exento no lleva IVA: desmarca el IVA de sus líneas o elige «Factura»");
    // A document without kind or number cannot be told from another one.
    if (change.value<bool>("SELECT EXISTS (SELECT 1 FROM purchases"
                           " WHERE supplier_id = ?1 AND supplier_doc_kind = ?2"
                           " AND ltrim(supplier_doc_number, '0') = ltrim(?3, '0'))",
                           document.supplier.id, document.doc_kind, document.doc_number))
        refuse("ya registraste ese documento de este proveedor");
    if (!input.confirmed) require_sure(change, document);
    return document;
}

int64_t store(Change& change, const CheckedPurchase& document, const string& uid, const string& number) {
    auto& totals = document.priced.totals;
    optional<int64_t> order_id;
    if (document.order) order_id = document.order->id;
    int64_t id = change.insert(
        "INSERT INTO purchases (uid, number, supplier_id, supplier_doc_kind, supplier_doc_number, purchase_order_id,"
        " issue_date, due_date, status, net_minor, exempt_minor, tax_minor, total_minor, notes, created_by, created_at)"
        " VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, 'registrada', ?9, ?10, ?11, ?12, ?13, ?14, ?15)",
        uid, number, document.supplier.id, document.doc_kind, document.doc_number, order_id, document.issue_date,
        document.due_date, totals.net_minor, totals.exempt_minor, totals.tax_minor, totals.total_minor, document.notes,
        change.user().id, change.now);
    for (int64_t line_no = 0; auto& [line, product, amounts] : document.priced.lines)
        change.run(
            "INSERT INTO purchase_items (purchase_id, line_no, product_id, description, qty_milli, unit_price_minor,"
            " taxable, net_minor, gross_price_minor) VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9)",
            id, ++line_no, id_of(product), line.description, line.qty_milli, line.unit_price_minor, line.taxable,
            amounts.net_minor, line.gross_price_minor);
    return id;
}

// Two lines of one name are one product. What is received tells its cost itself.
string product_named(Change& change, const BuyLineInput& line, bool boleta, bool received) {
    change.require("productos.editar");
    if (auto there = goods_named(change, line.description)) return *there;
    NewProduct product{.name = trim(line.description), .kind = "producto", .price_minor = 0};
    if (!received) product.cost_minor = line.unit_cost_minor;
    product.taxable = line.taxable || boleta;
    return add_product(change, product).uid;
}

void void_receipt(Change& change, int64_t id) {
    change.run("UPDATE receipts SET status = 'anulada' WHERE id = ?1", id);
}

// The voided purchase that this one corrects: the user said so, or it has the same document.
optional<int64_t> find_replaced(const View& view, const PurchaseInput& input, const CheckedPurchase& document) {
    return view.row<int64_t>(
        "SELECT id FROM purchases WHERE status = 'anulada' AND (uid = ?1 OR (supplier_id = ?2 AND"
        " supplier_doc_kind = ?3 AND ltrim(supplier_doc_number, '0') = ltrim(?4, '0') ||"
        " ' (anulado ' || number || ')'))"
        " ORDER BY uid IS ?1 DESC, id DESC LIMIT 1",
        input.replaces_uid, document.supplier.id, document.doc_kind, document.doc_number);
}

optional<int64_t> first_movement(const View& view, int64_t purchase_id) {
    return view.row<int64_t>(
        "SELECT ifnull(in_place_of, m.id) FROM document_links l JOIN stock_movements m ON m.source_id = l.target_id"
        " WHERE l.source_type = 'COM' AND l.source_id = ?1 AND l.target_type = 'REC' AND m.source_type = 'REC'"
        " ORDER BY m.id LIMIT 1",
        purchase_id);
}

optional<Mistaken> mistaken_receipt(const View& view, const optional<int64_t>& replaced, const string& date) {
    return view.row<Mistaken>(
        "SELECT l.target_type, l.target_id, c.issue_date = ?2 FROM purchases c"
        " JOIN document_links l ON l.source_type = 'COM' AND l.source_id = c.id AND l.target_type = 'REC'"
        " WHERE c.id = ?1",
        replaced, date);
}

// What was counted since may have come after that, whatever day its document has.
string arrival_day(Change& change, vector<ReceivedLine>& goods, const string& date, const optional<Mistaken>& mistaken,
                   const optional<bool>& count_holds) {
    int64_t warehouse = default_warehouse(change);
    vector<StockMovement> unknown;
    for (auto& line : goods) {
        StockMovement arriving{line.product_id, warehouse, line.qty_milli, date, "entrada"};
        if (auto anew = mistaken ? moved_anew(change, arriving, *mistaken) : nullopt)
            line.date = anew->date, line.corrects = anew->corrects;
        else unknown.push_back(arriving);
    }
    return counted_as_moved(change, unknown, count_holds).value_or(true) ? date : change.today;
}

// When none of the goods keeps stock, the receipt stands voided and there is none to tell.
optional<Receipt> receive(Change& change, const CheckedPurchase& document, int64_t purchase_id,
                          const optional<int64_t>& replaced, const string& date, const optional<bool>& count_holds) {
    vector<ReceivedLine> goods;
    for (auto& [line, product, amounts] : document.priced.lines)
        if (product && product->track_stock)
            goods.push_back(
                {product->id, line.qty_milli,
                 bought_cost_e4({line.qty_milli, line.unit_price_minor, line.gross_price_minor, amounts.net_minor})});
    auto in_place_of = replaced ? first_movement(change, *replaced) : nullopt;
    string day = arrival_day(change, goods, date, mistaken_receipt(change, replaced, date), count_holds);
    Receipt receipt = receive_goods(change, {document.supplier.id, {}, {}, in_place_of}, day, goods);
    if (goods.empty()) {
        void_receipt(change, receipt.id);
        return nullopt;
    }
    link_documents(change, {"COM", purchase_id}, {"REC", receipt.id}, "origina");
    return receipt;
}

void set_paid(Change& change, int64_t purchase_id, int64_t paid_minor, int64_t total_minor) {
    change.run("UPDATE purchases SET paid_minor = ?2, payment_state = ?3 WHERE id = ?1", purchase_id, paid_minor,
               payment_state(paid_minor, total_minor));
}

void take_back_goods(Change& change, const PurchaseDetail& purchase, const optional<bool>& count_holds) {
    auto receipt = change.row<int64_t>(
        "SELECT r.id FROM document_links l JOIN receipts r ON r.id = l.target_id"
        " WHERE l.source_type = 'COM' AND l.source_id = ?1 AND l.target_type = 'REC' AND l.relation = 'origina'"
        " AND r.status = 'confirmada'",
        purchase.id);
    if (!receipt) return;
    void_receipt(change, *receipt);
    Sales recosted = take_back_receipt(change, *receipt, "Anulación de " + purchase.summary.number, count_holds);
    change.note("compra.anular", "compra", purchase.summary.uid,
                "Mercadería retirada del stock" + recosted_text(recosted));
}

// Answers how many payments were voided with it.
int64_t annul(Change& change, const PurchaseDetail& purchase, const string& reason, const optional<bool>& count_holds) {
    change.note("compra.anular", "compra", purchase.summary.uid, "Anulado: " + reason, reason);
    take_back_goods(change, purchase, count_holds);
    int64_t payments = void_payable(change, "COM", purchase.id, "Compra anulada: " + reason);
    // The supplier's document can be registered again, so the voided one gives its number free.
    change.run(
        "UPDATE purchases SET status = 'anulada', void_reason = ?2,"
        " supplier_doc_number = supplier_doc_number || ' (anulado ' || number || ')' WHERE id = ?1",
        purchase.id, reason);
    if (purchase.order_uid) follow_charged_costs(change, find_order(change, *purchase.order_uid).id);
    return payments;
}

// An invoice takes the place of the guide with which its goods came, and they stay.
optional<PurchaseDetail> take_guide(Change& change, PurchaseInput& invoice) {
    if (!given(invoice.replaces_uid)) return nullopt;
    PurchaseDetail guide = find_purchase(change, *invoice.replaces_uid);
    if (guide.summary.status == PurchaseStatus::anulada) return nullopt;
    if (!is_guide(guide.summary.doc_kind.value_or(""))) refuse("anula el documento antes de registrarlo de nuevo");
    invoice.receive_stock |= guide.received_stock;
    annul(change, guide,
          "Reemplazada por " + trim(invoice.doc_kind.value_or("su factura") + " " + invoice.doc_number.value_or("")),
          true);
    return guide;
}

}  // namespace

void doubt_renamed(const vector<PricedLine>& lines, vector<string>& doubts) {
    for (auto& [line, product, amounts] : lines)
        if (product && product->track_stock && fold(line.description) != fold(product->name))
            doubts.push_back(fmt::format("«{}» entra al stock de {}: si es otro producto, elígelo o créalo en su línea",
                                         line.description, product->name));
}

void ask_about(const vector<string>& doubts) {
    if (!doubts.empty()) throw Error("por_confirmar", join(doubts, "; además, "));
}

PricedLines price_buy_lines(Change& change, const vector<BuyLineInput>& bought, bool boleta, bool received) {
    vector<LineInput> lines;
    for (auto& line : bought)
        lines.push_back({line.creates_product ? product_named(change, line, boleta, received) : line.product_uid,
                         line.description, line.qty_milli, line.unit_cost_minor, 0, line.taxable,
                         line.gross_cost_minor});
    return price_lines(change, lines, "el costo");
}

PurchaseDetail register_purchase(Change& change, const PurchaseInput& given) {
    if (given.receive_stock) change.require("compras.recibir");
    PurchaseInput input = given;
    auto guide = take_guide(change, input);
    CheckedPurchase document = check(change, input, guide);
    int64_t total = document.priced.totals.total_minor;
    string uid = change.new_uid(), number = change.number("COM");
    int64_t id = store(change, document, uid, number);
    auto note = [&](const string& text) { change.note("compra.registrar", "compra", uid, text); };

    if (auto& order = document.order) {
        link_documents(change, {"OC", order->id}, {"COM", id}, "origina");
        change.note("oc.documento", "orden_compra", order->summary.uid,
                    fmt::format("Documento de compra {} registrado", number));
    }
    string label = "Registrado";
    if (document.doc_kind) label += " " + *document.doc_kind;
    if (document.doc_number) label += " Nº " + *document.doc_number;
    note(label);
    if (document.order) {
        Sales recosted = follow_charged_costs(change, document.order->id);
        note("Asociado a la orden " + document.order->summary.number + recosted_text(recosted));
    }
    auto replaced = find_replaced(change, input, document);
    if (replaced) {
        link_documents(change, {"COM", id}, {"COM", *replaced}, "referencia");
        change.run(
            "UPDATE purchases SET purchase_kind = old.purchase_kind FROM purchases old"
            " WHERE purchases.id = ?1 AND old.id = ?2",
            id, replaced);
        note("Toma el lugar de " + change.value<string>("SELECT number FROM purchases WHERE id = ?1", replaced));
    }
    if (input.receive_stock)
        if (auto receipt = receive(change, document, id, replaced,
                                   guide ? guide->summary.issue_date : document.issue_date, input.count_holds))
            note(fmt::format("Mercadería ingresada a bodega ({}): stock y costo promedio actualizados{}",
                             receipt->number, recosted_text(receipt->recosted)));
    int64_t kept = replaced ? input.keeps_minor : 0;
    if (total > 0) {
        int64_t payable = open_payable(change, {"COM", id, document.supplier.id, document.due_date, total});
        if (kept > 0) {
            auto payments = payments_made(change, "COM", *replaced, true);
            if (!guide)
                follow_day(payments, change.value<string>("SELECT issue_date FROM purchases WHERE id = ?1", replaced),
                           document.issue_date);
            int64_t settled =
                settled_by(kept, paid_beyond(change, NewPayment::payable, document.supplier.id, payments), total);
            keep_payments(change, payments, kept, {NewPayment::payable, payable, document.supplier.id}, settled);
            set_paid(change, id, settled, total);
            note(fmt::format("Conserva lo que ya habías pagado: {}", format_pesos(kept)));
        } else if (input.paid_method) {
            string paid_on = optional_date("la fecha del pago", input.paid_on).value_or(document.issue_date);
            auto payment = record_payment(change, {NewPayment::payable, payable, document.supplier.id, total,
                                                   *input.paid_method, paid_on, input.paid_account_uid});
            set_paid(change, id, total, total);
            note(fmt::format("Pagado al contado ({}) · {}", payment_method_label(payment.method), payment.number));
        } else {
            note(fmt::format("Queda en Dinero que debes (vence {})", document.due_date));
        }
    } else {
        if (kept > 0) refuse("un documento de $0 no conserva lo que habías pagado");
        set_paid(change, id, 0, 0);
    }
    return purchase_detail(change, uid);
}

void classify_purchase(Change& change, const string& uid, const string& kind) {
    change.run("UPDATE purchases SET purchase_kind = ?2 WHERE uid = ?1", uid, kind);
}

int64_t record_purchase_payment(Change& change, const string& uid, int64_t amount_minor, const string& method,
                                const string& date, const optional<string>& account_uid,
                                const optional<int64_t>& seen_minor) {
    change.require("dinero.registrar");
    PurchaseDetail purchase = find_purchase(change, uid);
    if (purchase.summary.status != PurchaseStatus::registrada)
        refuse("solo se pagan documentos registrados: {}",
               what_became(change, purchase.summary.number, "fue anulado", "compra", uid, "compra.anular"));
    int64_t total = purchase.summary.total_minor, paid = purchase.summary.paid_minor;
    require_seen("el saldo", total - paid, seen_minor, format_pesos);
    if (amount_minor < 1) refuse("el monto debe ser mayor que cero");
    if (amount_minor > total - paid)
        refuse(
            "el pago supera el saldo pendiente: anota lo que pagaste de más como traspaso hacia «Pagos de más a"
            " proveedores»");
    string paid_on = require_date("la fecha del pago", date);
    auto payable = unpaid_payable(change, "COM", purchase.id);
    if (!payable) refuse("el documento no tiene saldo por pagar");

    auto payment = record_payment(
        change, {NewPayment::payable, *payable, purchase.supplier_id, amount_minor, method, paid_on, account_uid});
    set_paid(change, purchase.id, paid + amount_minor, total);
    change.note("compra.pagar", "compra", uid,
                fmt::format("{} al proveedor ({}) · {}", amount_minor == total - paid ? "Pago final" : "Abono",
                            payment_method_label(payment.method), payment.number));
    return payment.id;
}

PurchaseDetail pay_purchase(Change& change, const string& uid, int64_t amount_minor, const string& method,
                            const string& date, const optional<string>& account_uid,
                            const optional<int64_t>& seen_minor) {
    record_purchase_payment(change, uid, amount_minor, method, date, account_uid, seen_minor);
    return purchase_detail(change, uid);
}

PurchaseDetail void_purchase_payment(Change& change, const string& uid, const string& number,
                                     const string& given_reason) {
    string reason = require_void_reason(given_reason);
    PurchaseDetail purchase = find_purchase(change, uid);
    auto [owed_minor, told] = void_payment(change, payments_made(change, "COM", purchase.id), number, reason);
    set_paid(change, purchase.id, purchase.summary.paid_minor - owed_minor, purchase.summary.total_minor);
    change.note("pago.anular", "compra", uid, told, reason);
    return purchase_detail(change, uid);
}

PurchaseDetail void_purchase(Change& change, const string& uid, const string& given_reason,
                             const optional<int64_t>& seen_minor, const optional<bool>& count_holds) {
    string reason = require_void_reason(given_reason);
    PurchaseDetail purchase = find_purchase(change, uid);
    if (purchase.summary.status == PurchaseStatus::anulada) refuse("el documento ya está anulado");
    require_seen("el saldo", purchase.summary.total_minor - purchase.summary.paid_minor, seen_minor, format_pesos);

    if (annul(change, purchase, reason, count_holds) > 0)
        change.note("compra.anular", "compra", uid, "Pagos anulados: si pagaste, pide la devolución al proveedor");
    return purchase_detail(change, uid);
}

}  // namespace orvane
