#include "store/backup.hpp"

#include "base/random.hpp"
#include "base/text.hpp"
#include "platform/files.hpp"
#include "store/cipher.hpp"
#include "store/tar.hpp"

#include <argon2.h>

#include <algorithm>
#include <charconv>
#include <cstring>

namespace orvane {
namespace {

constexpr size_t min_password_chars = 8;
constexpr size_t piece_size = 1 << 20;
constexpr size_t longest_text = 256 << 20;
constexpr const char *manifest_name = "manifest.json", *database_name = "company.db", *key_name = "keys/data.key",
                     *documents_prefix = "documents/";

// A backup file: the header, which is proven too, the encrypted archive, and the tag that proves both.
struct Header {
    std::array<char, 8> magic{'O', 'R', 'V', 'A', 'N', 'E', 'B', 'K'};
    std::array<unsigned char, 2> version{1, 0};  // the lower byte first
    std::array<unsigned char, 16> salt{};
    Cipher::Nonce nonce{};

    span<const unsigned char> bytes() const { return {reinterpret_cast<const unsigned char*>(this), sizeof *this}; }
    span<unsigned char> bytes() { return {reinterpret_cast<unsigned char*>(this), sizeof *this}; }
};
static_assert(sizeof(Header) == 38);

template <class... Args>
[[noreturn]] void damaged(fmt::format_string<Args...> detail, Args&&... args) {
    throw Error("respaldo", "el respaldo está dañado: " + fmt::format(detail, std::forward<Args>(args)...));
}
[[noreturn]] void not_a_backup() { throw Error("respaldo", "el archivo no es un respaldo de ORVANE"); }
[[noreturn]] void wrong_password() {
    throw Error("respaldo_clave_incorrecta", "contraseña incorrecta o archivo dañado");
}

DataKey derive_key(string_view password, const Header& header) {
    constexpr uint32_t passes = 3, kibibytes = 65536, threads = 1;
    DataKey key;
    int code = argon2id_hash_raw(passes, kibibytes, threads, password.data(), password.size(), header.salt.data(),
                                 header.salt.size(), key.bytes.data(), key.bytes.size());
    if (code != ARGON2_OK) damaged("{}", argon2_error_message(code));
    return key;
}

// A piece of memory through which the contents of a business pass.
struct Piece {
    vector<unsigned char> bytes = vector<unsigned char>(piece_size);
    ~Piece() { explicit_bzero(bytes.data(), bytes.size()); }
    span<unsigned char> first(uint64_t size) { return span(bytes).first(std::min<uint64_t>(size, piece_size)); }
};

// The text with each member and element on a line of its own, two blanks further in per level.
string indented(string_view compact) {
    string text;
    size_t depth = 0;
    bool quoted = false;
    auto new_line = [&] { text.append(1, '\n').append(depth * 2, ' '); };
    for (size_t i = 0; i < compact.size(); ++i) {
        char c = compact[i];
        bool closes = !quoted && (c == '}' || c == ']');
        if (closes) --depth, new_line();
        text += c;
        if (c == '"') quoted = !quoted;
        else if (quoted && c == '\\') text += compact[++i];
        else if (quoted || closes) continue;
        else if (c == ':') text += ' ';
        else if (c == ',') new_line();
        else if (c != '{' && c != '[') continue;
        else if (compact[i + 1] == '}' || compact[i + 1] == ']') text += compact[++i];
        else ++depth, new_line();
    }
    return text;
}

// --- Writing ---

struct Entry {
    string name;
    path file;
    uint64_t size;
};

vector<Entry> find_documents(const path& folder) {
    vector<Entry> entries;
    std::error_code error;
    if (!std::filesystem::exists(folder, error)) return entries;
    for (std::filesystem::recursive_directory_iterator found(folder, error), end; !error && found != end;
         found.increment(error)) {
        if (!found->is_regular_file(error) || is_half_written(found->path())) continue;
        string name = documents_prefix + valid_text(found->path().lexically_relative(folder).string());
        std::ranges::replace(name, '\\', '/');
        entries.push_back({std::move(name), found->path(), found->file_size(error)});
    }
    if (error) file_error(error);
    std::ranges::sort(entries, {}, &Entry::name);
    return entries;
}

uint64_t total_size(const vector<Entry>& entries) {
    uint64_t total = 0;
    for (auto& entry : entries) total += entry.size;
    return total;
}

// Hands over the content piece by piece, exactly as long as it was when it was found.
void read_entry(const Entry& entry, Piece& piece, Progress& progress, const function<void(span<unsigned char>)>& use) {
    File file(entry.file, File::read_only);
    for (uint64_t left = entry.size; left > 0;) {
        span bytes = piece.first(left);
        if (file.read(bytes) != bytes.size())
            throw Error("archivo", "error de archivo: un documento cambió durante el respaldo");
        use(bytes);
        left -= bytes.size();
        progress.add(bytes.size());
    }
}

FileEntry describe(const Entry& entry, Piece& piece, Progress& progress) {
    Sha256 hash;
    read_entry(entry, piece, progress, [&](span<unsigned char> bytes) { hash.add(bytes); });
    return {entry.name, hash.hex_digest(), entry.size};
}

FileEntry describe(const DataKey& key) {
    string digits = hex(key.bytes);
    FileEntry entry{key_name, Sha256().add(digits).hex_digest(), digits.size()};
    explicit_bzero(digits.data(), digits.size());
    return entry;
}

class BackupWriter {
public:
    BackupWriter(const path& name, string_view password) : file_(name, File::write_new) {
        Header header;
        fill_random(header.salt);
        fill_random(header.nonce);
        cipher_.emplace(Cipher::encrypt, derive_key(password, header).bytes, header.nonce, header.bytes());
        file_.write(header.bytes());
    }
    void put(span<unsigned char> bytes) {  // encrypts them where they are
        cipher_->apply(bytes);
        file_.write(bytes);
    }
    void put(string text) { put(span(reinterpret_cast<unsigned char*>(text.data()), text.size())); }
    void put_zeros(size_t count) { put(string(count, '\0')); }
    void put_entry(const string& name, string content) {
        uint64_t size = content.size();
        put(tar::header(name, size));
        put(std::move(content));
        put_zeros(tar::padding(size));
    }
    void finish() {
        put_zeros(tar::end_size);
        file_.write(cipher_->tag());
        file_.flush();
    }

private:
    File file_;
    optional<Cipher> cipher_;
};

Manifest write(const BackupSource& source, string_view password, const path& file, Progress& progress) {
    vector<Entry> found = find_documents(source.documents);
    Entry database{database_name, source.database, File(source.database, File::read_only).size()};
    uint64_t total = database.size + total_size(found);
    Piece piece;

    progress.begin("Leyendo los datos", total);
    Manifest manifest = source.manifest;
    manifest.files = {describe(database, piece, progress), describe(source.key)};
    vector<Entry> documents;
    for (auto& document : found) {
        try {
            manifest.files.push_back(describe(document, piece, progress));
            documents.push_back(document);
        } catch (const Error&) {
            // What the disk no longer gives must not cost the backup of all the rest.
            // The manifest shows that it is missing.
        }
    }

    progress.begin("Escribiendo el respaldo", total);
    BackupWriter writer(file, password);
    auto put_file = [&](const Entry& entry) {
        writer.put(tar::header(entry.name, entry.size));
        read_entry(entry, piece, progress, [&](span<unsigned char> bytes) { writer.put(bytes); });
        writer.put_zeros(tar::padding(entry.size));
    };
    writer.put_entry(manifest_name, indented(to_json(manifest)));
    put_file(database);
    writer.put_entry(key_name, hex(source.key.bytes));
    for (auto& document : documents) put_file(document);
    writer.finish();
    return manifest;
}

// --- Reading ---

class BackupReader {
public:
    BackupReader(const path& name, string_view password) : file_(name, File::read_only) {
        uint64_t size = file_.size();
        if (file_.read(header_.bytes()) != sizeof header_ || header_.magic != Header().magic) not_a_backup();
        int version = header_.version[0] | header_.version[1] << 8;
        if (version > 1)
            throw Error(
                "respaldo",
                fmt::format("este respaldo usa el formato {}, más nuevo que el que soporta esta versión", version));
        if (size < sizeof header_ + sizeof(Cipher::Tag)) wrong_password();
        size_ = size - sizeof header_ - sizeof(Cipher::Tag);
        key_ = derive_key(password, header_);
    }

