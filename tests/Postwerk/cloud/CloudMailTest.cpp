/*
 * Tests how files too large for a mail go to the cloud store and come back as links in the mail or
 * the draft. Most tests attach a file through a Compose window, use store.SetFault to refuse or
 * stall its upload, change something meanwhile and then lift the fault. Until its link arrives, an
 * attachment is "awaited"; IsAwaited turning false is the usual sign of success. Answers to
 * message boxes must be set before the step that raises the box, and the store's request counts
 * tell how far an upload has got.
 */
#include "DllUIWrapper/controls/table/TableViewWrapper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/model/part/EMailPartInfo.h"
#include "Postwerk/email/protocol/EMailCloudFormat.h"
#include "Postwerk/email/store/bean/EMailDraftBeans.h"
#include "Postwerk/email/sync/folder/EMailFolderSyncManager.h"
#include "Postwerk/email/ui/editor/cloud/CloudFilePluginProxy.h"
#include "tests/Postwerk/cloud/Cloud.h"
#include "tests/Postwerk/compose/Compose.h"
#include "tests/Postwerk/send/Sender.h"

#include <boost/algorithm/hex.hpp>
#include <gmock/gmock.h>

#include <regex>
#include <set>

using namespace Varnu::PluginNS;
using namespace ZQ::Testing;
using namespace testing;

namespace {

// 20 * 1,048,576 = 20,971,520 bytes. A file of exactly this size is attached as it is; one byte
// more brings the offer to upload it.
constexpr std::size_t kLimit = 20 << 20;

class CloudMailTest : public SenderTest {
protected:
    // The members are set up before this body runs, so UseCloud has loaded the plug-in and filled
    // the settings by the time of SignIn.
    CloudMailTest() {
        Compose::Prepare();
        SignIn();
    }

    // Saves first and reads the draft back, so the types are those that were stored, not those the
    // window holds.
    static std::vector<int> SavedFileTypes(Compose& window) {
        window.Press("tab_save_draft");
        const auto draft = window.Stored();
        std::vector<int> types;
        for (const auto& file : draft->GetAttachmentList())
            types.push_back(file->GetFileType());
        return types;
    }

    // The parser hands over the body of a part in hex, which is undone here. A mail without an
    // HTML part gives an empty string.
    static std::string HtmlOf(const std::string& mail) {
        const json11::Json parsed = ReadWithPython(mail);
        for (const auto& part : parsed["parts"].array_items())
            if (part["type"].string_value() == "text/html")
                return boost::algorithm::unhex(part["hex"].string_value());
        return {};
    }

    // Its upload goes on without a window when the store's fault ends.
    void AttachFileThatStallsOnItsWay(const Compose& window) const {
        MakeRandomFile("large.bin", kLimit + 1, 6);
        AttachFilesThatStallOnTheirWay(window, {"large.bin"});
    }
    // The answer is set before Attach, which raises the question. Closing the progress window
    // leaves the upload waiting at its first part. A failed ASSERT leaves only this helper, and
    // the test body goes on.
    void AttachFilesThatStallOnTheirWay(const Compose& window,
                                        const std::vector<std::filesystem::path>& files) const {
        store.SetFault("part1 stall");
        AnswerMessageBox(ZQ::UI::AnswerYes);
        window.Attach(files);
        ASSERT_TRUE(WaitFor([&] { return FindInWindows("progress_text"); }));
        FindInWindows("progress_text")->GetWindow()->Close(1);
        ASSERT_TRUE(WaitFor([&] { return !FindInWindows("progress_text"); }));
    }

    // In the list of cloud files, which closes then.
    void ClickUploadAgain() const {
        G::CloudFilePluginProxy()->ShowForm(account->GetContext()->GetFolder());
        Varnu::UI::CTableViewWrapper list;
        list.Attach(FindInWindows("cloudfile_list"));
        // The rows may come in after the window has opened, so the search is repeated. The comma
        // expression clicks and then returns true, which ends the wait after one click.
        ASSERT_TRUE(WaitFor([&] {
            std::vector<ZQ::UI::index_path_t> rows;
            list.GetVisibleCells(rows);
            for (const auto& row : rows)
                if (auto* const button = list.GetVisibleCellByIndex(row)->FindChild("btn_reupload");
                    button && button->GetVisible())
                    return Click(button), true;
            return false;
        }));
        list.GetControl()->GetWindow()->Close(1);
    }

