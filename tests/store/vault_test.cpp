#include "store/vault.hpp"

#include "support.hpp"

#include <fstream>

namespace orvane {
namespace {

namespace fs = std::filesystem;

vector<path> stored_files(const path& folder) {
    vector<path> files;
    for (auto& entry : fs::recursive_directory_iterator(folder))
        if (entry.is_regular_file()) files.push_back(entry.path());
    return files;
}

TEST(Vault, KeepsContentsOnceAndTellsDamage) {
    TemporaryFolder temporary;
    DataKey key = DataKey::random();
    Vault vault(temporary.folder / "a", key), other(temporary.folder / "b", DataKey::random());
    Bytes content{'h', 'o', 'l', 'a'};
    string id = vault.store(content), empty = other.store({});
    EXPECT_EQ(vault.store(content), id);
    EXPECT_EQ(vault.read(id), content);
    EXPECT_EQ(other.read(empty), Bytes());
    EXPECT_EQ(fs::file_size(stored_files(temporary.folder / "b").at(0)), 37u);

    auto files = stored_files(temporary.folder / "a");
    ASSERT_EQ(files.size(), 1u);
    EXPECT_EQ(files[0].parent_path().filename(), files[0].filename().string().substr(0, 2));
    auto refusal = [&](string_view wanted) -> string {
        try {
            vault.read(wanted);
        } catch (const Error& error) {
            return error.code + ": " + error.text;
        }
        return "leído";
    };
    string damaged = "documento: el documento guardado está dañado o no corresponde a esta empresa";
    EXPECT_EQ(refusal("../../etc/passwd"), damaged);
    EXPECT_THAT(refusal(string(64, '0')), ::testing::StartsWith("documento: error de archivo: "));
    for (int place : {0, 8, 10, 22, 40}) {  // magic, version, nonce, content, tag
        std::fstream file(files[0], std::ios::in | std::ios::out | std::ios::binary);
        char byte = char(file.seekg(place).get());
        file.seekp(place).put(char(byte ^ 1)).flush();
        EXPECT_EQ(refusal(id), damaged) << place;
        file.seekp(place).put(byte).flush();
    }
    EXPECT_EQ(refusal(id), "leído");
}

}  // namespace
}  // namespace orvane
