/*
 * Checks that a key press leads to the right action of the window in front, by way of the table in
 * CHotKeyMapping. Press() shows a form, brings it to the front, focuses a control and sends the
 * key. The forms offer their actions through QueryInterface and record what was asked, which the
 * tests then compare. The mapping is one shared instance, set up once for the suite.
 */
#include "DllUIWrapper/platform/DllApplication.h"
#include "MailForm.h"
#include "Postwerk/desktop/hotkey/HotKeyMapping.h"
#include "platform/viewkit/Testing.h"

#include <gtest/gtest.h>

#include <string>

using namespace Varnu;
using namespace ZQ::Testing;
using HotKeyNS::CHotKeyMapping;

namespace {

class EditorForm : public UI::CXmlForm, public UI::IEditorFormHotkeyAction {
public:
    EditorForm() : CXmlForm("editor.xml") {}
    void* QueryInterface(const std::string& name) override {
        // The cast matters: the result travels as void*, and with two base classes the address of
        // the interface may differ from that of the form.
        return name == "IEditorFormHotkeyAction" ? static_cast<UI::IEditorFormHotkeyAction*>(this) : nullptr;
    }
    void SendEMail() override { ++sent; }

    int sent = 0;
};

class HotKeyTest : public testing::Test {
protected:
    static void SetUpTestSuite() {
        // The layout must be known before the first EditorForm is made, since the form names it in
        // its constructor.
        AddLayout("editor.xml", R"(<window id="email_editor"><richedit name="text" weight="1"/></window>)");
        CHotKeyMapping::GetInstance()->Init();
    }
    ~HotKeyTest() override {
        m_mails->Close();
        m_editor->Close();
        Settle();
    }

    static void Press(UI::CXmlForm* form, const char* control, int key, int modifiers = 0) {
        form->Show();
        form->SetForegroundWindow();
        // The window has to be in front before the control gets the focus, or the key could reach
        // another one.
        Settle();
        form->FindControl(control)->SetFocus();
        PressKey(key, modifiers);
    }

    MailForm* const m_mails = new MailForm;
    EditorForm* const m_editor = new EditorForm;
};

TEST_F(HotKeyTest, AskTheWindowInFront) {
    using namespace ZQ::Types;
    for (const char key : {'F', 'L', 'R', 'P'})
        Press(m_mails, "email_list", key, Ctrl);
    Press(m_mails, "email_list", 'R', Ctrl | Shift);
    Press(m_mails, "email_list", KeyDelete);
    Press(m_mails, "email_list", KeyDelete, Shift);
    // Adds nothing to the record: sending belongs to the editor.
    Press(m_mails, "email_list", KeyReturn, Ctrl);
    EXPECT_EQ(m_mails->asked, "search forward reply print reply to all delete delete for ever ");
    m_mails->asked.clear();

    Press(m_mails, "search", KeyDelete); // edits the text
    Press(m_editor, "text", KeyReturn, Ctrl);
    // The editor has no reply action, and the key must not pass through to the mail window behind
    // it.
    Press(m_editor, "text", 'R', Ctrl);
    EXPECT_EQ(m_mails->asked, "");
    EXPECT_EQ(m_editor->sent, 1);
}

TEST_F(HotKeyTest, CloseAWindowInWhichOneWrites) {
    // Taken before the extra editor opens, so the count returns to it once the key has closed that
    // editor. Closing may take a moment, hence the waiting below.
    const auto before = CDllApplication::GetWindows().size();
    for (const auto& [key, modifiers] : {std::pair<int, int>(ZQ::Types::KeyEscape, 0), {'W', Ctrl}}) {
        Press(new EditorForm, "text", key, modifiers);
        EXPECT_TRUE(WaitFor([&] { return CDllApplication::GetWindows().size() == before; })) << key;
    }
}

TEST_F(HotKeyTest, TheTableMayBeWrong) {
    // Faulty tables, and faulty entries within a list, are passed over: a lone object, a number,
    // an unknown function and an entry without a key. The sound entry after them still counts, so
    // Ctrl+2 works while Ctrl+1 does nothing.
    for (const char* table :
         {"", "[", "{}", "[]", R"({"function": "PrintSelectedMail", "key": "Ctrl+1"})",
          R"([7, {"function": "Unknown", "key": "Ctrl+1"}, {"function": "PrintSelectedMail"},
                                  {"function": "PrintSelectedMail", "key": "Ctrl+2", "view": "email_list", "window": "none"}])"})
        CHotKeyMapping::GetInstance()->Register(table);
    Press(m_mails, "email_list", '1', Ctrl);
    EXPECT_EQ(m_mails->asked, "");
    // The entry names the view "email_list", so the same key does nothing while the search field
    // has the focus.
    Press(m_mails, "search", '2', Ctrl);
    EXPECT_EQ(m_mails->asked, "");
    Press(m_mails, "email_list", '2', Ctrl);
    EXPECT_EQ(m_mails->asked, "print ");
}

} // namespace
