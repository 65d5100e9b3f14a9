/*
 * Tries the dialog wrappers with no user present. A test first lays down the answer with
 * AnswerMessageBox or AnswerFilePanel and then calls the wrapper that is to receive it, so these
 * two calls have to stay in that order. A message box returns its answer directly, while toasts
 * and file dialogs are checked after Settle has run what is pending.
 */
#include "DllUIWrapper/dlg/FileDialogs.h"
#include "DllUIWrapper/dlg/MessageBoxDialog.h"
#include "DllUIWrapper/dlg/ToastDialog.h"
#include "platform/viewkit/Dialogs.h"
#include "platform/viewkit/Testing.h"

#include <gmock/gmock.h>

#include <thread>

using namespace Varnu::UI;
using namespace ZQ::Testing;
using testing::ElementsAre;

TEST(MessageBox, MapsTheAnswers) {
    // Both functions give 1, 2 or 3, but from different native values: 1 comes from AnswerOK in
    // the first and from AnswerYes in the second. A plain 0 counts as cancel in the second and
    // gives 2.
    const struct {
        int (*ask)(const std::wstring&);
        int native, answer;
    } cases[] = {
        {IMessageBoxAction::ShowModalMessageYesNo, ZQ::UI::AnswerOK, 1},
        {IMessageBoxAction::ShowModalMessageYesNo, ZQ::UI::AnswerCancel, 2},
        {IMessageBoxAction::ShowModalMessageYesNo, 7, 3},
        {IMessageBoxAction::ShowModalMessageYesNoCancel, ZQ::UI::AnswerYes, 1},
        {IMessageBoxAction::ShowModalMessageYesNoCancel, ZQ::UI::AnswerCancel, 2},
        {IMessageBoxAction::ShowModalMessageYesNoCancel, ZQ::UI::AnswerNo, 3},
        {IMessageBoxAction::ShowModalMessageYesNoCancel, 0, 2},
    };
    for (const auto& [ask, native, answer] : cases) {
        AnswerMessageBox(native);
        EXPECT_EQ(ask(L"Delete it?"), answer);
    }
}

TEST(Toast, ComesFromAnyThread) {
    // Drops what earlier tests may have left, which would spoil the check for an empty list below.
    TakeMessages();
    std::thread([] { Dlg::CToastDialog::ShowMessage(L"Sent"); }).join();
    // The thread has already ended, yet nothing is shown until Settle runs the pending work.
    EXPECT_THAT(TakeMessages(), ElementsAre());
    Settle();
    EXPECT_THAT(TakeMessages(), ElementsAre(L"Sent"));
}

TEST(FileDialogs, GiveOneAnswerAnEmptyPathWhenCancelled) {
    std::vector<std::wstring> answers;
    const auto note = [&](const std::wstring& path) { answers.push_back(path); };
    // Two files are chosen, but this form of Open passes on only the first.
    AnswerFilePanel({L"/a.eml", L"/b.eml"});
    Dlg::COpenFileDialog::Open(nullptr, L"eml|*.eml", note);
    // An empty list stands for a cancelled panel; the callback still runs, with an empty path.
    AnswerFilePanel({});
    Dlg::COpenFileDialog::OpenFor(nullptr, L"eml|*.eml", note);
    AnswerFilePanel({L"/folder"});
    Dlg::CFolderSelectDialog::Open(nullptr, L"Choose", note);
    Settle();
    EXPECT_THAT(answers, ElementsAre(L"/a.eml", L"", L"/folder"));

    std::vector<std::pair<bool, std::wstring>> saved;
    for (const std::vector<std::wstring>& paths : {std::vector<std::wstring>{L"/c.eml"}, {}}) {
        AnswerFilePanel(paths);
        Dlg::CSaveFileDialog::Open(
            nullptr, L"c.eml", L"eml|*.eml",
            [&](bool chosen, const std::wstring& path) { saved.emplace_back(chosen, path); });
    }
    Settle();
    EXPECT_THAT(saved, ElementsAre(std::pair(true, L"/c.eml"), std::pair(false, L"")));

    std::vector<std::wstring> chosen;
    AnswerFilePanel({L"/a.eml", L"/b.eml"});
    // With true as the second argument the callback receives both chosen paths.
    Dlg::COpenFileDialog::Open(nullptr, true, L"All file|*.*",
                               [&](bool, const auto& paths) { chosen = paths; });
    AnswerFilePanel({});
    Dlg::COpenFileDialog::Open(nullptr, L"eml|*.eml", {}); // nobody listens
    Settle();
    EXPECT_THAT(chosen, ElementsAre(L"/a.eml", L"/b.eml"));
}
