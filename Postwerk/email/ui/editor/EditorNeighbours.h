#pragma once

#include "Postwerk/email/send/draft/EMailDraftItemInfo.h"

#include <functional>
#include <optional>

// What writing mail asks of the address book. It puts itself into
// Table() before the program runs; the compose window hides what belongs to one that is missing. UI thread.

namespace Varnu::UI {
class CXmlForm;
}

namespace Varnu::PluginNS {

using recipient_ptr = CDraftAddressMetaInfoList::entry_ptr;
using recipient_list_ptr = boost::shared_ptr<CDraftAddressMetaInfoList>;

// A titled part of the address completion.
struct suggestion_section_t {
    enum type_t : int { other = 0, buddies = 2, keeps_its_order = 3 }; // a contact group's type

    std::wstring title;
    int type = other;
    std::vector<recipient_ptr> items;
};

class IRecipientBook {
public:
    using context_ptr = boost::shared_ptr<CEMailContext>;
    struct person_t {
        int id = 0;
        std::string name;
    };

    virtual ~IRecipientBook() = default;

    virtual std::optional<person_t> FindPerson(const context_ptr& context, const std::string& address) = 0;
    virtual recipient_ptr FindLabel(const context_ptr& context, int labelId) = 0; // as it is now, or null
    // The contacts and labels that match the text, without those that are entered already.
    virtual std::vector<suggestion_section_t> Suggest(const context_ptr& context, const std::string& text,
                                                      const recipient_list_ptr& entered, int limit) = 0;
    // The card of an address or a label. `otherAccount`: the mail is by now written from another one.
    virtual void ShowCard(const context_ptr& context, const recipient_ptr& recipient, bool otherAccount) = 0;
    // The dialog for picking recipients; it answers null for a cancel.
    virtual void Select(const context_ptr& context, UI::CXmlForm& owner, const recipient_list_ptr& entered,
                        const std::function<void(const recipient_list_ptr&)>& chosen) = 0;
};

struct editor_neighbours_t {
    static editor_neighbours_t& Table() {
        static editor_neighbours_t table;
        return table;
    }

    boost::shared_ptr<IRecipientBook> book;
};

} // namespace Varnu::PluginNS
