#include "areas/documents/kinds.hpp"

#include "base/text.hpp"
#include "store/page_table.hpp"
#include "store/sql_function.hpp"

#include <algorithm>

namespace orvane {
namespace {

const vector<uint32_t> exempt_types = {32, 34, 38, 41, 110, 111, 112};
const PageTable types_for_page("EXEMPT_TYPES", [] { return exempt_types; });

// A boleta's VAT gives whoever buys no credit.
bool is_boleta(string_view kind) { return sii_type_of(kind, 1, 0) == 39; }
const SqlFunction boleta_in_sql("is_boleta", is_boleta);

}  // namespace

optional<uint32_t> sii_type_of(string_view kind, int64_t tax, int64_t exempt) {
    string said = " " + fold(kind) + " ";
    auto says = [&](string_view word) { return said.contains(word); };
    if (says("credito") || says(" nc ")) return 61;
    if (says("debito") || says(" nd ")) return 56;
    if (says("guia")) return nullopt;
    if (says("boleta")) return tax > 0 ? 39 : 41;
    if (says("export")) return 110;
    if (says("comprobante") || says("voucher")) return 48;
    return says("exent") || (exempt > 0 && tax <= 0) ? 34 : 33;
}

bool is_exempt_type(uint32_t sii_type) { return std::ranges::count(exempt_types, sii_type) > 0; }

}  // namespace orvane
