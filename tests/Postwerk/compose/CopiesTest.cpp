/*
 * Tests what becomes of the files the program keeps for mails, appointments and signatures. The
 * first test stores references to some copies, runs the cleanup of a program start and checks
 * which files are left. The second stores paths from another home folder and expects them to lead
 * to the present file when read back. The third tries to send a mail whose picture is missing and
 * expects a message instead. A StoreAccount supplies the data, and Compose works the windows.
 */
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/helper/format/WideText.h"
#include "DllUIWrapper/loop/FileLoop.h"
#include "DllUIWrapper/platform/KeptFiles.h"
#include "Postwerk/app/UnneededCopies.h"
#include "Postwerk/calendar/model/MeetingManager.h"
#include "Postwerk/calendar/store/CalendarDatabaseManager.h"
#include "Postwerk/config/EMailSettingManager.h"
#include "Postwerk/email/store/bean/EMailDraftBeans.h"
#include "Postwerk/email/sync/download/AttachmentFiles.h"
#include "tests/Postwerk/compose/Compose.h"
#include "tests/Postwerk/support/StoreAccount.h"
#include "tests/viewkit/Helpers.h"

#include <gtest/gtest.h>

using namespace Varnu;
using namespace Varnu::PluginNS;
using namespace ZQ::Testing;
namespace fs = std::filesystem;

namespace {

// Waits for the clock's next whole second, not for a full one: begun at 10.9 it ends at about
// 11.0.
void WaitForNextSecond() {
    EXPECT_TRUE(WaitFor([now = std::time(nullptr)] { return std::time(nullptr) > now; }));
}

// Stands for a program start: runs the cleanup and returns when its file work is over. The empty
// task is posted last, so this relies on the file loop running tasks in the order they were
// posted.
void Restart() {
    WaitForNextSecond();
    DropUnneededCopies();
    StoreAccount::Settle();
    // Shared with the task, which may still run after the wait has given up.
    const auto isDone = std::make_shared<std::atomic<bool>>();
    G::FileLoop()->PostFileProcessTask(L"", [isDone](const std::wstring&) { *isDone = true; });
    EXPECT_TRUE(WaitFor([&] { return isDone->load(); }));
}

} // namespace

TEST(Copies, GoAtTheNextStartUnlessSomethingStoredNeedsThem) {
    Compose::Prepare();
    const StoreAccount account;
    // Percent sign, quotes, ampersand and Chinese letters are written differently in HTML, JSON
    // and URLs, so the stored references are tested with a hard name.
    const auto source = fs::absolute(MakeFile("a/50% \"R&D\" 报告.txt", "words"));
    const auto copy = [&] {
        WaitForNextSecond(); // each has a folder of its own
        return fs::path(Utf8(CKeptFiles::Copy(Wide(source))));
    };
    // Nothing stored refers to the copy "attached", so it has to go.
    std::map<std::string, fs::path> needed, unneeded{{"attached", copy()}};

    // Keeps the copy that the draft makes apart from the one above.
    WaitForNextSecond();
    Compose draft(account.Context());
    draft.Attach({source});
    draft.Write("words");
    // Holds serves only to run the script here, and its result is ignored. The picture names
    // capture_1.jpg in its alt text alone, which has to be enough to keep the file "numbered"
    // below.
    draft.Holds("body.insertAdjacentHTML('beforeend', '<img alt=capture_1.jpg>')");
    draft.Press("tab_save_draft");
    // The path is read from the stored draft, so the draft has to be saved first.
    for (const auto& file : draft.Stored()->GetAttachmentList())
        needed["draft"] = file->GetFullPath();
    CEMailSettingConfig* settings = nullptr;
    account.Context()->EMailSettingManager()->GetRawConfig(&settings);
    needed["signature"] = copy();
    settings->signature = "<img src=\"file://" + needed["signature"].string() + "\">";
    account.Context()->EMailSettingManager()->Save();
    IEMailEditorAction::CreateNewAppointment(account.Context(), 0, 0);
    {
        // Takes over the window opened just above; the block closes it once the appointment is
        // saved.
        Compose appointment;
        appointment.Attach({source});
        appointment.Press("btn_save_appointment");
    }
    const auto meetings = CMeetingManager::Of(account.Context())->GetDisplayMeetingList(0, INT_MAX);
    // Stops the test here, as the next step reads the first meeting.
    ASSERT_EQ(meetings.size(), 1u);
    std::string error;
    needed["appointment"] =
        json11::Json::parse(meetings[0].meeting->GetRawInfo(), error)["attachment"][0]["fullPath"]
            .string_value();
    WaitForNextSecond();
    // A copy made for reading only has to go, while the writable one below has to stay once it was
    // changed.
    unneeded["opened"] = Utf8(AttachmentFiles::WriteReadOnlyCopy("contract", "pdf", "secret"));
    WaitForNextSecond();
    needed["written into"] = Utf8(AttachmentFiles::WriteCopy("contract.odt", "secret"));
    // An hour ahead is later than any time noted when the copy was made, so the file counts as
    // written into.
    fs::last_write_time(needed["written into"], fs::file_time_type::clock::now() + std::chrono::hours(1));
    needed["numbered"] = Utf8(CKeptFiles::Store("capture_1.jpg", "x"));
    // One digit more than the name in the draft: a loose comparison of names would keep this file.
    unneeded["numbered"] = Utf8(CKeptFiles::Store("capture_11.jpg", "x"));
    unneeded["pasted"] = Utf8(CKeptFiles::Store("paste_" + std::to_string(std::time(nullptr)) + ".png", "x"));

    const auto expect = [](const auto& files, bool there) {
        for (const auto& [name, path] : files)
            EXPECT_EQ(fs::is_regular_file(path), there) << name << ' ' << path;
    };
    // A store that cannot be read may refer to any file, so the first start must remove nothing,
    // not even the unneeded copies. Once it is gone, the second start removes them.
    const auto unreadable = MakeFile(account.Folder() / "../other/emails.db", "no database");
    Restart();
    expect(needed, true);
    expect(unneeded, true);
    fs::remove_all(unreadable.parent_path());
    Restart();
    expect(needed, true);
    expect(unneeded, false);
}

