#pragma once

namespace Varnu::PluginNS {

// What a folder is to the program, as the store keeps it.
enum folder_type_t : int {
    folder_normal,
    folder_inbox,
    folder_sent,
    folder_allmail,
    folder_trash,
    folder_junk,
    folder_starred,
    folder_drafts,
    folder_hidden,
};

constexpr bool IsBinType(int type) {
    return type == folder_trash || type == folder_junk;
}

} // namespace Varnu::PluginNS
