#include "expenses/spender.hpp"

namespace orvane {
namespace {

using Cases = vector<std::pair<json::object, string>>;

TEST(Expenses, AmountsFollowFromWhatWasTyped) {
    Spender shop;
    vector<string> amounts = {"total_minor", "net_minor", "tax_minor", "quantity_milli", "unit_minor"};
    for (auto& [input, expected] : Cases{
             {{{"total_minor", 11'900}, {"tax_included", true}}, "11900 10000 1900 1000 11900"},
             {{{"total_minor", 1000}, {"tax_included", true}}, "1000 840 160 1000 1000"},
             {{{"quantity_milli", 1500}, {"unit_minor", 999}, {"total_minor", -7}}, "1499 1499 0 1500 999"},
             {{{"quantity_milli", 3000}, {"total_minor", 1000}}, "1000 1000 0 3000 333"},
             {{{"unit_minor", 10'000'000'000'000}}, "10000000000000 10000000000000 0 1000 10000000000000"},
         })
        EXPECT_EQ(show(shop.spend(input), amounts), expected);

    shop.call("update_business", R"({"patch":{"tax_rate_user_ppm":200000}})");  // 15 ÷ 1,2 is 12,5: to the even peso
    EXPECT_EQ(show(shop.spend({{"total_minor", 15}, {"tax_included", true}}), amounts), "15 12 3 1000 15");
    shop.call("update_business", R"({"patch":{"tax_enabled":false}})");
    EXPECT_EQ(show(shop.spend({{"tax_included", true}}), amounts), "10000 10000 0 1000 10000");
}

TEST(Expenses, ARefusedOneLeavesNothing) {
    Spender shop;
    shop.ask("save_expense_category",
             {{"input", {{"id", power}, {"name", "Luz"}, {"fixed", false}, {"archived", true}}}});
    for (auto& [input, refusal] : Cases{
             {{{"category_id", power}}, "No se encontró la categoría"},
             {{{"supplier_uid", "nadie"}}, "No se encontró el proveedor"},
             {{{"description", " "}}, "Describe el gasto (hasta 200 caracteres)"},
             {{{"description", repeated("ñ", 201)}}, "Describe el gasto (hasta 200 caracteres)"},
             {{{"quantity_milli", 0}}, "La cantidad debe ser mayor que cero"},
             {{{"unit_minor", -1}}, "El valor no puede ser negativo"},
             {{{"unit_minor", 0}}, "El monto debe ser mayor que cero"},
             {{{"total_minor", 10'000'000'000'001}}, "El monto debe ser mayor que cero"},
             {{{"unit_minor", 10'000'000'000'000}, {"quantity_milli", 1'000'000'000'000}},
              "El monto debe ser mayor que cero"},
             {{{"date", "2025-02-30"}}, "La fecha no es una fecha válida"},
             {{{"due_date", " "}}, "El vencimiento no es una fecha válida"},
             {{{"due_date", "2025-03-09"}}, "El vencimiento no puede ser anterior al gasto"},
             {{{"notes", repeated("a", 1001)}}, "Las notas admite hasta 1000 caracteres"},
             {{{"paid_method", "Efectivo"}, {"paid_account_uid", "ninguna"}}, "No se encontró la cuenta de dinero"},
         })
        EXPECT_EQ(shop.denied("register_expense", shop.spending(input)), refusal);
    auto first =
        shop.spend({{"description", repeated("ñ", 200)}, {"supplier_uid", ""}, {"due_date", ""}, {"paid_method", ""}});
    EXPECT_EQ(show(first, {"number", "due_date", "payment_state"}), "GAS-000001 2025-03-10 pagado");
    EXPECT_EQ(history(first).back(), "Pagado (Otro) · EGR-000001");
}

TEST(Expenses, AreOwedPaidInPartsAndVoidedWithTheirPayments) {
    Spender shop;
    auto supplier = shop.call("add_supplier", R"({"input":{"name":"Inmobiliaria Sur"}})").at("uid");
    auto expense = shop.spend(
        {{"category_id", rent}, {"description", " Local "}, {"supplier_uid", supplier}, {"due_date", "2025-04-01"}});
    auto paying = [&](int64_t amount) {
        return json::object{
            {"uid", expense.at("uid")}, {"amountMinor", amount}, {"method", "Cheque"}, {"date", "2025-03-12"}};
    };
    auto owed = [&] {
        return show(shop.call("money_overview").at("payables"), {"party", "document", "pending_minor"});
    };
    EXPECT_EQ(show(expense, {"payment_state", "group_name"}), "por_pagar Local y oficina");

    EXPECT_EQ(show(shop.ask("pay_expense", paying(3000)), {"payment_state", "paid_minor"}), "abonado 3000");
    EXPECT_EQ(owed(), "Inmobiliaria Sur GAS-000001 · Local 7000");
    EXPECT_EQ(at(shop.ask("supplier", {{"uid", supplier}}), "/payable_minor"), "7000");
    for (int64_t amount : {0, 7001})
        EXPECT_EQ(shop.denied("pay_expense", paying(amount)), "El monto debe ser mayor que cero y no superar el saldo");
    auto paid = shop.ask("pay_expense", paying(7000));
    EXPECT_EQ(at(paid, "/payment_state") + owed(), "pagado");
    EXPECT_EQ(show(paid.at("payments"), {"amount_minor", "method"}), "3000 Cheque | 7000 Cheque");
    EXPECT_EQ(shop.value<string>("SELECT group_concat(party_type) FROM payments"), "proveedor,proveedor");
    EXPECT_EQ(shop.balances(), "Banco 990000");

    EXPECT_EQ(shop.denied("void_expense", {{"uid", "?"}, {"reason", " "}}), "Escribe el motivo de la anulación");
    auto voided = shop.annul_expense(expense);
    EXPECT_EQ(show(voided, {"payment_state", "paid_minor", "payments", "void_reason"}), "anulado 0 [] mal digitado");
    EXPECT_THAT(
        history(voided),
        testing::ElementsAre("GAS-000001 registrado · Arriendo · Local", "Queda en Dinero que debes (vence 2025-04-01)",
                             "Abono (Cheque) · EGR-000001", "Pago final (Cheque) · EGR-000002", "Anulado: mal digitado",
                             "Pagos anulados: el dinero vuelve a la cuenta"));
    EXPECT_EQ(shop.balances(), "Banco 1000000");
    EXPECT_EQ(shop.denied("pay_expense", paying(1)), "El gasto está anulado");
    EXPECT_EQ(shop.denied("void_expense", {{"uid", expense.at("uid")}, {"reason", "otra vez"}}),
              "El gasto ya está anulado");

    EXPECT_EQ(history(shop.annul_expense(shop.spend())).back() + owed(), "Anulado: mal digitado");
}

TEST(Expenses, AreFoundByTextPeriodAndCategory) {
    Spender shop;
    auto supplier = shop.call("add_supplier", R"({"input":{"name":"Ferretería Ñuble"}})").at("uid");
    shop.spend({{"description", "a"}, {"date", "2025-02-28"}, {"supplier_uid", supplier}});
    shop.spend({{"description", "b 100%"}, {"category_id", power}});
    shop.annul_expense(shop.spend({{"description", "c"}}));
    shop.spend({{"description", "d"}, {"date", "2025-03-01"}});
    for (auto& [filter, found] : Cases{
             {{}, "b 100% | d | a"},
             {{{"include_void", true}}, "c | b 100% | d | a"},
             {{{"from", "2025-03-01"}, {"to", "2025-03-01"}}, "d"},
             {{{"from", ""}, {"to", "2025-02-28"}}, "a"},
             {{{"category_id", power}}, "b 100%"},
             {{{"query", " FERRETERIA ÑU"}}, "a"},
             {{{"query", "electri"}}, "b 100%"},
             {{{"query", "gas-4"}}, "d"},
             {{{"query", "%"}}, "b 100%"},
         })
        EXPECT_EQ(show(shop.ask("list_expenses", {{"filter", filter}}), {"description"}), found) << filter;
}

TEST(Expenses, AreSummedByCategoryWithTheLargestFirst) {
    Spender shop;
    shop.spend({{"total_minor", 1000}});
    shop.spend({{"total_minor", 3000}, {"category_id", power}, {"paid_method", "Efectivo"}});
    shop.spend({{"total_minor", 1500}});
    shop.annul_expense(shop.spend({{"total_minor", 9000}}));
    auto sums = [&](const json::object& filter) {
        return show(shop.ask("expense_sums", {{"filter", filter}}), {"count", "total_minor", "owed_minor"});
    };
    EXPECT_EQ(sums({}), "1 3000 0 | 2 2500 2500");
    EXPECT_EQ(sums({{"include_void", true}, {"query", "gas-4"}}), "1 0 0");
}

TEST(ExpenseCategories, AreCheckedArchivedAndBroughtBack) {
    Spender shop;
    auto saving = [](const json::object& changes) {
        return json::object{{"input", merged({{"name", " Ferias "}, {"fixed", false}}, changes)}};
    };
    for (auto& [input, refusal] : Cases{
             {{{"name", repeated("á", 61)}}, "El nombre de la categoría es obligatorio (hasta 60 caracteres)"},
             {{{"group_name", repeated("g", 61)}}, "El grupo puede tener hasta 60 caracteres"},
             {{{"monthly_budget_minor", -1}}, "El presupuesto no puede ser negativo"},
             {{{"id", 99}}, "No se encontró la categoría"},
             {{{"name", "Arriendo "}}, "Ya existe un registro con el mismo nombre de categoría"},
             {{{"id", power}, {"name", "Arriendo"}}, "Ya existe un registro con el mismo nombre de categoría"},
         })
        EXPECT_EQ(shop.denied("save_expense_category", saving(input)), refusal);

    for (auto& [input, expected] : Cases{
             {{{"archived", true}, {"group_name", " "}, {"monthly_budget_minor", 0}},
              "Categoría Ferias creada: variable Otros - 33"},
             {{{"id", 33},
               {"archived", true},
               {"fixed", true},
               {"group_name", "Taller"},
               {"monthly_budget_minor", 500}},
              "Categoría Ferias archivada: fijo Taller 500 32"},
             {{{"id", 33}, {"archived", true}}, "Categoría Ferias modificada: variable Otros - 32"},
             {{{"id", 33}}, "Categoría Ferias reactivada: variable Otros - 33"},
         }) {
        shop.ask("save_expense_category", saving(input));
        auto stored = shop.value<string>(
            "SELECT concat_ws(' ', behavior, group_name,"
            " ifnull(monthly_budget_minor, '-'))"
            " FROM expense_categories WHERE id = 33");
        EXPECT_EQ(fmt::format("{}: {} {}", shop.last_note(), stored, shop.call("expense_categories").as_array().size()),
                  expected);
    }
    auto active = shop.ask("add_expense_category", {{"name", "abarrotes"}, {"fixed", true}});
    EXPECT_EQ(show(active.at(0), {"name", "behavior", "group_name"}), "abarrotes fijo Otros");
}

}  // namespace
}  // namespace orvane
