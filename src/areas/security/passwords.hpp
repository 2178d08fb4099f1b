#pragma once

#include "base/prelude.hpp"

namespace orvane {

string hash_password(const string& password);  // refuses one that is too short or too long
bool verify_password(const string& password, const string& hash);

}  // namespace orvane
