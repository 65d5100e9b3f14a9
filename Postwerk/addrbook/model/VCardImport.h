#pragma once

#include "Postwerk/addrbook/model/ContactPersonManager.h"

namespace Varnu::PluginNS {

struct vcard_import_t {
    std::vector<new_person_t> persons; // without a group; each keeps the text of their card as it came
    std::vector<std::wstring> refusedFiles;
    int endlessCards = 0;
    int cardsWithoutAddress = 0;
    int cardsOfKnownAddresses = 0; // all of them another card's
};

// An address that several cards have belongs to the first. Any thread.
vcard_import_t ReadVCardFiles(const std::vector<std::wstring>& paths);

} // namespace Varnu::PluginNS
