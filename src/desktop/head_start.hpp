// The page needs a while to load, in a process of its own. What it is going to ask first is answered meanwhile.
#pragma once

#include "desktop/dispatch.hpp"

#include <boost/json/value.hpp>

#include <deque>

namespace orvane {

class HeadStart {
public:
    explicit HeadStart(Program& program);  // from here on, the program is reached through this alone

    void dispatch(string_view message, const Reply& reply);

private:
    struct Answered {
        json::value call;
        string answer;
    };

    void answer_ahead(string_view command, json::object args = {});

    Program& program_;
    std::deque<Answered> ahead_;  // in the order in which the page asks
};

}  // namespace orvane