    void begin(const char* step, Progress& progress) {
        progress.begin(step, size_);
        progress_ = &progress;
        file_.go_to(sizeof header_);
        cipher_.emplace(Cipher::decrypt, key_.bytes, header_.nonce, header_.bytes());
        left_ = size_;
        unread_ = {};
    }

    void take(span<unsigned char> into) {  // the archive's next bytes
        while (!into.empty()) {
            if (unread_.empty()) next_piece();
            size_t size = std::min(into.size(), unread_.size());
            std::memcpy(into.data(), unread_.data(), size);
            into = into.subspan(size);
            unread_ = unread_.subspan(size);
        }
    }

    void prove() {  // that every byte since the beginning is as it was written; reads the rest for it
        while (left_ > 0) next_piece();
        Cipher::Tag tag{};
        file_.read(tag);
        if (!cipher_->proves(tag)) wrong_password();
    }

private:
    void next_piece() {
        if (left_ == 0) tar::malformed();
        span bytes = piece_.first(left_);
        if (file_.read(bytes) != bytes.size()) wrong_password();
        cipher_->apply(bytes);
        progress_->add(bytes.size());
        left_ -= bytes.size();
        unread_ = bytes;
    }

    File file_;
    Header header_;
    DataKey key_;
    optional<Cipher> cipher_;
    Piece piece_;
    uint64_t size_, left_ = 0;
    span<unsigned char> unread_;
    Progress* progress_ = nullptr;
};

Manifest parse_manifest(const string& text) {
    try {
        return from_json<Manifest>(text);
    } catch (const Unreadable& unreadable) { damaged("{}", unreadable.detail); }
}

DataKey parse_data_key(string_view text) {
    constexpr const char* blanks = " \t\r\n";
    size_t begin = std::min(text.find_first_not_of(blanks), text.size());
    text = text.substr(begin, text.find_last_not_of(blanks) + 1 - begin);
    DataKey key;
    bool digits = std::ranges::all_of(text, [](unsigned char c) { return std::isxdigit(c); });
    if (text.size() != 2 * key.bytes.size() || !digits) refuse("la clave contenida en el respaldo está dañada");
    for (size_t i = 0; i < key.bytes.size(); ++i)
        std::from_chars(text.data() + 2 * i, text.data() + 2 * i + 2, key.bytes[i], 16);
    return key;
}

// Takes each entry out of the archive: the manifest and the key into memory, what the business needs into its folder.
class Unpacker {
public:
    Unpacker(BackupReader& reader, path folder, Unpack what)
        : reader_(reader), folder_(std::move(folder)), what_(what) {}
    ~Unpacker() { explicit_bzero(key_text_.data(), key_text_.size()); }

