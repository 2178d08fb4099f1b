#include "base/clock.hpp"

#include <fmt/format.h>

#include <atomic>
#include <ctime>

namespace orvane {
namespace {

constexpr int64_t running = INT64_MIN;
std::atomic<int64_t> stopped_at = running;

string date_text(const tm& date) {
    return fmt::format("{:04}-{:02}-{:02}", date.tm_year + 1900, date.tm_mon + 1, date.tm_mday);
}

}  // namespace

Time now() {
    if (int64_t at = stopped_at; at != running) return Time(std::chrono::nanoseconds(at));
    return std::chrono::system_clock::now();
}

void stop_clock(Time at) { stopped_at = at.time_since_epoch().count(); }

string time_text(Time time) {
    auto seconds = std::chrono::floor<std::chrono::seconds>(time);
    time_t count = seconds.time_since_epoch().count();
    tm utc{};
    gmtime_r(&count, &utc);
    string text = fmt::format("{}T{:02}:{:02}:{:02}", date_text(utc), utc.tm_hour, utc.tm_min, utc.tm_sec);
    if (auto fraction = (time - seconds).count(); fraction != 0) {
        text += fmt::format(".{:09}", fraction);
        text.erase(text.find_last_not_of('0') + 1);
    }
    return text + "Z";
}

optional<Time> parse_time(string_view text) {
    int year, month, day, hour, minute, second, read = 0;
    string copy(text);
    if (sscanf(copy.c_str(), "%4d-%2d-%2dT%2d:%2d:%2d%n", &year, &month, &day, &hour, &minute, &second, &read) != 6)
        return nullopt;
    int64_t nanoseconds = 0;
    size_t at = read;
    if (at < copy.size() && copy[at] == '.')
        for (int64_t unit = 100'000'000; ++at < copy.size() && isdigit(copy[at]); unit /= 10)
            nanoseconds += unit * (copy[at] - '0');
    if (copy.substr(at) != "Z") return nullopt;
    using namespace std::chrono;
    year_month_day date{std::chrono::year(year), std::chrono::month(month), std::chrono::day(day)};
    if (!date.ok()) return nullopt;
    return sys_days(date) + hours(hour) + minutes(minute) + seconds(second) + std::chrono::nanoseconds(nanoseconds);
}

string now_text() { return time_text(now()); }

string local_date(Time time) {
    time_t seconds = std::chrono::floor<std::chrono::seconds>(time).time_since_epoch().count();
    tm local{};
    localtime_r(&seconds, &local);
    return date_text(local);
}

string today() { return local_date(now()); }

string utc_today() { return now_text().substr(0, 10); }

}  // namespace orvane
