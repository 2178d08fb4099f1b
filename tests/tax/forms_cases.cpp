#include "areas/tax/f22.hpp"
#include "areas/tax/rcv.hpp"
#include "base/text.hpp"
#include "drawn.hpp"

namespace orvane {
namespace {

// Often none, sometimes a few pesos so that halves are rounded, now and then negative or as large as is accepted.
int64_t pesos(Draw& draw) {
    int64_t most = draw.chance(1) ? most_pesos : draw.one_of<int64_t>({0, 9, 5'000'000, 90'000'000});
    return draw.between(0, most) * (draw.chance(5) ? -1 : 1);
}

int64_t rarely(Draw& draw) { return draw.chance(25) ? pesos(draw) : 0; }

const DrawnCases months("f29", 400, [](Draw& draw) {
    F29CalcInput input{.common_use_ppm = draw.maybe(70, draw.between(0, 1'000'000))};
    for (auto left = draw.between(0, 12); left > 0; --left)
        input.docs.push_back({draw.one_of({TaxDirection::venta, TaxDirection::compra}),
                              draw.one_of({30u, 32u, 33u, 33u, 33u, 33u, 34u,  35u,  38u,  39u,  41u, 46u,
                                           48u, 52u, 55u, 56u, 60u, 61u, 110u, 111u, 112u, 914u, 914u}),
                              draw.between(1, 40), rarely(draw), pesos(draw), pesos(draw), rarely(draw), rarely(draw),
                              draw.maybe(80, PurchaseKind(draw.between(0, 5))), draw.chance(20)});
    for (uint32_t code : {48, 151, 49, 155, 50, 153, 156, 62})
        if (draw.chance(20)) input.manual[code] = pesos(draw);
    input.ppm = {draw.maybe(80, draw.between(0, 100'000)), draw.maybe(20, pesos(draw)), rarely(draw), draw.chance(10)};
    auto utm = [&] {
        return draw.chance(85) ? draw.between(60'000, 75'000) : draw.one_of<int64_t>({0, 1, 10'000'000});
    };
    if (draw.chance(70))
        input.remnant = {fmt::format("2024-{:02}", draw.between(1, 12)), pesos(draw), utm(), utm(),
                         draw.maybe(60, uint32_t(draw.between(0, 6)))};
    return drawn(input, f29_calculate(input));
});

F22Inputs typed_year(Draw& draw) {
    auto any_code = [&] { return f22_codes()[draw.between(0, 22)].code; };  // box 17 and a few of its totals
    auto mostly = [&](int64_t most) { return draw.chance(90) ? draw.between(1, most) : 0; };
    F22Inputs typed{{mostly(270'000), mostly(1'000'000), mostly(5'000'000), mostly(4'000'000)},
                    draw.chance(60),
                    rarely(draw),
                    rarely(draw)};
    if (draw.chance(70))
        typed.registers = {pesos(draw),  rarely(draw), pesos(draw),  rarely(draw), pesos(draw),
                           rarely(draw), rarely(draw), rarely(draw), rarely(draw)};
    while (draw.chance(50)) typed.overrides[std::to_string(any_code())] = pesos(draw);
    while (draw.chance(50)) typed.extra.push_back({any_code(), pesos(draw), draw.maybe<string>(50, "arrastre")});
    for (int month = 1; month <= 12; ++month) {
        if (draw.chance(95)) typed.ppm_factors[fmt::format("{:02}", month)] = draw.between(990'000, 1'060'000);
        if (draw.chance(15)) typed.ppm_overrides[fmt::format("{:02}", month)] = pesos(draw) / 100;
    }
    return typed;
}

const DrawnCases years("f22", 300, [](Draw& draw) {
    F22Facts facts{int(draw.between(2024, 2026)), draw.one_of<string>({"2025-01-01", "2025-07-15", "2025-12-31"}),
                   draw.chance(90) ? "14d3" : "14a", TaxFormStatus::borrador, typed_year(draw)};
    for (uint32_t code : {1400, 1817, 1409, 1411, 1415})
        if (draw.chance(70))
            facts.recorded[code] = {pesos(draw) * (code == 1400 ? 5 : 1), draw.between(1, 90), {"unos", "otros"}};
    for (int month = 1; month <= 12; ++month)
        if (draw.chance(80)) facts.declared_ppm[fmt::format("{}-{:02}", facts.year, month)] = pesos(draw) / 100;
    if (draw.chance(50)) facts.first_month = fmt::format("{}-{:02}", draw.between(2023, 2025), draw.between(1, 12));
    return drawn(facts, f22_draft(facts));
});

string cell(Draw& draw, const RcvHeader& header) {
    using enum RcvColumn;
    auto one_of = [&](std::initializer_list<const char*> texts) { return string(draw.one_of(texts)); };
    if (draw.chance(4))
        return one_of({"\"a\"\"b;c,d\"", " \"Ñu,;\" ", "\"abierto", "S.A. \"Los", "\"a\"b", " ", "\u00a0x\u0085",
                       "\ufeff7", "-", "ç1,5"});
    if (draw.chance(1) && draw.chance(20)) return one_of({"0", "31/02/2024", "1-1-12024", "99999999999999999999999"});
    if (header.amount)
        return draw.chance(30)
                   ? ""
                   : one_of({"", "$ "}) + group_digits(pesos(draw)) + one_of({"", "", "", ",5", ",50", ","});
    if (header.column == type) return one_of({"33", "33", "61", "Factura 34 (2)", "Total", "4294967296"});
    if (header.column == date)
        return one_of({"15/03/2024", "2024-3-5 10:22", "+1-12-2023", "15/03/24", "0/1/2024", "1/2", ""});
    if (header.column == operation)
        return one_of({"Del Giro", "ACTIVO fijo", "Supermercados", "Bien Raíz", "Bienes raíces", "Uso Común",
                       "sin derecho", "No Recuperable", "2", "3", "4", "5", "6", ""});
    return one_of({"", "1", "12", "Viña Ñuble"});
}

string drawn_register(Draw& draw) {
    string separator = draw.one_of({";", ";", "\t", ","}), line_end = draw.one_of({"\n", "\r\n", "\n \n"});
    vector<RcvHeader> columns;
    for (auto& header : rcv_headers())
        if (draw.chance(85)) columns.insert(columns.begin() + draw.between(0, std::ssize(columns)), header);
    vector<string> cells;
    for (auto& column : columns) {
        string name = column.names[draw.between(0, std::ssize(column.names) - 1)];
        if (size_t at = name.find('o'); at != name.npos && draw.chance(30)) name.replace(at, 1, "Ó. ");
        cells.push_back((draw.chance(30) ? upper(name) : name) + (draw.chance(15) ? " (CLP)" : ""));
    }
    string text = draw.one_of({"", "\ufeff", "\n"}) + join(cells, separator);
    for (auto left = draw.between(0, 8); left > 0; --left) {
        bool goes_on = draw.chance(20);
        for (size_t at = 0; at < columns.size(); ++at)
            if (!goes_on) cells[at] = cell(draw, columns[at]);
            else if (columns[at].amount || columns[at].column == RcvColumn::number) cells[at] = "";
        text += line_end + join(cells, separator);
        if (draw.chance(1)) text.resize(text.rfind(separator));
    }
    return text;
}

const DrawnCases registers("rcv", 500, [](Draw& draw) {
    string text = drawn_register(draw);
    try {
        return drawn(text, parse_rcv_csv(text));
    } catch (const Error& refusal) { return drawn(text, refusal.text); }
});

}  // namespace
}  // namespace orvane