    OpenedBackup run() {
        while (auto entry = tar::next_entry([&](span<unsigned char> into) { reader_.take(into); })) {
            string name = entry->name;
            std::ranges::replace(name, '\\', '/');
            if (!is_safe_entry_path(name)) damaged("ruta no permitida: {}", valid_text(entry->name));
            if (name == manifest_name) manifest_ = parse_manifest(read_text(*entry));
            else found_[name] = unpack(name, *entry);
        }
        Manifest manifest = checked_manifest();
        return {std::move(manifest), parse_data_key(key_text_)};
    }

private:
    FileEntry unpack(const string& name, const tar::Entry& entry) {
        Sha256 hash;
        if (name == key_name) {
            key_text_ = read_text(entry);
            hash.add(key_text_);
        } else {
            optional<File> copy;
            if (name == database_name || (what_ == Unpack::everything && name.starts_with(documents_prefix))) {
                make_folders((folder_ / name).parent_path());
                copy.emplace(folder_ / name, File::write_new);
            }
            for (uint64_t left = entry.size; left > 0;) {
                span bytes = piece_.first(left);
                reader_.take(bytes);
                hash.add(bytes);
                if (copy) copy->write(bytes);
                left -= bytes.size();
            }
            reader_.take(piece_.first(tar::padding(entry.size)));
        }
        return {name, hash.hex_digest(), entry.size};
    }

    string read_text(const tar::Entry& entry) {
        if (entry.size > longest_text) tar::malformed();
        string text(entry.size, '\0');
        reader_.take(span(reinterpret_cast<unsigned char*>(text.data()), text.size()));
        reader_.take(piece_.first(tar::padding(entry.size)));
        return text;
    }

    Manifest checked_manifest() {
        if (!manifest_) damaged("falta {}", manifest_name);
        if (manifest_->format != Manifest().format) not_a_backup();
        if (manifest_->files.size() != found_.size()) damaged("la cantidad de archivos no coincide con el manifiesto");
        for (auto& file : manifest_->files) {
            auto found = found_.find(file.path);
            if (found == found_.end() || found->second != file) damaged("checksum inválido en {}", file.path);
        }
        for (const char* needed : {database_name, key_name})
            if (!found_.contains(needed)) damaged("falta {}", needed);
        return std::move(*manifest_);
    }

    BackupReader& reader_;
    const path folder_;
    const Unpack what_;
    Piece piece_;
    optional<Manifest> manifest_;
    string key_text_;
    map<string, FileEntry> found_;
};

}  // namespace

bool is_safe_entry_path(string_view name) {
    if (name.size() > 1 && name[1] == ':') return false;
    return std::ranges::none_of(split(name, '/'),
                                [](const string& part) { return part.empty() || part == "." || part == ".."; });
}

Manifest write_backup(const BackupSource& source, string_view password, const path& file, Progress& progress) {
    if (count_chars(password) < min_password_chars)
        throw Error("respaldo_clave_debil",
                    fmt::format("la contraseña del respaldo debe tener al menos {} caracteres", min_password_chars));
    return with_file_errors_as("respaldo", [&] { return write(source, password, file, progress); });
}

OpenedBackup read_backup(const path& file, string_view password, const path& folder, Unpack what, Progress& progress) {
    return with_file_errors_as("respaldo", [&] {
        BackupReader reader(file, password);
        reader.begin("Comprobando el respaldo", progress);
        reader.prove();
        reader.begin("Copiando los datos", progress);
        OpenedBackup opened = Unpacker(reader, folder, what).run();
        reader.prove();  // it was still the same file
        return opened;
    });
}

}  // namespace orvane
