// The one source of time. The database asks it too, so that both see the same moment.
#pragma once

#include "base/prelude.hpp"

#include <chrono>

namespace orvane {

using Time = std::chrono::sys_time<std::chrono::nanoseconds>;

Time now();
string time_text(Time time);                  // 2025-03-14T18:00:00.25Z
optional<Time> parse_time(string_view text);  // the same form
string now_text();
string local_date(Time time);
string today();      // the local date
string utc_today();  // legal rules count by it

void stop_clock(Time at);  // for tests: the clock stands still there until it is set again

}  // namespace orvane
