#pragma once

#include <string>
#include <unordered_set>

namespace Varnu {
class CEMailContext;
}

namespace Varnu::UI {

// The address of one of the module's pages, with the person's language in it:
//     CPageAddress("event").Add("eventId", id).AddLocale().Get()
class CPageAddress {
public:
    explicit CPageAddress(const std::string& page);

    CPageAddress& Add(const char* key, const std::string& value); // escapes the value
    CPageAddress& Add(const char* key, int value) { return Add(key, std::to_string(value)); }
    CPageAddress& AddLocale();
    // The session, the language, the account's address and how often the person has chosen a picture: what
    // every page that shows mails is told.
    CPageAddress& AddSession(const std::string& sessionId, CEMailContext& context);

    std::wstring Get() const;

private:
    std::string m_address;
};

// A page that shows mails, and the new id of the session that its owner has to register.
struct session_page_t {
    std::string sessionId;
    std::wstring address;
};

// The mails exchanged with these addresses.
session_page_t CorrespondentPage(CEMailContext& context, const std::unordered_set<int>& addressIds);

} // namespace Varnu::UI
