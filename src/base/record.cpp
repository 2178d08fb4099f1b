#include "base/record.hpp"

#include "base/text.hpp"

#include <boost/json.hpp>

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>
#include <numeric>

namespace orvane {
namespace {

void write_number(double value, string& to) {
    if (!std::isfinite(value)) {
        to += "null";
        return;
    }
    string text = fmt::format("{}", value);
    to += text;
    if (text.find_first_of(".e") == string::npos) to += ".0";
}

// What the page sent, as a refusal names it.
string what_is(const json::value& value) {
    string text;
    switch (value.kind()) {
        case json::kind::null:
            return "null";
        case json::kind::bool_:
            return value.get_bool() ? "boolean `true`" : "boolean `false`";
        case json::kind::int64:
            return fmt::format("integer `{}`", value.get_int64());
        case json::kind::uint64:
            return fmt::format("integer `{}`", value.get_uint64());
        case json::kind::double_:
            return write_number(value.get_double(), text), "floating point `" + text + "`";
        case json::kind::string:
            return write_text(value.get_string(), text), "string " + text;
        case json::kind::array:
            return "sequence";
        default:
            return "map";
    }
}

[[noreturn]] void wrong_type(const json::value& value, string_view expected) {
    throw Unreadable{fmt::format("invalid type: {}, expected {}", what_is(value), expected)};
}

void write_value(const json::value& value, string& to) {
    if (auto* object = value.if_object()) {
        vector<string_view> names;
        for (auto& member : *object) names.emplace_back(member.key());
        std::ranges::sort(names);
        to += '{';
        for (size_t i = 0; i < names.size(); ++i) {
            if (i > 0) to += ',';
            write_text(names[i], to);
            to += ':';
            write_value(object->at(names[i]), to);
        }
        to += '}';
    } else if (auto* list = value.if_array()) {
        to += '[';
        for (size_t i = 0; i < list->size(); ++i) {
            if (i > 0) to += ',';
            write_value((*list)[i], to);
        }
        to += ']';
    } else if (auto* text = value.if_string()) {
        write_text(*text, to);
    } else if (auto* number = value.if_double()) {
        write_number(*number, to);
    } else {
        to += json::serialize(value);
    }
}

void* member_of(void* record, const Member& member) { return static_cast<char*>(record) + member.offset; }
const void* member_of(const void* record, const Member& member) {
    return static_cast<const char*>(record) + member.offset;
}

// The page sends objects; a list of the values in their order reads the same.
void read_in_order(const RecordType& type, const json::array& list, void* into) {
    size_t at = 0;
    for (auto& member : type.members) {
        if (member.mark == Mark::row_only) continue;
        if (at < list.size()) member.type().read(list[at], member_of(into, member));
        else if (member.mark != Mark::may_miss)
            throw Unreadable{
                fmt::format("invalid length {}, expected struct {} with {} elements", at, type.name,
                            std::ranges::count_if(type.members, [](auto& one) { return one.mark != Mark::row_only; }))};
        ++at;
    }
    if (list.size() > at)
        throw Unreadable{fmt::format("invalid length {}, expected fewer elements in array", list.size())};
}

void write_members(const RecordType& type, const void* from, string& to) {
    for (auto& member : type.members) {
        if (member.mark == Mark::row_only) continue;
        if (to.back() != '{') to += ',';
        if (member.mark == Mark::flat) {
            string nested;
            member.type().write(member_of(from, member), nested);
            if (nested.size() == 2) to.pop_back();  // an empty record leaves no comma behind
            to.append(nested, 1, nested.size() - 2);
            continue;
        }
        to += '"';
        to += member.name;
        to += "\":";
        member.type().write(member_of(from, member), to);
    }
}

}  // namespace

const Type text_type{[](const json::value& from, void* into) {
                         auto* text = from.if_string();
                         if (!text) wrong_type(from, "a string");
                         static_cast<string*>(into)->assign(text->data(), text->size());
                     },
                     [](const void* from, string& to) { write_text(*static_cast<const string*>(from), to); },
                     [](Row& row, void* into) { *static_cast<string*>(into) = row.text(); },
                     [](Describer& page) { page.text = "string"; }};

const Type boolean_type{[](const json::value& from, void* into) {
                            if (!from.is_bool()) wrong_type(from, "a boolean");
                            *static_cast<bool*>(into) = from.get_bool();
                        },
                        [](const void* from, string& to) { to += *static_cast<const bool*>(from) ? "true" : "false"; },
                        [](Row& row, void* into) { *static_cast<bool*>(into) = row.integer() != 0; },
                        [](Describer& page) { page.text = "boolean"; }};

const Type number_type{[](const json::value& from, void* into) {
                           if (!from.is_number()) wrong_type(from, "f64");
                           *static_cast<double*>(into) = from.to_number<double>();
                       },
                       [](const void* from, string& to) { write_number(*static_cast<const double*>(from), to); },
                       [](Row& row, void* into) { *static_cast<double*>(into) = row.real(); },
                       [](Describer& page) { page.text = "number"; }};

const Type json_type{[](const json::value& from, void* into) { *static_cast<json::value*>(into) = from; },
                     [](const void* from, string& to) { write_value(*static_cast<const json::value*>(from), to); },
                     [](Row& row, void* into) { *static_cast<json::value*>(into) = json::parse(row.text()); },
                     [](Describer& page) { page.text = "unknown"; }};

void Described::read_integer(const json::value& from, int64_t least, uint64_t most, const char* expected, void* into,
                             int size) {
    bool fits;
    uint64_t bits;
    if (auto* signed_number = from.if_int64()) {
        fits = *signed_number >= least && (*signed_number < 0 || uint64_t(*signed_number) <= most);
        bits = uint64_t(*signed_number);
    } else if (auto* large = from.if_uint64()) {
        fits = *large <= most;
        bits = *large;
    } else {
        wrong_type(from, expected);
    }
    if (!fits) throw Unreadable{fmt::format("invalid value: {}, expected {}", what_is(from), expected)};
    std::memcpy(into, &bits, size);  // the low bytes: this program runs on little-endian machines
}

void Described::write_integer(int64_t value, string& to) {
    fmt::format_int text(value);
    to.append(text.data(), text.size());
}
void Described::write_unsigned(uint64_t value, string& to) { fmt::format_to(std::back_inserter(to), "{}", value); }
int64_t Described::integer_column(Row& row) { return row.integer(); }
bool Described::null_column(Row& row) { return row.is_null(); }
void Described::skip_column(Row& row) { row.skip(); }
bool Described::is_null(const json::value& from) { return from.is_null(); }

size_t Described::list_size(const json::value& from) {
    if (!from.is_array()) wrong_type(from, "a sequence");
    return from.get_array().size();
}

const json::value& Described::list_item(const json::value& from, size_t at) { return from.get_array()[at]; }

void Described::each_member(const json::value& from, const function<void(string_view, const json::value&)>& visit) {
    if (!from.is_object()) wrong_type(from, "a map");
    for (auto& member : from.get_object()) visit(member.key(), member.value());
}

int64_t Described::read_key(string_view name, int64_t least, int64_t most) {
    int64_t key = 0;
    auto [end, error] = std::from_chars(name.begin(), name.end(), key);
    if (error != std::errc() || end != name.end() || key < least || key > most)
        throw Unreadable{fmt::format("invalid key `{}`, expected a whole number from {} to {}", name, least, most)};
    return key;
}

size_t Described::read_variant(const json::value& from, const vector<string>& texts) {
    if (!from.is_string()) wrong_type(from, "string or map");
    string_view text = from.get_string();
    auto at = std::ranges::find(texts, text);
    if (at == texts.end()) {
        string list = "`" + join(texts, texts.size() == 2 ? "` or `" : "`, `") + "`";
        throw Unreadable{
            fmt::format("unknown variant `{}`, expected {}{}", text, texts.size() > 2 ? "one of " : "", list)};
    }
    return at - texts.begin();
}

size_t Described::variant_column(Row& row, const vector<string>& texts) {
    string_view text = row.text();
    auto at = std::ranges::find(texts, text);
    if (at == texts.end()) refuse("valor desconocido: {}", text);
    return at - texts.begin();
}

RecordType::RecordType(string name, vector<Member> members) : name(std::move(name)), members(std::move(members)) {
    by_name.resize(this->members.size());
    std::iota(by_name.begin(), by_name.end(), 0);
    std::ranges::sort(by_name, {}, [&](int i) {  // flat ones last: they may tell of missing members
        auto& member = this->members[i];
        return std::pair(member.mark == Mark::flat, string_view(member.name));
    });
}

void Described::read_record(const RecordType& type, const json::value& from, void* into) {
    bool has_order = std::ranges::none_of(type.members, [](auto& member) { return member.mark == Mark::flat; });
    if (auto* list = from.if_array(); list && has_order) return read_in_order(type, *list, into);
    auto* object = from.if_object();
    if (!object) wrong_type(from, "struct " + type.name);
    const Member* missing = nullptr;
    for (uint16_t i : type.by_name) {
        auto& member = type.members[i];
        if (member.mark == Mark::row_only) continue;
        if (member.mark == Mark::flat) member.type().read(from, member_of(into, member));
        else if (auto* value = object->if_contains(member.name)) member.type().read(*value, member_of(into, member));
        else if (member.mark == Mark::plain && !member.type().optional && (!missing || &member < missing))
            missing = &member;
    }
    if (missing) throw Unreadable{fmt::format("missing field `{}`", missing->name)};
}

void Described::write_record(const RecordType& type, const void* from, string& to) {
    to += '{';
    write_members(type, from, to);
    to += '}';
}

// The tests have their own, which looks at the names too.
[[gnu::weak]] void Described::record_columns(const RecordType& type, Row& row, void* into) {
    for (auto& member : type.members) member.type().column(row, member_of(into, member));
}

void write_text(string_view text, string& to) {
    to += '"';
    size_t plain = 0;
    for (size_t at = 0; at < text.size(); ++at) {
        unsigned char byte = text[at];
        if (byte >= 0x20 && byte != '"' && byte != '\\') continue;
        to.append(text, plain, at - plain);
        plain = at + 1;
        size_t known = string_view("\"\\\b\f\n\r\t").find(byte);
        if (known != string_view::npos) to += {'\\', "\"\\bfnrt"[known]};
        else fmt::format_to(std::back_inserter(to), "\\u{:04x}", byte);
    }
    to.append(text, plain);
    to += '"';
}

string to_json(const Type& type, const void* value) {
    string text;
    type.write(value, text);
    return text;
}

void from_json(const Type& type, string_view text, void* into) {
    boost::system::error_code error;
    auto value = json::parse(text, error);
    if (error) throw Unreadable{error.message()};
    type.read(value, into);
}

void Describer::record(const RecordType& type) {
    string name = type.name;
    // A record with optional members that travels both ways has two faces: the page may leave them out, the program
    // never does.
    bool optional_members = std::ranges::any_of(
        type.members, [](auto& member) { return member.mark == Mark::may_miss || member.type().optional; });
    if (argument && optional_members && !name.ends_with("Input")) name += "Input";
    if (claim(name, &type)) {
        string body, flat;
        for (auto& member : type.members) {
            if (member.mark == Mark::row_only) continue;
            member.type().describe(*this);
            if (member.mark == Mark::flat) {
                flat += " & " + text;
                continue;
            }
            bool may_miss = argument && (member.mark == Mark::may_miss || member.type().optional);
            body += fmt::format("    {}{}: {};\n", member.name, may_miss ? "?" : "", text);
        }
        declared[name] = fmt::format("export type {} = {{\n{}}}{};\n", name, body, flat);
    }
    text = name;
}

void Describer::tagged(const RecordType& type, string_view kind_with_members) {
    type.members[0].type().describe(*this);
    string kinds = text, any_kind = fmt::format("kind: {};", kinds);
    record(type);
    string& declaration = declared[text];
    size_t at = declaration.find(any_kind);
    if (at == string::npos) return;  // described before
    declaration.replace(at, any_kind.size(), fmt::format("kind: \"{}\";", kind_with_members));
    declaration.insert(declaration.rfind(';'),
                       fmt::format(" | {{ kind: Exclude<{}, \"{}\"> }}", kinds, kind_with_members));
}

void Describer::texts(const string& name, const vector<string>& texts) {
    string list;
    for (auto& one : texts) list += (list.empty() ? "\"" : " | \"") + one + "\"";
    if (claim(name, &texts)) declared[name] = fmt::format("export type {} = {};\n", name, list);
    text = name;
}

bool Describer::claim(const string& name, const void* owner) {
    auto [known, first] = owners_.try_emplace(name, owner);
    if (known->second != owner) throw std::logic_error("two types share the name " + name);
    return first;
}

}  // namespace orvane
