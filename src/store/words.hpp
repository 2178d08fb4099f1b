#pragma once

#include "store/database.hpp"

namespace orvane {

// The words of the business: what several areas mean by a sale that counts, a payment in force or a debt, each once, as
// a view. They belong to the connection, so a business's file never holds an old meaning.
void define_words(Database& db);

}  // namespace orvane
