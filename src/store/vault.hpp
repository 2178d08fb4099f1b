// The contents of attached documents: encrypted files that are known by the SHA-256 of what they hold.
#pragma once

#include "store/data_key.hpp"
#include "store/database.hpp"

namespace orvane {

constexpr size_t max_attachment_bytes = 50 * 1024 * 1024;

class Vault {
public:
    Vault(path company_folder, const DataKey& key) : folder_(std::move(company_folder) / "documents"), key_(key) {}

    string store(Bytes content);              // its object id; the same content twice is stored once
    Bytes read(string_view object_id) const;  // refuses what is damaged or was not written by this business

    bool holds(string_view object_id) const;  // whole
    path file_of(string_view object_id) const;

private:
    path folder_;
    DataKey key_;
};

}  // namespace orvane
