#include "store/vault.hpp"
#include "support.hpp"

#include <fstream>

namespace orvane {
namespace {

namespace fs = std::filesystem;

Bytes bytes(string_view text) { return Bytes(text.begin(), text.end()); }

vector<path> files_in(const path& folder) {
    vector<path> files;
    for (auto& entry : fs::recursive_directory_iterator(folder))
        if (entry.is_regular_file()) files.push_back(entry.path());
    return files;
}

constexpr const char* damaged = "el documento guardado está dañado o no corresponde a esta empresa";

TEST(Vault, KeepsEachContentOnceAndGivesNothingAway) {
    TemporaryFolder temporary;
    Vault vault(temporary.folder, DataKey::random());
    string id = vault.store(bytes("contrato de arriendo")), empty = vault.store({});
    EXPECT_EQ(id, vault.store(bytes("contrato de arriendo")));
    EXPECT_EQ(vault.read(id), bytes("contrato de arriendo"));
    EXPECT_EQ(vault.read(empty), Bytes());

    auto files = files_in(temporary.folder / "documents");
    ASSERT_EQ(files.size(), 2);
    for (auto& file : files) {
        EXPECT_EQ(file.parent_path().filename(), file.stem().string().substr(0, 2));
        EXPECT_EQ(file.string().find(id), string::npos);
        EXPECT_EQ(file_content(file).substr(0, 9), "ORVANEAT\x01");
        EXPECT_EQ(file_content(file).find("arriendo"), string::npos);
    }
}

TEST(Vault, RefusesWhatWasChangedAnywhereAndHealsIt) {
    TemporaryFolder temporary;
    DataKey key = DataKey::random();
    Vault vault(temporary.folder, key);
    string id = vault.store(bytes("factura"));
    path file = files_in(temporary.folder / "documents").at(0);
    string good = file_content(file);
    ASSERT_EQ(good.size(), 21 + 7 + 16);
    vector<string> bad = {"", good.substr(0, 36), good + "x"};
    for (size_t at = 0; at < good.size(); ++at) bad.push_back(good), bad.back()[at] ^= 1;
    for (auto& changed : bad) {
        std::ofstream(file, std::ios::binary) << changed;
        EXPECT_EQ(refusal([&] { vault.read(id); }), damaged);
    }
    EXPECT_EQ(vault.store(bytes("factura")), id);
    EXPECT_EQ(vault.read(id), bytes("factura"));

    for (string wrong : {id.substr(1), id + "0", "x" + id.substr(1)})
        EXPECT_EQ(refusal([&] { vault.read(wrong); }), damaged);
    fs::remove(file);
    EXPECT_THAT(refusal([&] { vault.read(id); }), testing::StartsWith("error de archivo: "));
}

TEST(Vault, OfAnotherBusinessIsNotRead) {
    TemporaryFolder ours, theirs;
    Vault vault(ours.folder, DataKey::random()), other(theirs.folder, DataKey::random());
    string id = vault.store(bytes("factura"));
    other.store(bytes("factura"));
    path expected = files_in(ours.folder / "documents").at(0), foreign = files_in(theirs.folder / "documents").at(0);
    EXPECT_NE(expected.filename(), foreign.filename());
    fs::copy_file(foreign, expected, fs::copy_options::overwrite_existing);
    EXPECT_EQ(refusal([&] { vault.read(id); }), damaged);
}

}  // namespace
}  // namespace orvane
