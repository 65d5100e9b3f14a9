/*
 * A test fixture that unfolds the main window's part for correspondents and reads its rows. Begin
 * has to run first, since Address and Categories go through the signed-in account, whose managers
 * tests can ask directly.
 */
#pragma once

#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/email/model/address/EMailAddress.h"
#include "Postwerk/email/model/address/EMailAddressManager.h"
#include "Postwerk/email/model/address/EmailContactGroupManager.h"
#include "tests/Postwerk/main/MainWindow.h"

// The main window with its part for mail by correspondent unfolded.
class Correspondents : public MainWindow {
protected:
    // Returns when the inbox has that many conversations.
    void Begin(std::size_t conversations) {
        SignIn();
        EXPECT_SOON(list.Titles().size(), conversations);
        Click("cbx_dialoga_group");
        // The click returns before the rows are there, so the five categories are awaited to keep
        // a test from reading them too early.
        EXPECT_SOON(categories.Titles().size(), 5u);
    }

    boost::shared_ptr<Varnu::PluginNS::CEMailAddress> Address(const std::string& text) const {
        return (*account)->AppRes()->EMailAddressManager()->GetEMailAddress(text);
    }
    auto Categories() const { return (*account)->AppRes()->EmailContactGroupManager(); }

    Rows people{Control("contact_listview"), "email_lab"};
    Rows members{Control("contactgroup_listview"), "email_lab"};
    Rows categories{Control("contactgroup_tableview"), "emailcontact_group_title"};
};
