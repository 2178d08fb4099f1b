// Opening a business of ten years proves its whole audit log, which takes about as long as the page needs to load. So
// the business that the page is going to ask for is opened meanwhile.
#pragma once

#include "desktop/dispatch.hpp"

#include <future>

namespace orvane {

class HeadStart {
public:
    explicit HeadStart(Program& program);  // from here on, the program is reached through this alone

    void dispatch(string_view message, const Reply& reply);

private:
    Program& program_;
    optional<string> uid_;
    std::shared_future<string> answer_;  // of open_company
};

}  // namespace orvane
