#pragma once

#include "DllUIWrapper/controls/table/TableViewWrapper.h"
#include "Postwerk/main/MainForm.h"
#include "platform/viewkit/Testing.h"
#include "tests/Postwerk/support/ServerAccount.h"
#include "tests/mailwire/servers/Dovecot.h"
#include "tests/sample/Letter.h"

#include <gmock/gmock.h>

#include <optional>

using ZQ::Testing::WaitFor;
using Texts = std::vector<std::wstring>;

// Waits until the expression has the value, and says what it was otherwise.
#define EXPECT_SOON(expression, ...)                                                                         \
    do {                                                                                                     \
        const std::decay_t<decltype(expression)> wanted = __VA_ARGS__;                                       \
        std::decay_t<decltype(expression)> last;                                                             \
        WaitFor([&] { return (last = expression) == wanted; });                                              \
        EXPECT_EQ(last, wanted) << #expression;                                                              \
    } while (false)

// The text of that id, in the tests' language.
std::wstring Said(const char* textId);
// Handles events for that long: for showing that something does not happen.
void Pause(int milliseconds);

// A table as a person sees it.
class Rows {
public:
    Rows(ZQ::UI::IUIObject* table, const char* titleControl);

    std::vector<ZQ::UI::IUIObject*> InSight() const; // headers too
    // Of every row in sight that has the control.
    Texts TextsOf(const char* control) const;
    Texts Titles() const { return TextsOf(m_titleControl); }
    Texts Selected() const;
    // Waits for the row.
    ZQ::UI::IUIObject* operator[](const std::wstring& title) const;

    Varnu::UI::CTableViewWrapper table;

private:
    const char* const m_titleControl;
};

// The main window, and a mailbox of the test's own at a real server.
class MainWindow : public testing::Test {
protected:
    MainWindow();
    ~MainWindow() override;

    static Dovecot& Server();
    void Put(const Letter& letter) const { letter.PutInto(Server(), user); }
    void CreateFolder(const std::string& name) const {
        Server().Admin({"mailbox", "create", "-u", user, name});
    }
    // Returns when the folders are known.
    void SignIn(int port = Server().GetTlsPort());
    // Returns when a search would find the word in that many mails. It overtakes what waits to be indexed.
    void AwaitIndex(const std::string& word, std::size_t mails) const;

    // The subjects of the mails in the server's folder that a search key such as "SEEN" finds, sorted.
    std::vector<std::string> OnServer(const std::string& folder, const std::string& key = "ALL") const;
    std::vector<std::string> FoldersOnServer() const;
    int FolderId(int type) const;

    ZQ::UI::IUIObject* Control(const char* name) const { return form->FindControl(name); }
    // Empty while the control is hidden.
    std::wstring Shown(const char* name) const;
    void Click(const char* name) const { ZQ::Testing::Click(Control(name)); }
    static void RightClick(ZQ::UI::IUIObject* control);
    // From the open menu, by text id.
    static void Pick(const char* textId);
    static bool MenuHas(const char* textId);

    const std::string user;
    Varnu::UI::CMainForm* const form = Varnu::UI::CreateMailForm();
    Rows list{Control("email_list"), "email_title"};
    Rows folders{Control("folder_listbox"), "title"};
    std::optional<ServerAccount> account;
};

// What message boxes answer.
constexpr int kYes = 0, kNo = 1;
