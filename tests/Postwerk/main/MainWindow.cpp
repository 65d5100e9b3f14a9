/*
 * Carries out what the window tests share: a user of the test's own at one common mail server,
 * signing in, and reading results back from both sides. The window is read through its rows,
 * controls and menus, the server through admin commands whose output is sorted for comparison.
 * What arrives through events is awaited with WaitFor. FolderId and AwaitIndex dereference the
 * account, so one must have been set up before they are called.
 */
#include "tests/Postwerk/main/MainWindow.h"

#include "DllUIWrapper/helper/LangUtils.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/store/fulltext/EMailFullTextSearchDatabase.h"

#include <boost/algorithm/string.hpp>

#include <algorithm>
#include <future>
#include <sstream>

using namespace Varnu;

namespace {

// The line break at the end adds no empty entry, and an empty text gives an empty list, which
// tests can compare with {}.
std::vector<std::string> SortedLines(const std::string& text) {
    std::vector<std::string> lines;
    std::istringstream stream(text);
    for (std::string line; std::getline(stream, line);)
        lines.push_back(line);
    std::ranges::sort(lines);
    return lines;
}

std::string NewUser() {
    static int count = 0;
    return "user" + std::to_string(++count) + "@example.org";
}

} // namespace

std::wstring Said(const char* textId) {
    return LangUtils::GetMText(textId);
}

void Pause(int milliseconds) {
    // The condition never holds, so the wait runs for its full time.
    WaitFor([] { return false; }, milliseconds);
}

Rows::Rows(ZQ::UI::IUIObject* control, const char* titleControl) : m_titleControl(titleControl) {
    table.Attach(control);
}

std::vector<ZQ::UI::IUIObject*> Rows::InSight() const {
    std::vector<ZQ::UI::index_path_t> paths;
    table.GetVisibleCells(paths);
    std::vector<ZQ::UI::IUIObject*> rows;
    for (const auto path : paths)
        rows.push_back(table.GetVisibleCellByIndex(path));
    return rows;
}

// A hidden control adds an empty text, so its row still counts. Rows without the control, such as
// headers, add nothing.
Texts Rows::TextsOf(const char* control) const {
    Texts texts;
    for (ZQ::UI::IUIObject* row : InSight())
        if (ZQ::UI::IUIObject* const text = row->FindChild(control))
            texts.push_back(text->GetVisible() == 1 ? text->GetText() : L"");
    return texts;
}

Texts Rows::Selected() const {
    Texts texts;
    for (ZQ::UI::IUIObject* row : InSight())
        if (row->IsSelected())
            texts.push_back(row->FindChild(m_titleControl)->GetText());
    return texts;
}

ZQ::UI::IUIObject* Rows::operator[](const std::wstring& title) const {
    ZQ::UI::IUIObject* found = nullptr;
    // Looks again at the rows in sight on each try. With equal titles the last one wins, and a row
    // scrolled out of sight is not found.
    WaitFor([&] {
        for (ZQ::UI::IUIObject* row : InSight())
            if (ZQ::UI::IUIObject* const text = row->FindChild(m_titleControl);
                text && text->GetText() == title)
                found = row;
        return found != nullptr;
    });
    if (!found)
        throw std::runtime_error("no row " + testing::PrintToString(title) + " in " +
                                 testing::PrintToString(Titles()));
    return found;
}

MainWindow::MainWindow() : user(NewUser()) {
    ZQ::Testing::TakeMessages();
}

// As a member the account would be destroyed only after this body, when the window is already
// closed. It is reset here so that it goes first.
MainWindow::~MainWindow() {
    account.reset();
    form->ForceClose();
    ZQ::Testing::Settle();
}

Dovecot& MainWindow::Server() {
    // Started at the first use and then shared by the tests of the process.
    static Dovecot server({.settings = kAllSystemFolders});
    return server;
}

void MainWindow::SignIn(int port) {
    auto servers = RecordFor(Server());
    servers.imapAddress = "localhost:" + std::to_string(port);
    account.emplace(servers, user);
    // A known trash folder serves as the sign that the folders have come. A failed ASSERT leaves
    // just this function, and the test goes on.
    ASSERT_TRUE(WaitFor([&] { return FolderId(PluginNS::folder_trash) != 0; }));
}

void MainWindow::AwaitIndex(const std::string& word, std::size_t mails) const {
    ASSERT_TRUE(WaitFor([&] {
        // A promise takes one value, so each try needs a new one. The callback shares its
        // ownership, and get() blocks until it has been called.
        const auto found = std::make_shared<std::promise<std::size_t>>();
        (*account)->AppRes()->EMailFullTextSearchDatabase()->Query(
            {{"keyword", word}}, int(mails), [found](const auto& ids) { found->set_value(ids.size()); });
        return found->get_future().get() == mails;
    })) << word;
}

std::vector<std::string> MainWindow::OnServer(const std::string& folder, const std::string& key) const {
    const std::string table =
        Server().Admin({"-f", "tab", "fetch", "-u", user, "hdr.subject", "mailbox", folder, key});
    // Cuts off the heading line: "hdr.subject\nB\nA\n" becomes {"A", "B"}. Without any line break
    // npos + 1 is 0, and the whole text is kept.
    return SortedLines(table.substr(table.find('\n') + 1));
}

std::vector<std::string> MainWindow::FoldersOnServer() const {
    auto names = SortedLines(Server().Admin({"mailbox", "list", "-u", user}));
    for (const char* system : {"INBOX", "Sent", "Archive", "Junk", "Trash"})
        std::erase(names, system);
    return names;
}

int MainWindow::FolderId(int type) const {
    return (*account)->AppRes()->EMailFolderMapping()->GetFolderId(type);
}

std::wstring MainWindow::Shown(const char* name) const {
    return Control(name)->GetVisible() == 1 ? Control(name)->GetText() : L"";
}

void MainWindow::RightClick(ZQ::UI::IUIObject* control) {
    ZQ::Testing::Click(control, ZQ::Testing::Button::Right);
    ASSERT_TRUE(WaitFor([] { return !ZQ::Testing::MenuTitles().empty(); }));
}

void MainWindow::Pick(const char* textId) {
    EXPECT_TRUE(ZQ::Testing::PickFromMenu(Said(textId))) << textId;
}

bool MainWindow::MenuHas(const char* textId) {
    // Does not wait, and is also false when no menu is open, so open the menu before checking that
    // an entry is absent.
    return std::ranges::count(ZQ::Testing::MenuTitles(), Said(textId));
}
