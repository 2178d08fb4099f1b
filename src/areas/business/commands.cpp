#include "areas/commands.hpp"
#include "areas/business/backups.hpp"
#include "areas/business/numbering.hpp"
#include "areas/business/profile.hpp"
#include "areas/business/rates.hpp"
#include "areas/business/settled_months.hpp"

namespace orvane {

vector<Command> business_commands() {
    return {
        command("business", signed_in, load_business_profile),
        command("update_business", "config.editar", update_business, "patch"),
        command("set_business_logo", "config.editar", set_business_logo, "logo"),

        command("sequences", "config.ver", sequences),
        command("update_sequence", "config.editar", update_sequence, "docType", "prefix", "nextNumber", "width"),

        command("currencies", signed_in, currencies),
        command("rates", signed_in, rates, "currency"),
        command("set_rate", "config.editar", set_rate, "currency", "date", "rateE6", "note"),

        command("settled_months", signed_in, settled_months, "booked", "taxed"),

        command("create_backup", "respaldos.crear", create_backup, "password"),
        command("restore_backup", anyone, restore_backup, "path", "password"),
    };
}

}  // namespace orvane
