// The page needs a while to load, in a process of its own. What it is going to ask first is answered meanwhile, and
// given to it all at once.
#pragma once

#include "desktop/dispatch.hpp"

#include <boost/json/value.hpp>

namespace orvane {

class HeadStart {
public:
    explicit HeadStart(Program& program);  // from here on, the program is reached through this alone

    // A page that begins asks `ahead`, and hears [[question, answer], …] in the order in which it is going to ask.
    void ask(string_view message, const Reply& reply);

private:
    void answer(const json::value& question);

    Program& program_;
    string answers_;
    bool ready_ = false;                // until then the program belongs to the worker,
    vector<function<void()>> waiting_;  // and these calls wait for it
};

}  // namespace orvane
