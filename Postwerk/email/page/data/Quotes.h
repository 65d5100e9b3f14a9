#pragma once

#include "Postwerk/email/model/Forward.h"

#include <map>
#include <set>
#include <string>

namespace Varnu::PluginNS {
class IEMailInfoManager;
}

namespace Varnu::UI {

// What mails quote, and the earlier mails of their conversations. Made on the UI thread, for use on any.
class CQuotes {
public:
    CQuotes(PluginNS::IEMailInfoManager& store, const PluginNS::email_list_t& mails);

    std::size_t GetSize() const; // of the texts

    // The mails whose quotes say something that stands in no earlier mail: somebody has written it between
    // the lines, or in a mail that the person never got.
    std::set<int> FindRemarks() const;

private:
    std::map<int, std::vector<int>> m_earlier; // by mail
    std::map<int, int> m_answered;             // by mail, where it is one of these
    // Mails that answer one which isn't here, and how many letters may stand above what their quotes begin
    // with.
    std::map<int, std::size_t> m_answerMissing;
    std::map<int, std::string> m_texts;
    std::set<int> m_strangers;
};

} // namespace Varnu::UI
