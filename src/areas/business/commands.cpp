#include "areas/business/profile.hpp"
#include "areas/business/rates.hpp"
#include "areas/commands.hpp"

namespace orvane {

vector<Command> business_commands() {
    return {
        command("business", anyone, load_business_profile),
        command("set_rate", "config.editar", set_rate, "currency", "date", "rateE6", "note"),
    };
}

}  // namespace orvane
