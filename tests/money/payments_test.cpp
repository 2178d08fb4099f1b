#include "areas/money/payments.hpp"
#include "support.hpp"

namespace orvane {
namespace {

TEST(Payments, ReadTheMethodAsThePageNamesIt) {
    for (auto& [text, method] : map<string, string>{
             {"Efectivo", "efectivo"},
             {" EFECTIVO en caja ", "efectivo"},
             {"Transferencia bancaria", "transferencia"},
             {"Tarjeta de débito", "debito"},
             {"TARJETA DE DÉBITO", "debito"},
             {"Tarjeta de crédito", "credito"},
             {"crédito o debito", "debito"},
             {"Cheque al día", "cheque"},
             {"pago en efectivo", "otro"},
             {"tarjeta", "otro"},
             {"", "otro"},
         })
        EXPECT_EQ(parse_payment_method(text), method) << text;
    for (string label : {"Efectivo", "Transferencia", "Tarjeta de débito", "Tarjeta de crédito", "Cheque", "Otro"})
        EXPECT_EQ(payment_method_label(parse_payment_method(label)), label);
}

struct Paying : TestBusiness {
    Paying() {
        make_up(
            "INSERT INTO sales (uid, doc_type, number, issue_date, created_at)"
            " VALUES ('v', 'VEN', 'VEN-1', '2025-03-01', '');"
            "INSERT INTO receivables (sale_id, due_date, amount_minor) VALUES (1, '2025-03-01', 1000);");
    }
    void accounts(string_view kinds) {  // "banco caja*": with a star it is archived
        make_up(
            "DELETE FROM payment_allocations; DELETE FROM payments; DELETE FROM money_accounts;"
            "UPDATE receivables SET paid_minor = 0, status = 'abierta'");
        std::istringstream words{string(kinds)};
        for (string kind; words >> kind;) {
            bool archived = kind.ends_with('*');
            if (archived) kind.pop_back();
            make_up("INSERT INTO money_accounts (uid, kind, name, archived_at, created_at) VALUES (?1, ?1, ?1, ?2, '')",
                    kind, archived ? optional<string>("x") : nullopt);
        }
    }
    string pay(string_view method, optional<string> account = {},
               int64_t amount = 100) {  // the name of the account it went to
        program.change([&](Change& change) {
            record_payment(change,
                           {NewPayment::receivable, 1, {}, amount, string(method), "2025-03-14", std::move(account)});
        });
        return value<string>(
            "SELECT a.name FROM payments p JOIN money_accounts a ON a.id = p.money_account_id"
            " ORDER BY p.id DESC LIMIT 1");
    }
};

TEST(Payments, TakeTheAccountThatFitsTheMethod) {
    Paying business;
    struct Case {
        const char *accounts, *cash, *rest;
    };
    for (auto& [accounts, cash, rest] : vector<Case>{
             {"banco billetera caja", "caja", "banco"},
             {"banco billetera", "billetera", "banco"},
             {"caja billetera banco*", "caja", "billetera"},
             {"banco", "banco", "banco"},
             {"caja", "caja", "caja"},
             {"caja*", "Caja", "Caja"},  // a new one
             {"", "Caja", "Caja"},
         }) {
        business.accounts(accounts);
        EXPECT_EQ(business.pay("Efectivo"), cash) << accounts;
        EXPECT_EQ(business.pay("Tarjeta de débito", ""), rest) << accounts;
        EXPECT_LE(business.value<int64_t>("SELECT count(*) FROM money_accounts WHERE name = 'Caja'"), 1);
    }
    business.accounts("banco caja*");
    EXPECT_EQ(business.pay("Efectivo", "banco"), "banco");
    EXPECT_EQ(refusal([&] { business.pay("Efectivo", "caja"); }), "la cuenta caja está archivada");
    EXPECT_EQ(refusal([&] { business.pay("Efectivo", "nadie"); }), "no se encontró la cuenta de dinero");
}

TEST(Payments, SettleWhatIsOwedAndNeverMore) {
    Paying business;
    auto receivable = [&] { return business.value<string>("SELECT paid_minor || ' ' || status FROM receivables"); };
    business.pay("cheque", {}, 999);
    EXPECT_EQ(receivable(), "999 abierta");
    EXPECT_NE(refusal([&] { business.pay("cheque", {}, 2); }), "");
    EXPECT_EQ(business.value<int64_t>("SELECT count(*) FROM payments"), 1);
    business.pay("cheque", {}, 1);
    EXPECT_EQ(receivable(), "1000 pagada");
    EXPECT_EQ(business.value<string>("SELECT number FROM payments ORDER BY id DESC"),
              "PAG-000002");  // the refused one took no number
}

TEST(Payments, AVoidedOneFreesTheBankLineThatItSettled) {
    Paying business;
    business.pay("Transferencia");
    business.make_up(
        "INSERT INTO bank_statements (uid, money_account_id, imported_at) VALUES ('e', 1, '');"
        "INSERT INTO bank_statement_lines (uid, statement_id, money_account_id, line_date, description, amount_minor,"
        " fingerprint, status, payment_id, reconciled_by, reconciled_at)"
        " VALUES ('l', 1, 1, '2025-03-14', 'Abono', 100, 'x', 'conciliado', 1, 1, 'x')");
    auto void_all = [&] {
        return business.program.change(
            [](Change& change) { return void_payments(change, NewPayment::receivable, {1}, "se devolvió"); });
    };
    EXPECT_EQ(void_all(), 1);
    EXPECT_EQ(business.value<string>("SELECT status || ' ' || void_reason FROM payments"), "anulado se devolvió");
    EXPECT_EQ(business.value<string>(
                  "SELECT concat_ws(' ', status, payment_id, reconciled_by, reconciled_at) FROM bank_statement_lines"),
              "pendiente");
    EXPECT_EQ(void_all(), 0);
}

}  // namespace
}  // namespace orvane
