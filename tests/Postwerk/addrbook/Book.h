/*
 * Gives tests an account's address book and helpers for its windows. Book takes its managers from
 * one context and waits for pending writes, both when it is made and after each person it adds.
 * Opened and Closed wait for a named control to come or go in any window.
 */
#pragma once

#include "Postwerk/addrbook/model/AddrBookAppResource.h"
#include "Postwerk/addrbook/model/ContactGroupManager.h"
#include "Postwerk/addrbook/model/ContactLabelManager.h"
#include "Postwerk/addrbook/ui/list/AddrBookListSectionData.h"
#include "platform/viewkit/Testing.h"

#include <gtest/gtest.h>

// An account's address book, with its built-in groups.
struct Book {
    explicit Book(const boost::shared_ptr<Varnu::CEMailContext>& account)
        : context(Varnu::CAddrBookContext::Of(account)) {
        Settle();
    }

    // Returns when all is written, and the UI thread has heard of it.
    void Settle() const {
        // An empty write is put behind the earlier ones, and its completion callback ends the
        // wait.
        bool done = false;
        context->ABAppRes()->Write([](auto&) {}, [&](bool) { done = true; });
        ZQ::Testing::WaitFor([&] { return done; });
    }

    Varnu::PluginNS::person_ptr Add(const std::string& name, const std::vector<std::string>& addresses,
                                    const std::string& card = "") const {
        // Filled by the callback, so it is null if no person has been reported by the time Settle
        // returns.
        Varnu::PluginNS::person_ptr added;
        data->CreateNewPerson(name, "", addresses, card, [&](const auto& person) { added = person; });
        Settle();
        return added;
    }

    // Has to stay the first member, as the others are initialised from it in the order of
    // declaration.
    const Varnu::ab_context_ptr context;
    const boost::shared_ptr<Varnu::PluginNS::IContactGroupManager> groups =
        context->ABAppRes()->ContactGroupManager();
    const boost::shared_ptr<Varnu::PluginNS::IContactPersonManager> persons =
        context->ABAppRes()->ContactPersonManager();
    const boost::shared_ptr<Varnu::PluginNS::IContactLabelManager> labels =
        context->ABAppRes()->ContactLabelManager();
    const boost::shared_ptr<Varnu::UI::IAddrBookListDataAction> data =
        Varnu::UI::IAddrBookListDataAction::GetAddrBookDataAction(context);
};

// Waits for a window with that control, and until that has its place.
inline ZQ::UI::IUIObject* Opened(const char* name) {
    if (!ZQ::Testing::WaitFor([&] { return ZQ::Testing::FindInWindows(name) != nullptr; }))
        throw std::runtime_error(std::string("no window has ") + name);
    ZQ::Testing::Settle();
    // Looked up anew, as settling may have changed the windows since the first find.
    return ZQ::Testing::FindInWindows(name);
}

// Gives false when time runs out, where Opened throws, so the caller has to check the result.
inline bool Closed(const char* name) {
    return ZQ::Testing::WaitFor([&] { return !ZQ::Testing::FindInWindows(name); });
}
