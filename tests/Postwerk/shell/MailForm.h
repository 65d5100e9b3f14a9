/*
 * Supplies a small main window, with a list control and a search field, whose actions add words to
 * one string. Whoever wants the actions asks QueryInterface for them by name, and a test then
 * compares the string.
 */
#pragma once

#include "Postwerk/desktop/hotkey/FormHotkeyActions.h"
#include "platform/viewkit/Testing.h"

#include <string>

// A main window that writes down what keys and menus ask of it.
class MailForm : public Varnu::UI::CXmlForm, public Varnu::UI::IMainFormHotkeyAction {
public:
    MailForm() : CXmlForm(Layout()) {}
    void* QueryInterface(const std::string& name) override {
        return name == "IMainFormHotkeyAction" ? static_cast<IMainFormHotkeyAction*>(this) : nullptr;
    }
    void DeleteMailInForm() override { asked += "delete "; }
    void ShiftDeleteMailInForm() override { asked += "delete for ever "; }
    void FocusToSearch() override { asked += "search "; }
    void ForwardSelectedMail() override { asked += "forward "; }
    void ReplyAllSelectedMail() override { asked += "reply to all "; }
    void ReplySelectedMail() override { asked += "reply "; }
    void PrintSelectedMail() override { asked += "print "; }

    // Holds the words in the order of the calls, each with a blank after it, and grows until a
    // test clears it.
    std::string asked;

private:
    // Static because it runs before the base class is built: the layout has to be registered by
    // the time CXmlForm receives its name.
    static std::string Layout() {
        ZQ::Testing::AddLayout("mails.xml", R"(<window id="main" text="Mails" width="600" height="300">
            <button name="email_list" text="x"/><edit name="search"/></window>)");
        return "mails.xml";
    }
};
