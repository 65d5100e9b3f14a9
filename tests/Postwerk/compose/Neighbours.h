/*
 * Swaps the compose window's shared table of neighbouring parts for the length of a test and
 * offers a fake address book to put into it. A Neighbours object empties the table when it is made
 * and writes the former content back when it goes; in between, a test fills the table through the
 * arrow.
 */
#pragma once

#include "Postwerk/email/ui/editor/EditorNeighbours.h"
#include "Postwerk/email/ui/editor/address/RecipientText.h"

#include <boost/make_shared.hpp>

// Whoever a test puts beside the compose window is gone after it.
class Neighbours {
public:
    using table_t = Varnu::PluginNS::editor_neighbours_t;

    // The exchange takes the former table out and leaves a default one in a single step.
    Neighbours() : m_former(std::exchange(table_t::Table(), {})) {}
    ~Neighbours() { table_t::Table() = m_former; }
    table_t* operator->() const { return &table_t::Table(); }

private:
    const table_t m_former;
};

// An address book with the label 7 and the person 3.
struct SmallBook : Varnu::PluginNS::IRecipientBook {
    using recipient_ptr = Varnu::PluginNS::recipient_ptr;
    using list_ptr = Varnu::PluginNS::recipient_list_ptr;

    std::optional<person_t> FindPerson(const context_ptr&, const std::string& address) override {
        return address == "eva@example.org" ? std::optional(person_t{3, name}) : std::nullopt;
    }
    recipient_ptr FindLabel(const context_ptr&, int id) override {
        const auto label = boost::make_shared<Varnu::PluginNS::CDraftAddressMetaInfo>();
        label->SetLabelInfo(id, title, {"eva@example.org", "dan@example.org"});
        // A label is built for whichever id is asked, but for any id except 7 the answer is null.
        return id == 7 ? label : nullptr;
    }
    std::vector<Varnu::PluginNS::suggestion_section_t> Suggest(const context_ptr& context, const std::string&,
                                                               const list_ptr&, int) override {
        const auto eva = Varnu::PluginNS::RecipientText::MakeAddress("EVA@example.org", name);
        return {{L"Friends", Varnu::PluginNS::suggestion_section_t::buddies, {FindLabel(context, 7), eva}}};
    }
    void ShowCard(const context_ptr&, const recipient_ptr& recipient, bool) override { card = recipient; }
    void Select(const context_ptr&, Varnu::UI::CXmlForm&, const list_ptr&,
                const std::function<void(const list_ptr&)>& chosen) override {
        // No dialog opens. The callback is kept, so the test decides when the choice arrives.
        answer = chosen;
    }

    std::string name = "Eva Demo", title = "Workshop team";
    recipient_ptr card;
    std::function<void(const list_ptr&)> answer;
};
