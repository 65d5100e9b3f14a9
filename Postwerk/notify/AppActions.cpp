/*
 * Keeps the one action table, made on the first call.
 */
#include "Postwerk/notify/AppActions.h"

namespace Varnu {

app_actions_t& CAppActions::Table() {
    static app_actions_t table;
    return table;
}

} // namespace Varnu