    const Store& store = UseCloud();
};

TEST_F(CloudMailTest, ALargeFileTravelsAsALinkThatFetchesIt) {
    const std::string content = MakeRandomFile("Große Datei.bin", kLimit + 1);
    Compose window(account->GetContext());
    window.TypeInto("to", L"ann@example.org");
    AnswerMessageBox(ZQ::UI::AnswerYes);
    window.Attach({"Große Datei.bin"});
    ASSERT_TRUE(WaitFor([&] { return store.Count("complete") == 1 && !FindInWindows("progress_text"); }));
    window->SendEMail();

    const std::string received = WaitForMail(me);
    // The file has more than 20 million bytes, so a mail this small can't contain it.
    EXPECT_LT(received.size(), 20'000u);
    // A named string, because link keeps iterators into it.
    const std::string html = HtmlOf(received);
    std::smatch link;
    ASSERT_TRUE(std::regex_search(html, link, std::regex("<a href=\"([^\"]+)\">Große Datei.bin<")));
    EXPECT_TRUE(Fetch(link[1]) == content);

    email_part_list_t parts;
    Services().EMailFolderSyncManager()->ResyncInbox();
    ASSERT_TRUE(WaitFor([&] {
        for (int id = 1; id < 4 && parts.empty(); ++id)
            if (const auto mail = Services().EMailInfoManager()->GetEMail(id))
                mail->GetAttachmentPartList(parts);
        return !parts.empty();
    }));
    IEMailCloudFormat::record_t record;
    ASSERT_TRUE(IEMailCloudFormat::Load(record, parts[0]->GetLocalPath()));
    // What arrives as the attachment is a small record. Its third field is the size as text,
    // "20971521", and its fourth is the same link as in the HTML.
    EXPECT_THAT(record, FieldsAre(_, "Große Datei.bin", std::to_string(kLimit + 1), link[1].str(), _));
}

TEST_F(CloudMailTest, WhatDoesNotTravelWithTheMailIsAskedAboutByName) {
    MakeRandomFile("large.bin", kLimit + 1, 5);
    store.SetFault("initiate refuse");
    Compose window(account->GetContext());
    window.TypeInto("to", L"bob@example.org");
    AnswerMessageBox(ZQ::UI::AnswerYes);
    window.Attach({"large.bin"});
    ASSERT_TRUE(WaitFor([&] { return store.Count("initiate") > 0 && !FindInWindows("progress_text"); }));
    // Drops what the failed upload has reported, so that it can't be mistaken for the question on
    // sending.
    TakeMessages();
    AnswerMessageBox(2);
    EXPECT_THAT(window.Press("tb_send"), Contains(HasSubstr(L"large.bin")));
    EXPECT_TRUE(window->IsOpen());
    EXPECT_THAT(SavedFileTypes(window), ElementsAre(draft_file_cloud)); // to be asked about tomorrow, too

    // The second case has a link already, not a failed upload: its record is put straight into a
    // stored draft, which then opens in a window of its own.
    EMailNS::DraftAttachmentBean link;
    link.fileType = draft_file_cloud;
    link.filename = "old.bin";
    link.cid = "cloud_1";
    link.bAttachment = 1;
    IEMailCloudFormat::Save({"1", "old.bin", "5", "http://localhost/old.bin", "1000000000"}, link.content);
    const auto draft = Write({"bob@example.org"}, "An old draft");
    draft->SetAttachmentList({CDraftAttachmentInfo::CreateNew(link)});
    Services().EMailDraftManager()->SyncDraft(draft);
    IEMailEditorAction::ShowEditorForDraft(account->GetContext(), draft);
    Compose second;
    AnswerMessageBox(2);
    EXPECT_THAT(second.Press("tb_send"), Contains(HasSubstr(L"old.bin")));
    EXPECT_TRUE(second->IsOpen());
}

TEST_F(CloudMailTest, AFileThatIsAttachedAgainAfterItsUploadHasFailedIsThereOnce) {
    MakeRandomFile("large.bin", kLimit + 1, 8);
    Compose window(account->GetContext());
    for (const std::string fault : {"initiate refuse", ""}) {
        store.SetFault(fault);
        // Requests add up over the rounds, so each round waits for more than there were before it.
        const int before = store.Count("initiate");
        AnswerMessageBox(ZQ::UI::AnswerYes);
        window.Attach({"large.bin"});
        ASSERT_TRUE(
            WaitFor([&] { return store.Count("initiate") > before && !FindInWindows("progress_text"); }));
    }
    // The first round leaves an entry that still awaits its link; the second must complete or
    // replace it instead of adding another.
    EXPECT_THAT(SavedFileTypes(window), ElementsAre(draft_file_cloud));
    EXPECT_FALSE(window.Stored()->GetAttachmentList().at(0)->IsAwaited());
}

TEST_F(CloudMailTest, AFileThatIsAttachedItselfAfterItsUploadHasFailedIsThereOnce) {
    MakeRandomFile("large.bin", kLimit + 1, 9);
    store.SetFault("initiate refuse");
    Compose window(account->GetContext());
    AnswerMessageBox(ZQ::UI::AnswerYes);
    window.Attach({"large.bin"});
    ASSERT_TRUE(WaitFor([&] { return store.Count("initiate") > 0 && !FindInWindows("progress_text"); }));
    AnswerMessageBox(ZQ::UI::AnswerNo);
    window.Attach({"large.bin"});
    // The file attached directly takes the place of the failed upload's entry, so the saved draft
    // has one local file and no cloud one.
    EXPECT_THAT(SavedFileTypes(window), ElementsAre(draft_file_local));
}

TEST_F(CloudMailTest, AFileThatIsUploadedAgainInTheListGetsItsLink) {
    for (const unsigned round : {0, 1}) {
        SCOPED_TRACE(round ? "its window is closed" : "its window is open");
        MakeRandomFile("large.bin", kLimit + 1, 10 + round);
        store.SetFault("initiate refuse");
        Compose window(account->GetContext());
        AnswerMessageBox(ZQ::UI::AnswerYes);
        window.Attach({"large.bin"});
        // Each round makes two requests, the refused one and the one from the list, so round 0
        // waits for the first and round 1 for the third.
        ASSERT_TRUE(WaitFor(
            [&] { return store.Count("initiate") > int(2 * round) && !FindInWindows("progress_text"); }));
        window.Press("tab_save_draft");
        if (round)
            window.Close();
        store.SetFault("");
        ClickUploadAgain();
        EXPECT_TRUE(WaitFor([&] {
            // With the window closed, the link has to turn up in the stored draft; an open window
            // is asked for its own list, as nothing saves it again here.
            const auto files = round ? window.Stored()->GetAttachmentList() : window->GetFileList();
            return !files.at(0)->IsAwaited();
        }));
    }
}

TEST_F(CloudMailTest, AFileThatIsTakenOutOnItsWayStaysOut) {
    Compose window(account->GetContext());
    AttachFileThatStallsOnItsWay(window);
    const auto files = window["attachment_panel"]->GetRect();
    ClickAt(window->GetNativeWindow(), files.x + 40, files.y + 20, Button::Right);
    ASSERT_TRUE(PickFromMenu(Varnu::LangUtils::GetMText("Delete Attachment")));
    store.SetFault("");
    // The upload has to finish first, since only its link could bring the removed entry back.
    ASSERT_TRUE(WaitFor([&] { return store.Count("complete") == 1; }));
    WaitFor([] { return false; }, 1'000); // it would come in that time
    EXPECT_THAT(SavedFileTypes(window), IsEmpty());
}

TEST_F(CloudMailTest, ALinkThatComesWhileTheTextIsFetchedForSendingGoesAlong) {
    Compose window(account->GetContext());
    window.TypeInto("to", L"ann@example.org");
    AttachFileThatStallsOnItsWay(window);
    EMailNS::DraftAttachmentBean file;
    file.cid = "cloud_1";
    file.filename = "large.bin";
    file.bAttachment = 1;
    file.fileType = draft_file_cloud;
    IEMailCloudFormat::Save({"1", file.filename, "5", "http://localhost/large.bin", ""}, file.content);
    // The link is handed over right after SendEMail and not through the store, whose upload stays
    // stalled, so the moment doesn't depend on the network.
    window->SendEMail();
    window->OnAddCloudFileList({CDraftAttachmentInfo::CreateNew(file)});
    EXPECT_THAT(HtmlOf(WaitForMail(me)), HasSubstr(R"(<a href="http://localhost/large.bin">)"));
}

TEST_F(CloudMailTest, ADraftWhoseWindowIsClosedMeanwhileGetsItsLink) {
    Compose window(account->GetContext());
    AttachFileThatStallsOnItsWay(window);
    window.Close(ZQ::UI::AnswerYes);
    ASSERT_FALSE(window->IsOpen());
    const auto hasLink = [&] { return !window.Stored()->GetAttachmentList().at(0)->IsAwaited(); };
    // Shows that the link isn't there yet, so the wait below proves that it came after the window
    // was closed.
    EXPECT_FALSE(hasLink());
    store.SetFault("");
    EXPECT_TRUE(WaitFor(hasLink));
}

TEST_F(CloudMailTest, TwoFilesOfOneNameHaveALinkEachInADraftWhoseWindowIsClosed) {
    std::set<std::string> contents;
    for (const std::string folder : {"first", "second"}) {
        std::filesystem::create_directory(folder);
        // The last argument is the length of the folder's name, 5 for "first" and 6 for "second",
        // which gives the two files different contents.
        contents.insert(MakeRandomFile(folder + "/C0001.MP4", kLimit + 1, unsigned(folder.size())));
    }
    Compose window(account->GetContext());
    AttachFilesThatStallOnTheirWay(window, {"first/C0001.MP4", "second/C0001.MP4"});
    window.Close(ZQ::UI::AnswerYes);
    store.SetFault("");
    std::set<std::string> linked;
    ASSERT_TRUE(WaitFor([&] {
        return std::ranges::none_of(window.Stored()->GetAttachmentList(),
                                    [](const auto& file) { return file->IsAwaited(); });
    }));
    for (const auto& file : window.Stored()->GetAttachmentList()) {
        IEMailCloudFormat::record_t record;
        ASSERT_TRUE(IEMailCloudFormat::Load(record, file->GetContent()));
        linked.insert(Fetch(std::get<3>(record)));
    }
    // Fetching the links must give both contents, in either order. Had both files got the same
    // link, linked would have one element.
    EXPECT_TRUE(linked == contents);
}

TEST_F(CloudMailTest, TwoFilesOfOneNameThatAreAttachedAgainHaveALinkEach) {
    for (const std::string folder : {"first", "second"}) {
        std::filesystem::create_directory(folder);
        MakeRandomFile(folder + "/C0002.MP4", kLimit + 1, unsigned(20 + folder.size()));
    }
    Compose window(account->GetContext());
    for (const std::string fault : {"initiate refuse", ""}) {
        store.SetFault(fault);
        const int before = store.Count("initiate");
        AnswerMessageBox(ZQ::UI::AnswerYes);
        window.Attach({"first/C0002.MP4", "second/C0002.MP4"});
        // The count goes from 0 to 2 and then from 2 to 4, so both files have been tried in each
        // round.
        ASSERT_TRUE(WaitFor(
            [&] { return store.Count("initiate") == before + 2 && !FindInWindows("progress_text"); }));
    }
    std::set<std::string> links;
    for (const auto& file : window->GetFileList())
        links.insert(file->GetContent());
    EXPECT_THAT(links, SizeIs(2));
    EXPECT_THAT(links, Each(HasSubstr("http://")));
}

TEST_F(CloudMailTest, ADraftThatIsOpenedAgainMeanwhileGetsItsLinkInItsWindow) {
    Compose window(account->GetContext());
    AttachFileThatStallsOnItsWay(window);
    window.Close(ZQ::UI::AnswerYes);
    // Opened while the upload is stalled, so the link has to reach a window other than the one
    // that started it.
    IEMailEditorAction::ShowEditorForDraft(account->GetContext(), window.Stored());
    Compose second;
    store.SetFault("");
    ASSERT_TRUE(WaitFor([&] { return !second->GetFileList().at(0)->IsAwaited(); }));
    second.Press("tab_save_draft");
    EXPECT_FALSE(second.Stored()->GetAttachmentList().at(0)->IsAwaited());
}

TEST_F(CloudMailTest, ADraftThatGoesToAnotherAccountMeanwhileGetsItsLink) {
    const ServerAccount other(imap, "other." + me, &smtp);
    Compose window(account->GetContext());
    AttachFileThatStallsOnItsWay(window);
    Click(window["btn_email_account"]);
    ASSERT_TRUE(PickFromMenu(MenuTitles().back()));
    // The draft has to be in the other account before the fault ends, or the link could still
    // arrive at the old place.
    ASSERT_TRUE(WaitFor([&] { return window.StoredIn(other.GetContext()) != nullptr; }));
    window.Close();
    ASSERT_FALSE(window->IsOpen());
    store.SetFault("");
    EXPECT_TRUE(WaitFor(
        [&] { return !window.StoredIn(other.GetContext())->GetAttachmentList().at(0)->IsAwaited(); }));
}

TEST_F(CloudMailTest, OnlyAFileAboveTheLimitIsOfferedAndOnlyWithAStore) {
    MakeRandomFile("limit.bin", kLimit, 2);
    MakeRandomFile("large.bin", kLimit + 1, 3);
    {
        Compose window(account->GetContext());
        EXPECT_TRUE(window["tb_cloudfile"]->GetVisible());
        AnswerMessageBox(ZQ::UI::AnswerYes);
        window.Attach({"large.bin", "limit.bin"});
        ASSERT_TRUE(WaitFor([&] { return store.Count("complete") == 1 && !FindInWindows("progress_text"); }));
        EXPECT_THAT(SavedFileTypes(window), UnorderedElementsAre(draft_file_local, draft_file_cloud));
    }
    // Clears the counts, so the 0 below is about the second window alone. The setting changed next
    // is written anew by UseCloud for the following test.
    store.Reset();
    Varnu::CSystemSettings::Set("cloudFileHost", "");
    Compose window(account->GetContext());
    EXPECT_FALSE(window["tb_cloudfile"]->GetVisible());
    window.Attach({"large.bin"});
    EXPECT_THAT(SavedFileTypes(window), ElementsAre(draft_file_local));
    EXPECT_EQ(store.Count("initiate"), 0);
}

TEST_F(CloudMailTest, RemovingTheAccountEndsItsUploadsAndClosesTheirWindows) {
    MakeRandomFile("large.bin", kLimit + 1, 4);
    store.SetFault("part1 stall");
    G::CloudFilePluginProxy()->ShowForm(account->GetContext()->GetFolder());
    Compose window(account->GetContext());
    AnswerMessageBox(ZQ::UI::AnswerYes);
    window.Attach({"large.bin"});
    ASSERT_TRUE(WaitFor([&] { return store.Count("part1") == 1 && FindInWindows("progress_text"); }));
    account.reset();
    EXPECT_TRUE(WaitFor([&] { return !FindInWindows("cloudfile_list") && !FindInWindows("progress_text"); }));

    // A whole upload of another account gives the first its time.
    store.SetFault("");
    const ServerAccount other(imap, "other." + me);
    Compose second(other.GetContext());
    AnswerMessageBox(ZQ::UI::AnswerYes);
    second.Attach({"large.bin"});
    ASSERT_TRUE(WaitFor([&] { return store.Count("complete") > 0 && !FindInWindows("progress_text"); }));
    // Only the second account's upload may get to part 2; if the removed account's had gone on
    // once the fault ended, there would be 2.
    EXPECT_EQ(store.Count("part2"), 1);
}

} // namespace
