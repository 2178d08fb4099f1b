#include "store/backup.hpp"

#include "base/random.hpp"
#include "store/cipher.hpp"
#include "store/tar.hpp"
#include "support.hpp"

#include <argon2.h>

#include <fstream>

namespace orvane {
namespace {

namespace fs = std::filesystem;

constexpr const char* password = "caballo azul";

void put(const path& file, string_view text) {
    fs::create_directories(file.parent_path());
    std::ofstream(file, std::ios::binary) << text;
}

string sha256(string_view text) { return Sha256().add(text).hex_digest(); }

// A backup made by hand around any archive.
string sealed(string archive) {
    string header = string("ORVANEBK\x01\0", 10) + string(16, 's') + string(12, 'n');
    static const Cipher::Key key = [&] {
        Cipher::Key key;
        argon2id_hash_raw(3, 65536, 1, password, strlen(password), header.data() + 10, 16, key.data(), key.size());
        return key;
    }();
    Cipher::Nonce nonce;
    nonce.fill('n');
    Cipher cipher(Cipher::encrypt, key, nonce, span(reinterpret_cast<unsigned char*>(header.data()), header.size()));
    cipher.apply(span(reinterpret_cast<unsigned char*>(archive.data()), archive.size()));
    auto tag = cipher.tag();
    return header + archive + string(tag.begin(), tag.end());
}

struct Backup : testing::Test {
    TemporaryFolder temporary;
    path file = temporary.folder / "a.erpbackup", out = temporary.folder / "out";
    DataKey key = DataKey::random();
    Progress progress;
    BackupSource source{
        temporary.folder / "business" / "copy.db", key, temporary.folder / "business" / "documents", {}};

