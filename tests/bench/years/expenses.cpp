// The shop's bills of every month, and some three small expenses a working day.
#include "bench/years.hpp"

namespace orvane {
namespace {

using json::object;

struct Spending {
    const char *category, *description;
    int64_t about_minor;
    int day = 0;  // of the month, for a bill
};

const vector<Spending> bills = {{"Arriendo", "Arriendo del local", 2'400'000, 5},
                                {"Electricidad", "Cuenta de la luz", 380'000, 12},
                                {"Agua", "Cuenta del agua", 60'000, 15},
                                {"Internet y telefonía", "Internet y celulares", 90'000, 18},
                                {"Seguros", "Seguro contra incendio", 140'000, 20},
                                {"Contabilidad y asesorías", "Contadora", 350'000, 28}};

const vector<Spending> sundries = {{"Combustible", "Bencina de la camioneta", 40'000},
                                   {"Peajes y estacionamientos", "Peaje", 4'000},
                                   {"Alimentación y comidas", "Almuerzo con cliente", 25'000},
                                   {"Útiles de oficina", "Resmas y tóner", 30'000},
                                   {"Logística", "Flete a obra", 70'000},
                                   {"Envases y embalaje", "Cajas de cartón", 45'000},
                                   {"Publicidad y marketing", "Aviso en la radio", 120'000},
                                   {"Reparaciones", "Reparación del portón", 90'000}};

class Expenses {
public:
    explicit Expenses(Maker& shop) : shop(shop) {}

    void run() {
        shop.walk([&] {
            if (shop.day_number() == 0) plan();
            for (int schedule = 1; auto& bill : bills) {
                if (shop.day_of_month() == bill.day) spend(bill, {{"recurring_id", schedule}}, shop.chance(50));
                ++schedule;
            }
            if (shop.weekday() == 7) return;
            for (auto left = shop.between(1, 5); left > 0; --left) {
                object input;
                if (shop.chance(30)) input["supplier_uid"] = shop.one_of(suppliers);
                spend(shop.one_of(sundries), input, shop.chance(85));
            }
        });
    }

private:
    int64_t category_of(const Spending& spending) {
        return shop.value<int64_t>("SELECT id FROM expense_categories WHERE name = ?1", spending.category);
    }

    void plan() {
        object input{{"direction", "egreso"}, {"frequency", "mensual"}, {"starts_on", shop.today}, {"active", true}};
        for (auto& bill : bills) {
            input["description"] = bill.description;
            input["category_id"] = category_of(bill);
            input["amount_minor"] = bill.about_minor;
            input["day_of_period"] = bill.day;
            shop.call("save_recurring", {{"input", input}});
        }
        shop.call("save_recurring", {{"input", object{{"direction", "ingreso"},
                                                      {"frequency", "semanal"},
                                                      {"starts_on", shop.today},
                                                      {"description", "Ventas al contado"},
                                                      {"amount_minor", 15'000'000},
                                                      {"active", true}}}});
        shop.call("save_expense_category", {{"input", object{{"id", category_of(sundries[0])},
                                                             {"name", "Combustible"},
                                                             {"fixed", false},
                                                             {"group_name", "Vehículo y transporte"},
                                                             {"monthly_budget_minor", 300'000}}}});
    }

    // One in a hundred is voided; of what is owed, one in five is paid in two parts.
    void spend(const Spending& spending, object input, bool at_once) {
        int64_t total_minor = spending.about_minor * shop.between(800, 1200) / 1000;
        input["category_id"] = category_of(spending);
        input["description"] = spending.description;
        input["date"] = shop.today;
        input["total_minor"] = total_minor;
        input["tax_included"] = shop.chance(70);
        if (at_once) input["paid_method"] = total_minor < 5'000 ? "Efectivo" : "Transferencia";
        else input["due_date"] = add_days(shop.today, 30);
        string uid = at(shop.call("register_expense", {{"input", input}}), "/uid");
        if (shop.chance(1)) return void(shop.call("void_expense", {{"uid", uid}, {"reason", "Mal digitado"}}));
        if (at_once) return;
        auto pay = [&](int64_t days, int64_t amount_minor) {
            shop.later(int(days), [=, this] {
                shop.call(
                    "pay_expense",
                    {{"uid", uid}, {"amountMinor", amount_minor}, {"method", "Transferencia"}, {"date", shop.today}});
            });
        };
        int64_t first_minor = shop.chance(20) ? total_minor / 2 : 0;
        if (first_minor > 0) pay(shop.between(5, 19), first_minor);
        pay(shop.between(20, 40), total_minor - first_minor);
    }

    Maker& shop;
    const vector<string> suppliers = shop.db().rows<string>("SELECT uid FROM suppliers ORDER BY id");
};

const Layer expenses("expenses", [](Maker& shop) { Expenses(shop).run(); });

}  // namespace
}  // namespace orvane
