#pragma once

#include "store/database.hpp"

namespace orvane {

// The words of the business: what several areas mean by a sale that counts, a payment in force or a debt, each once, as
// a view. They belong to the connection, so a business's file never holds an old meaning.
void define_words(Database& db);

// The tax authority's type for a document's kind as the user noted it. None for a dispatch guide.
optional<uint32_t> sii_type_of(string_view kind, int64_t tax, int64_t exempt);

// Documents of these types bear no VAT, and the monthly form asks for none.
bool is_exempt_type(uint32_t sii_type);

// Accounts of these names stand for money that has left the business. Its users are told to name them so, since private
// withdrawals, wages, taxes and the price of imported goods have no payment of their own. In SQL it is
// `is_outside(name)`.
const vector<string>& outside_accounts();
bool is_outside(string_view account_name);

// What users read for a kind of an import's cost. In SQL it is the view `import_cost_names`.
const string& import_cost_name(string_view kind);

}  // namespace orvane