    Backup() {
        source.manifest.app_version = "0.7.1";
        source.manifest.schema_version = 32;
        source.manifest.company_uid = "u";
        source.manifest.company_name = "Ñandú \"S\\";
        source.manifest.created_at = "2025-03-14T18:00:00Z";
        source.manifest.counts = {{"sales", 2}, {"customers", 1}};
        put(source.database, string(1'500'000, 'd'));
        put(source.documents / "1f" / "b.bin", "dos");
        put(source.documents / "0a" / (string(120, 'x') + ".bin"), "uno");
    }
    OpenedBackup read(string_view with = password) {
        return read_backup(file, with, out, Unpack::everything, progress);
    }
    string refused(string_view bytes, string_view with = password) {
        put(file, bytes);
        return refusal([&] { read(with); });
    }
};

TEST_F(Backup, ComesBackAsItWasWritten) {
    Manifest written = write_backup(source, password, file, progress);
    vector<string> names;
    for (auto& entry : written.files) names.push_back(entry.path);
    EXPECT_EQ(names, (vector<string>{"company.db", "keys/data.key", "documents/0a/" + string(120, 'x') + ".bin",
                                     "documents/1f/b.bin"}));

    OpenedBackup opened = read();
    EXPECT_EQ(opened.manifest, written);
    EXPECT_EQ(opened.key.bytes, key.bytes);
    EXPECT_EQ(file_content(out / "company.db"), file_content(source.database));
    EXPECT_EQ(file_content(out / "documents" / "1f" / "b.bin"), "dos");
    EXPECT_EQ(file_content(out / names[2]), "uno");
    EXPECT_FALSE(fs::exists(out / "keys"));  // the key stays in memory

    string first = file_content(file);
    EXPECT_EQ(first.substr(0, 10), string("ORVANEBK\x01\0", 10));
    write_backup(source, password, file, progress);
    EXPECT_NE(file_content(file).substr(10, 28), first.substr(10, 28));
}

TEST_F(Backup, WithAnyByteChangedOrMissingIsRefusedBeforeAnythingIsUnpacked) {
    put(source.database, "d");
    write_backup(source, password, file, progress);
    string good = file_content(file);
    constexpr const char *foreign = "el archivo no es un respaldo de ORVANE",
                         *damaged = "contraseña incorrecta o archivo dañado";
    auto changed = [&](size_t at, char by) {
        string bad = good;
        bad[at] = char(bad[at] ^ by);
        return refused(bad);
    };
    EXPECT_EQ(changed(0, 1), foreign);
    EXPECT_EQ(changed(7, 1), foreign);
    EXPECT_EQ(changed(8, 3), "este respaldo usa el formato 2, más nuevo que el que soporta esta versión");
    EXPECT_EQ(changed(8, 1), damaged);                                            // version 0
    for (size_t at : {size_t(10), size_t(26), good.size() / 2, good.size() - 1})  // salt, nonce, content, tag
        EXPECT_EQ(changed(at, 64), damaged) << at;
    for (size_t size : {size_t(0), size_t(37)}) EXPECT_EQ(refused(good.substr(0, size)), foreign) << size;
    for (size_t size : {size_t(38), size_t(53), size_t(54), good.size() - 1})
        EXPECT_EQ(refused(good.substr(0, size)), damaged) << size;
    EXPECT_EQ(refused(good + "x"), damaged);
    EXPECT_EQ(refused(good, "caballo azul "), damaged);
    EXPECT_FALSE(fs::exists(out));
    EXPECT_EQ(refused(good), "");
    EXPECT_EQ(refusal([&] { write_backup(source, "ñandúes", file, progress); }),
              "la contraseña del respaldo debe tener al menos 8 caracteres");
}

TEST(EntryPaths, AreRelativeAndPlain) {
    for (string_view name : {"company.db", "documents/0a/ñ .bin", "..a/b.."})
        EXPECT_TRUE(is_safe_entry_path(name)) << name;
    for (string_view name : {"", "/", "/a", "a/", "a//b", ".", "./a", "a/./b", "..", "../a", "a/..", "C:a", "C:/a"})
        EXPECT_FALSE(is_safe_entry_path(name)) << name;
}

TEST_F(Backup, MadeByHandIsRefusedWithItsReason) {
    using Files = vector<std::pair<string, string>>;
    string key_text = hex(key.bytes);
    auto archive = [](const Files& files, const optional<string>& manifest) {
        string text;
        auto add = [&](const string& name, const string& content) {
            text += tar::header(name, content.size()) + content + string(tar::padding(content.size()), '\0');
        };
        for (auto& [name, content] : files) add(name, content);
        if (manifest) add("manifest.json", *manifest);  // its place does not matter
        return sealed(text + string(tar::end_size, '\0'));
    };
    auto listing = [](const Files& files, string format = "orvane-erpbackup") {
        Manifest manifest{format, 1, "0", 32, "u", "n", "t", {}, {}};
        for (auto& [name, content] : files) manifest.files.push_back({name, sha256(content), content.size()});
        string text = to_json(manifest);
        return text.replace(0, 1, R"({"nota":"a mano",)");
    };
    Files good = {{"company.db", "d"}, {"keys/data.key", key_text + "\n"}};
    EXPECT_EQ(refused(archive(good, listing(good))), "");
    EXPECT_EQ(file_content(out / "company.db"), "d");

    for (string name : {"a/../../fuera", "a\\..\\..\\fuera"}) {
        Files files = good;
        files.emplace_back(name, "malo");
        EXPECT_EQ(refused(archive(files, listing(files))), "el respaldo está dañado: ruta no permitida: " + name);
    }
    for (auto& entry : fs::recursive_directory_iterator(temporary.folder)) EXPECT_NE(entry.path().filename(), "fuera");

    EXPECT_EQ(refused(archive(good, {})), "el respaldo está dañado: falta manifest.json");
    EXPECT_EQ(refused(archive(good, "{}")), "el respaldo está dañado: missing field `format`");
    EXPECT_EQ(refused(archive(good, listing(good, "orvane-erpbackup "))), "el archivo no es un respaldo de ORVANE");
    Files more = good, other = good, lone = {good[0]}, bad_key = good;
    more.emplace_back("documents/x", "x");
    EXPECT_EQ(refused(archive(good, listing(more))),
              "el respaldo está dañado: la cantidad de archivos no coincide con el manifiesto");
    other[0].second = "D";
    EXPECT_EQ(refused(archive(good, listing(other))), "el respaldo está dañado: checksum inválido en company.db");
    EXPECT_EQ(refused(archive(lone, listing(lone))), "el respaldo está dañado: falta keys/data.key");
    bad_key[1].second = key_text + "00";
    EXPECT_EQ(refused(archive(bad_key, listing(bad_key))), "la clave contenida en el respaldo está dañada");
    EXPECT_EQ(refused(archive(bad_key, listing(good))), "el respaldo está dañado: checksum inválido en keys/data.key");

    string link = tar::header("company.db", 0);
    link[156] = '2';  // a symbolic link
    for (string broken : {link, string("no es un archivo tar"), tar::header("company.db", 1 << 30)})
        EXPECT_EQ(refused(sealed(broken + string(1024, '\0'))),
                  "error de archivo: el contenido del respaldo no se puede leer");
}

}  // namespace
}  // namespace orvane