TEST(Copies, AreFoundWhenTheDataFolderComesFromAnotherHome) {
    const StoreAccount account;
    const std::string copy = Utf8(CKeptFiles::Store("paste_1700000000.png", "x"));
    // The same file name as the copy, under a folder of another home.
    const std::string former = "/home/former/.local/share/Zorvan/temp/paste_1700000000.png";
    // The ">" inside the alt text would end the tag too early for a search that ignores quotes.
    const std::string start = "<p>file</p><img alt=\"a > b\" src=\"file://", end = "\" data-qzt-cid=\"a1\">";
    const std::string picture = start + former + end, found = start + copy + end;
    // Who wrote it would learn from the answer where the person's files lie.
    const std::string quoted = R"(<p title="/x/Zorvan/temp/paste_1700000000.png">"/x/Zorvan/temp/y" )"
                               R"("/x/Zorvan/temp/paste_1700000000.png" "file:///x/Zorvan/temp/"</p>)"
                               R"(<img src="file:///x/Zorvan/temp/paste_1700000000.png">)";

    account.Write([&](StoreAccount::Store& store) {
        EMailNS::CEMailDraftBean draft;
        draft.m_guid = "draft";
        // The picture stands on both sides of the quoted text: both must change and the part
        // between must not.
        draft.m_body = picture + quoted + picture;
        store.CreateEmailDraft(draft);
        EMailNS::DraftAttachmentBean file;
        file.guid = draft.m_guid;
        file.fullPath = former;
        store.CreateDraftAttachment(file);
        EMailNS::CEMailMeetingBean appointment;
        appointment.meetingid = "appointment";
        appointment.rawinfo = R"({"attachment": [{"fullPath": ")" + former + R"("}]})";
        account.Services().CalendarDatabaseWriteManager()->CreateMeetingBean(appointment);
    });
    CEMailSettingConfig* settings = nullptr;
    account.Context()->EMailSettingManager()->GetRawConfig(&settings);
    settings->usingSignature = 1;
    settings->signature = picture;
    account.Context()->EMailSettingManager()->Save();
    // A second manager has to load the signature from what was saved, not from the settings
    // changed in memory.
    const auto nextStart = IEMailSettingManager::CreateOne(account.Context());
    nextStart->DoInit();

    const auto draft = EMailNS::CEMailDraftManager::Of(account.Context())->GetExists("draft");
    EXPECT_EQ(draft->GetBody(), found + quoted + found);
    EXPECT_EQ(draft->GetAttachmentList().at(0)->GetFullPath(), copy);
    // The text is compared letter by letter, so nothing but the path may change.
    EXPECT_EQ(account.Services().CalendarDatabaseManager()->QueryMeetingBean("appointment")->rawinfo,
              R"({"attachment": [{"fullPath": ")" + copy + R"("}]})");
    EXPECT_EQ(nextStart->GetEMailSignature(), found);
}

// A backup may have left them out, as they lie in a folder called "temp".
TEST(Copies, ThatAreMissingAreNamedBeforeAMailGoesWithoutItsPicture) {
    // Runs once with a folder from another home and once with the present one; the picture exists
    // in neither.
    Compose::Prepare();
    const StoreAccount account;
    for (const std::string& folder : {std::string("/home/former/.local/share/Zorvan/temp"),
                                      Utf8(CGlobalPathManager::GetAppTempFolder(true))}) {
        const auto draft =
            EMailNS::CEMailDraftManager::Of(account.Context())->CreateOrGet(CEMailDraftItemInfo::NewId());
        // With a recipient and a subject set, the missing picture is left as the one thing to
        // report.
        draft->SetTo(CDraftAddressMetaInfoList::CreateByAddress("bob@example.org"));
        draft->SetSubject("Plan");
        draft->SetBody(
            "<p>Look</p><img data-qzt-cid=\"p1\" src=\"file://" + folder + "/paste_1700000001.png\">", "");
        EMailNS::CEMailDraftManager::Of(account.Context())->Store(draft);
        IEMailEditorAction::ShowEditorForDraft(account.Context(), draft);
        Compose window;
        ASSERT_TRUE(window.Holds("body.textContent.includes('Look')")); // a busy machine takes its time
        // Laid ready before the click, since Press returns only when the window has done with it.
        AnswerMessageBox(ZQ::UI::AnswerOK);
        const auto said = window.Press("tb_send");
        ASSERT_EQ(said.size(), 1u) << folder;
        EXPECT_NE(said[0].find(L"paste_1700000001.png"), std::wstring::npos) << Utf8(said[0]);
        // The window is still there, so the mail has not gone even though the message was answered
        // with OK.
        EXPECT_TRUE(window->IsOpen());
    }
}
