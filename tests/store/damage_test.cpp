#include "store/backup.hpp"
#include "support.hpp"

#include <fstream>

namespace orvane {
namespace {

const string damaged = "Error de base de datos: el archivo está dañado; restaura un respaldo";

struct Damage : testing::Test, TestBusiness {
    Damage() { call("add_supplier", R"({"input":{"name":"Maderas del Sur"}})"); }

    // One byte of the table's first page turns over on the disk, and the business is opened again.
    void damage(const string& table) {
        auto page = value<int64_t>("SELECT rootpage FROM sqlite_master WHERE name = ?1", table);
        rules_hold = false;
        db().script("PRAGMA wal_checkpoint(TRUNCATE)");
        std::fstream file(db().file(), std::ios::in | std::ios::out | std::ios::binary);
        auto place = (page - 1) * 4096 + 2000;
        char byte = char(~file.seekg(place).get());
        file.seekp(place).put(byte).flush();
        call("open_company", fmt::format(R"({{"uid":"{}"}})", uid));
    }
};

TEST_F(Damage, WhatMeetsItSaysSoEveryTimeAndTheRestGoesOn) {
    damage("suppliers");
    for (int round = 0; round < 2; ++round) {
        EXPECT_EQ(refused("search_suppliers", R"({"query":""})"), damaged);
        call("add_customer", R"({"input":{"name":"Ana"}})");
        EXPECT_EQ(refused("add_supplier", R"({"input":{"name":"Otro"}})"), damaged);
        EXPECT_EQ(refused("create_backup", R"({"password":"secreta1"})"), damaged);
    }
    EXPECT_EQ(call("search_customers", R"({"query":""})").as_array().size(), 2u);
    EXPECT_TRUE(std::filesystem::is_empty(program.backups_folder()));
}

TEST_F(Damage, InTheAuditLogLeavesTheBusinessReadable) {
    damage("audit_log");
    EXPECT_EQ(at(call("session_info"), "/audit/ok"), "false");
    EXPECT_EQ(refused("verify_audit"), damaged);
    EXPECT_EQ(at(call("search_suppliers", R"({"query":""})"), "/0/name"), "Maderas del Sur");
}

TEST_F(Damage, InABackupIsNotRestored) {
    damage("suppliers");
    Progress progress;
    path file = temporary.folder / "respaldo";
    write_backup({db().file(), program.company().key, temporary.folder / "nada", {}}, "secreta1", file, progress);
    EXPECT_EQ(refused("restore_backup", fmt::format(R"({{"path":"{}","password":"secreta1"}})", file.string())),
              damaged);
    EXPECT_EQ(program.companies().size(), 1u);
}

}  // namespace
}  // namespace orvane
