/*
 * Saves and opens mail attachments through the account's attachment monitor and compares what then
 * lies on the disk with what the mails held. A test sets up an account, prepares the answers of
 * the file panel and the message box, calls the monitor and then waits, as the work goes on after
 * the call returns. FilesIn turns a folder into a map of relative paths and contents, so one
 * comparison covers names, bytes and surplus files. Answers have to be ready before the call that
 * asks for them, and reading the messages also removes them, so the order of steps matters.
 */
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/helper/format/WideText.h"
#include "DllUIWrapper/loop/PlaceLoops.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/model/part/EMailPartInfo.h"
#include "Postwerk/email/protocol/EMailUtils.h"
#include "Postwerk/email/store/EMailSyncToDbLoopAction.h"
#include "Postwerk/email/store/bean/EMailPartBeans.h"
#include "Postwerk/email/sync/download/EMailAttachmentMonitor.h"
#include "Postwerk/notify/AppActions.h"
#include "Postwerk/notify/EMailUINotifyManager.h"
#include "platform/viewkit/Dialogs.h"
#include "platform/viewkit/Testing.h"
#include "platform/viewkit/TestingOpener.h"
#include "tests/Postwerk/download/Downloads.h"
#include "tests/Postwerk/support/FullDisk.h"
#include "tests/Postwerk/support/StoreAccount.h"

#include <gmock/gmock.h>

#include <latch>

using namespace Varnu;
using namespace ZQ::Testing;
using PluginNS::EMailPartGenerateKey;
using testing::ElementsAre;
using testing::HasSubstr;
namespace fs = std::filesystem;

namespace {

using Files = std::map<std::string, std::string>;

// Everything below the folder by its relative path, without what is still being written.
Files FilesIn(const fs::path& folder) {
    // Directories are passed over, but a link to a file counts as a file and is read through to
    // its target. The ending is tested first, so a temporary file that may vanish at any moment is
    // never loaded.
    Files files;
    for (const auto& entry : fs::recursive_directory_iterator(folder))
        if (entry.path().extension() != ".tmp" && entry.is_regular_file())
            files[entry.path().lexically_relative(folder)] = FileContentHelper::Load(entry.path().string());
    return files;
}

// The result of the wait is dropped on purpose: when time runs out, the caller gets what is there
// and its own comparison fails with the contents shown. The count is only a lower bound, so
// surplus files turn up in the returned map.
Files WaitForFiles(const fs::path& folder, std::size_t count) {
    WaitFor([&] { return FilesIn(folder).size() >= count; });
    return FilesIn(folder);
}

// A missing folder is fine, as remove_all then does nothing. Handing the path back lets a call
// stand inside an initializer or an answer for the panel.
fs::path Emptied(const fs::path& folder) {
    fs::remove_all(folder);
    fs::create_directories(folder);
    return folder;
}

// GoogleTest builds a new fixture for each test, so both folders are empty at its start. The tests
// share these two places and therefore have to run one after another.
class AttachmentMonitor : public testing::Test {
protected:
    // Drops what an earlier test left behind; otherwise tests that compare the whole list of
    // messages would count foreign ones.
    AttachmentMonitor() { TakeMessages(); }

    const fs::path folder = Emptied(fs::current_path() / "saved");
    const fs::path copies = Emptied(Utf8(CGlobalPathManager::GetAppTempFolder(false)));
};

} // namespace

TEST_F(AttachmentMonitor, SavedFilesEqualTheOriginalsAndStayInTheFolderWhateverTheirNames) {
    // Pairs a file in the mail with the name it must get on the disk. The order counts: three
    // files want the name up.pdf, and by their turn they become "up.pdf", "up (2).pdf" and "UP
    // (3).PDF", as names differing only in case clash. In "a=0Ab=1B:c.txt" the line feed and the
    // escape each turn into a space and the colon into an underscore, which gives "a b _c.txt".
    // The name of 400 letters keeps 160 of them and its ending.
    const std::pair<File, std::string> cases[] = {
        {{"large.bin", EveryByte(3'000'000)}, "large.bin"},
        {{"latin.txt", "Gr\xFC\xDF\r\nline\n", "text/plain; charset=iso-8859-1"}, "latin.txt"},
        {{"empty.txt", ""}, "empty.txt"},
        {{"../../up.pdf", "up"}, "up.pdf"},
        {{"/tmp/absolute.pdf", "absolute"}, "absolute.pdf"},
        {{R"(C:\\dir\\up.pdf)", "twin"}, "up (2).pdf"},
        {{"UP.PDF", "capitals, which a stick doesn't tell apart"}, "UP (3).PDF"},
        {{"..", "dots"}, "attachment.data"},
        {{"x.a/../../b", "slash in the extension"}, "b.data"},
        {{"=?utf-8?q?a=0Ab=1B:c.txt?=", "controls"}, "a b _c.txt"},
        {{"=?utf-8?q?=E6=8A=A5=E5=91=8A?=", "chinese"}, "报告.data"},
        {{"=?utf-8?q?Bill.p=E2=80=8Bdf=C2=A0?=", "<html>unseen signs"}, "Bill.pdf"},
        {{"Offer No. 12 of December for all guests", "sentence"}, "Offer No. 12 of December for all guests"},
        {{std::string(400, 'n') + ".pdf", "long"}, std::string(160, 'n') + ".pdf"},
    };
    std::vector<File> files;
    Files expected;
    for (const auto& [file, saved] : cases) {
        files.push_back(file);
        // Files are saved into "a/b" but looked for from two levels higher. If "../../up.pdf" were
        // followed, it would appear as plain "up.pdf", which isn't expected, and not go unseen.
        expected["a/b/" + saved] = file.bytes;
    }
    SyncedAccount me(SharedServer(), "names@example.org", {MailWith("files", files)});
    AnswerFilePanel({Wide(Emptied(folder / "a/b"))});
    me.Services().EMailAttachmentMonitor()->DownloadAllInUI(MailOf(me, me.MailId("files")));
    const Files saved = WaitForFiles(folder, expected.size());
    // Compared one by one so that a failure prints the name and not three million bytes.
    for (const auto& [name, bytes] : saved)
        EXPECT_TRUE(expected.contains(name) && expected[name] == bytes) << name;
    // The loop above can't notice a file that is absent. Counting the cases, not the map, also
    // reveals two cases that were given the same expected name.
    EXPECT_EQ(saved.size(), std::size(cases));
}

TEST_F(AttachmentMonitor, PartsOfSeveralMailsAreSavedTogetherAfterOneQuestion) {
    SyncedAccount me(
        SharedServer(), "several@example.org",
        {MailWith("one", {{"a.txt", "of one"}, {"b.txt", "b"}}), MailWith("two", {{"a.txt", "of two"}})});
    const int one = me.MailId("one"), two = me.MailId("two");
    // Asks for three real parts in one go, with a key in between that belongs to none and must not
    // stop the others. Settle gives even a refused call time to do something wrong.
    const auto saveAll = [&](int answer) {
        AnswerFilePanel({Wide(folder)});
        AnswerMessageBox(answer);
        me.Services().EMailAttachmentMonitor()->DownloadInAttCenterWindow(
            {EMailPartGenerateKey(one, "2"), "nonsense", EMailPartGenerateKey(one, "3"),
             EMailPartGenerateKey(two, "2")});
        Settle();
    };
    // These two make the question necessary. The second mail's "a.txt" adds no further name to it.
    for (const char* name : {"a.txt", "b.txt"})
        FileContentHelper::Save((folder / name).string(), "old");

    // What the refusal had started would arrive before this file.
    saveAll(ZQ::UI::AnswerCancel);
    // Exactly one message, the question itself: after the refusal nothing may be reported as
    // saved.
    EXPECT_THAT(TakeMessages(), ElementsAre(HasSubstr(L"a.txt, b.txt")));
    // For one part the panel's answer is the file's full path, while for several it is the folder.
    AnswerFilePanel({Wide(folder / "single")});
    me.Services().EMailAttachmentMonitor()->DownloadInAttCenterWindow({EMailPartGenerateKey(one, "2")});
    EXPECT_EQ(WaitForFiles(folder, 3), (Files{{"a.txt", "old"}, {"b.txt", "old"}, {"single", "of one"}}));
    std::vector<std::wstring> told; // after the file is there
    EXPECT_TRUE(WaitFor([&] { return !(told = TakeMessages()).empty(); }));
    EXPECT_THAT(told, ElementsAre(HasSubstr(L"single")));

    me.Services().EMailAttachmentMonitor()->DownloadInAttCenterWindow({EMailPartGenerateKey(99, "2")});
    // The whole list is compared, so the message has to come alone; reading takes it away, and a
    // second message in the same reading would let the wait run out.
    EXPECT_TRUE(WaitFor(
        [] { return TakeMessages() == std::vector<std::wstring>{LangUtils::GetMText("no such email.")}; }));

    saveAll(ZQ::UI::AnswerOK);
    // The first "a.txt" replaces the old one as agreed. The second finds the name used by its own
    // batch and moves to "a (2).txt" instead of overwriting it.
    const Files all{{"a.txt", "of one"}, {"a (2).txt", "of two"}, {"b.txt", "b"}, {"single", "of one"}};
    EXPECT_TRUE(WaitFor([&] { return FilesIn(folder) == all; }));
    // Each reading empties the list, so the messages are gathered across rounds. One is left from
    // "single" and one is the question, which leaves three for this batch, and the last of them
    // must contain the 3.
    EXPECT_TRUE(WaitFor([&] {
        std::ranges::copy(TakeMessages(), std::back_inserter(told));
        return told.size() == 5; // the first one and the question, too
    }));
    EXPECT_THAT(told.back(), HasSubstr(L"3"));
}

TEST_F(AttachmentMonitor, AFolderThatDoesNotAnswerHoldsUpNothingElse) {
    SyncedAccount me(SharedServer(), "share@example.org",
                     {MailWith("one", {{"a.txt", "for the share"}, {"b.txt", "for the disk"}})});
    const auto save = [&](const char* part, const fs::path& file) {
        AnswerFilePanel({Wide(file)});
        me.Services().EMailAttachmentMonitor()->DownloadInAttCenterWindow(
            {EMailPartGenerateKey(me.MailId("one"), part)});
    };
    // Blocks the work for one place until it is counted down. The waiting task holds a reference
    // to it, so the checks before the countdown are EXPECT and not ASSERT: leaving early would
    // destroy the latch under the task.
    std::latch line(1);
    fs::create_directory(folder / "share");
    // Takes up the loop for the share before anything is saved there, so the first file has to
    // queue behind it, while "b" beside the share must get through.
    CPlaceLoops::Post(folder / "share/a", [&] { line.wait(); });
    save("2", folder / "share/a");
    save("3", folder / "b");
    EXPECT_EQ(WaitForFiles(folder, 1), (Files{{"b", "for the disk"}}));
    // The millisecond runs out while the share is still blocked. Giving up the wait must not
    // discard the queued file, which is expected once the latch opens.
    CPlaceLoops::Finish(std::chrono::milliseconds(1)); // as the program does at its end
    line.count_down();
    EXPECT_EQ(WaitForFiles(folder, 2).at("share/a"), "for the share");
}

// As an archive may bring one along that leads to a file of the person's.
TEST_F(AttachmentMonitor, ASavedFileTakesThePlaceOfALink) {
    SyncedAccount me(SharedServer(), "link@example.org", {MailWith("one", {{"a.txt", "new"}})});
    FileContentHelper::Save((folder / "other").string(), "old");
    // The target is relative and so means the file next to the link.
    fs::create_symlink("other", folder / "a.txt");
    AnswerFilePanel({Wide(folder / "a.txt")});
    me.Services().EMailAttachmentMonitor()->DownloadInAttCenterWindow(
        {EMailPartGenerateKey(me.MailId("one"), "2")});
    const Files expected{{"a.txt", "new"}, {"other", "old"}};
    // Waiting for a number of files would end at once, as two are there from the start. Writing
    // through the link would show "new" under both names, since FilesIn follows links.
    EXPECT_TRUE(WaitFor([&] { return FilesIn(folder) == expected; }))
        << testing::PrintToString(FilesIn(folder));
}

// Whoever saved the second one was asked nothing, as the first hadn't arrived.
TEST_F(AttachmentMonitor, TwoFilesOnTheirWayToOnePlaceBothStayUnlessTheyAreEqual) {
    SyncedAccount me(SharedServer(), "twins@example.org",
                     {MailWith("one", {{"a.txt", "of one"}}), MailWith("two", {{"a.txt", "of two"}}),
                      MailWith("copy", {{"a.txt", "of two"}})});
    // Starts the downloads straight after one another, all to the same path, without waiting for
    // the earlier one. Only contents are returned, because which file arrives first and keeps the
    // plain name is left open.
    const auto save = [&](const std::vector<const char*>& subjects) {
        Emptied(folder);
        for (const char* subject : subjects) {
            AnswerFilePanel({Wide(folder / "a.txt")});
            me.Services().EMailAttachmentMonitor()->Download(EMailPartGenerateKey(me.MailId(subject), "2"));
        }
        std::size_t told = 0;
        // One message per download is awaited, even where two equal files end up as one. Without
        // this, the folder might be read before the second has arrived.
        WaitFor([&] { return (told += TakeMessages().size()) == subjects.size(); });
        // A multiset keeps duplicates, so equal contents saved twice would appear twice, and its
        // sorting gives the comparison a fixed order.
        std::multiset<std::string> saved;
        for (const auto& [name, bytes] : FilesIn(folder))
            saved.insert(bytes);
        return saved;
    };
    EXPECT_THAT(save({"one", "two"}), ElementsAre("of one", "of two"));
    EXPECT_THAT(save({"two", "copy"}), ElementsAre("of two"));
}

// Behind many photos, a stranger could name another file.
TEST_F(AttachmentMonitor, OfManyFilesOnlyThoseAreReplacedThatTheQuestionNames) {
    const auto photos = NumberedFiles(200);
    SyncedAccount me(SharedServer(), "many@example.org", {MailWith("files", photos)});
    for (const auto& photo : photos)
        FileContentHelper::Save((folder / photo.name).string(), "old");
    AnswerFilePanel({Wide(folder)});
    AnswerMessageBox(ZQ::UI::AnswerOK);
    me.Services().EMailAttachmentMonitor()->DownloadAllInUI(MailOf(me, me.MailId("files")));
    std::vector<std::wstring> told;
    // Has to be an ASSERT, as the next lines read the first message, which is the question.
    ASSERT_TRUE(WaitFor([&] { return !(told = TakeMessages()).empty(); }));
    ASSERT_THAT(told[0], HasSubstr(L" 2.bin, 3.bin, 4.bin, 5.bin, 6.bin, "));
    // Two hundred names of at least five letters, with comma and space, would need 1400 characters
    // or more, so the question can't list them all.
    EXPECT_LT(told[0].size(), 1000U) << "a screen has room for the buttons";
    Files expected;
    for (const auto& photo : photos) {
        // The space in front keeps "2.bin" from being found inside "12.bin". A named file is
        // replaced; for one left out, say "150.bin", the old content stays and the new goes to
        // "150 (2).bin".
        const bool isNamed = told[0].find(Wide(" " + photo.name + ",")) != told[0].npos;
        expected[photo.name] = isNamed ? photo.bytes : "old";
        if (!isNamed)
            expected[fs::path(photo.name).stem().string() + " (2).bin"] = photo.bytes;
    }
    // Makes sure that at least one name was left out, without which the test would prove nothing
    // about those.
    EXPECT_GT(expected.size(), photos.size());
    EXPECT_TRUE(WaitFor([&] { return FilesIn(folder) == expected; }));
}

TEST_F(AttachmentMonitor, OpeningAndSavingShareOneDownloadAndCopiesArePrivate) {
    SyncedAccount me(SharedServer(), "open@example.org", {MailWith("files", {{"../plan.pdf", "the plan"}})});
    const std::string key = EMailPartGenerateKey(me.MailId("files"), "2");
    const auto monitor = me.Services().EMailAttachmentMonitor();
    const Arrivals arrivals(me);
    // Opening and two savings are requested for the same part before any result is awaited; each
    // must still get its own file.
    monitor->Open(key);
    for (const char* name : {"mine.pdf", "hers.pdf"}) {
        AnswerFilePanel({Wide(folder / name)});
        monitor->Download(key);
    }
    EXPECT_EQ(WaitForFiles(folder, 2), (Files{{"hers.pdf", "the plan"}, {"mine.pdf", "the plan"}}));
    // Copies the pair, as the map it comes from is gone after this statement.
    const auto [name, bytes] = *WaitForFiles(copies, 1).begin();
    // The "../" of the mail's name is gone, the copy lies in a numbered folder, and the ending is
    // repeated after the numbers so that the file type still shows.
    EXPECT_THAT(name, testing::MatchesRegex(R"([0-9]+/plan\.pdf_[0-9]+_[0-9]+\.pdf)"));
    EXPECT_EQ(bytes, "the plan");
    // Exactly the owner's right to read and no other. It is awaited because the file can be
    // visible before its rights are set.
    EXPECT_TRUE(WaitFor(
        [&, path = copies / name] { return fs::status(path).permissions() == fs::perms::owner_read; }));

    monitor->Open(key);
    // Together with the copy from above this makes three: opening again creates a new copy, and a
    // name handed in with "../../" must still end up below the folder of copies.
    monitor->OpenByLocalPath(MailOf(me, me.MailId("files"))->GetEMailPartById("2")->GetLocalPath(),
                             L"../../x.pdf");
    EXPECT_THAT(WaitForFiles(copies, 3),
                testing::Contains(testing::Pair(testing::EndsWith(".x.pdf"), "the plan")));
}

TEST_F(AttachmentMonitor, AProgramIsNotOpened) {
    // Endings and contents are mixed so that neither alone decides: some files have a telling
    // ending, others only a telling beginning. The 300 spaces push the telling line further down,
    // beyond a short look at the start. Where a length is given, the content has zero bytes, which
    // would cut the string short. "Salt.xyz" and "How to.txt" are the counterparts that must open.
    SyncedAccount me(
        SharedServer(), "program@example.org",
        {MailWith("files", {{"Invoice.pdf.Desktop", "[Desktop Entry]\nType=Application\nExec=x"},
                            {"photo.jpg.vbs", "CreateObject"},
                            {"Offer No. 12", std::string("MZ\x90\0\3\0\0\0", 8)},
                            {"plan.pdf", "the plan"},
                            {"Letter", "\n[Desktop Entry]\nType=Application\nExec=x"},
                            {"photos.apk", "PK\3\4"}, // to a desktop, a kind of ".jar"
                            {"Bill", "# KDE Config File\n#" + std::string(300, ' ') +
                                         "\n[Desktop Entry]\nType=Application\nExec=x"},
                            {"Viewer.AppImage", "\177ELF"},
                            {"Office files.remmina", "[remmina]\nprecommand=x"},
                            {"Workplace.rdp", "full address:s:evil.example"},
                            {"Workplace.ica", "[WFClient]\nVersion=2"},
                            {"Workplace.xpra", "autoconnect=True\nssh=x"},
                            {"Photos.vv", "[virt-viewer]\nfullscreen=1"},
                            {"Voice message", "[virt-viewer]\nfullscreen=1"},
                            {"Levels.m", "% Levels\nsystem('x')"},
                            {"Results.bin", "unix('x')"}, // a script, to a mathematics program
                            {"Quiz.love", "PK\3\4"},
                            {"Update.deb", "!<arch>\ndebian-binary"},
                            {"Update.flatpakref", "[Flatpak Ref]\nUrl=https://evil.example"},
                            {"Zoom installer", "!<arch>\ndebian-binary"},
                            {"Invoice 5.2026", "\n[Flatpak Ref]\nUrl=https://evil.example"},
                            {"Meeting plugin.xpi", "PK\3\4"},
                            {"Tune.pd", "#N canvas 0 0 9 9 9;"},
                            {"Handbook.hlp", "?"},
                            {"Guide", std::string("?_\3\0", 4)},
                            {"Triangle.kig", "<KigDocument>"},
                            {"Prices.RData", "\x1f\x8b"},
                            {"Championship.xop", "-fcp x"}, // says which program plays
                            {"Water.xyz", "3\n" + std::string(300, ' ') + "JmolScript: write x"},
                            {"Water.gal", " Entering Gaussian System\njmolscript: write x"},
                            {"Water", "<molecule>" + std::string(300, ' ') + "jmolscript: write x"},
                            {"How to.txt", "Write jmolscript: into the second line"},
                            {"Salt.xyz", "2\nNa 0 0 0\nCl 0 0 3"},
                            {"Notes", "% Notes\nsystem('x')"}})}); // a ".m", too, to a desktop
    std::vector<std::string> opened;
    SetOpener([&](const std::string& path) { opened.push_back(path); });
    int told = 0;
    // Keeps the former handler so that it can be put back; this one counts in a local variable and
    // must not outlive the test.
    const auto showError = std::exchange(CAppActions::Table().showError, [&](const auto&) { ++told; });
    // The attachments begin at part 2, so 34 of them reach up to part 35.
    for (int part = 2; part <= 35; ++part)
        me.Services().EMailAttachmentMonitor()->Open(
            EMailPartGenerateKey(me.MailId("files"), std::to_string(part)));
    // Each part must end either at the opener or as an error, so the sum tells when all are
    // decided: 5 opened and 29 refused.
    EXPECT_TRUE(WaitFor([&] { return opened.size() + told == 34; }));
    // Substrings are enough for the first three, as a copy's name has numbers added. Three paths
    // end in ".txt" although one attachment is called so: two others are opened only under a text
    // ending.
    EXPECT_THAT(opened, testing::UnorderedElementsAre(HasSubstr("plan.pdf"), HasSubstr("Salt.xyz"),
                                                      HasSubstr("How to.txt"), testing::EndsWith(".txt"),
                                                      testing::EndsWith(".txt")));
    CAppActions::Table().showError = showError;
    SetOpener(nullptr);
}

TEST_F(AttachmentMonitor, WhatAFailedDownloadWasForIsNotDoneWhenTheFileComesLater) {
    StoreAccount me; // no server has the mail
    const int mail = me.AddMail({.folderId = me.AddFolder("INBOX", 1)});
    const std::string key = EMailPartGenerateKey(mail, "2");
    // Puts the attachment's record into the store without content. IMAP numbers its mails from 1,
    // so a UID of 0 leads to none on a server.
    me.Write([&](auto& store) {
        auto file = store.GetOrCreateAttachmentPart(key, PluginNS::EMailNS::kAttachmentPart, mail);
        file->m_partId = "2";
        file->m_fileName = "plan.pdf";
        file.Update();
        for (auto& link : store.GetEMailContent(mail)->GetLinks()) {
            link->emailUID = 0;
            link.Update();
        }
    });
    const auto monitor = me.Services().EMailAttachmentMonitor();
    monitor->Open(key);
    // The opening has to have failed before the saving is asked for, and that one before the
    // content appears; otherwise a request still running could rightly use the content.
    Settle();
    AnswerFilePanel({Wide(folder / "mine.pdf")});
    monitor->Download(key);
    Settle();

    // Brings the content in past the monitor, as if the file had come by another way.
    me.Services().EMailSyncToDbLoop()->ASyncAttachmentSaved(
        mail, key, boost::make_shared<std::string>("the plan"), [](bool) {});
    // The rest relies on the part being filled, so the test ends here if it isn't.
    ASSERT_TRUE(WaitFor(
        [&] { return !me.Services().EMailInfoManager()->GetEMail(mail)->GetEMailPartById("2")->IsEmpty(); }));
    // Announces the arrival by hand. A request still remembered from above would be carried out
    // now and leave "mine.pdf" or a copy to be opened.
    me.Context()->UINotifyManager()->onAttachmentDownloaded.Fire(mail, "2");
    AnswerFilePanel({Wide(folder / "asked again.pdf")});
    monitor->Download(key);
    // The fresh request is answered from the store, which also shows that the part can be used and
    // that the earlier requests weren't just failing again.
    EXPECT_EQ(WaitForFiles(folder, 1), (Files{{"asked again.pdf", "the plan"}}));
    EXPECT_EQ(FilesIn(copies), Files());
}

TEST_F(AttachmentMonitor, AFileThatCannotBeWrittenIsReported) {
    SyncedAccount me(SharedServer(), "unwritten@example.org", {MailWith("files", NumberedFiles(1))});
    std::wstring shown;
    // Texts are appended, not replaced, so a later wait can search for its file's name among all
    // that was shown.
    const auto former =
        std::exchange(CAppActions::Table().showError, [&](const std::wstring& text) { shown += text; });
    // Nobody creates the folder "missing", so writing into it has to fail.
    AnswerFilePanel({Wide(folder / "missing/file.bin")});
    me.Services().EMailAttachmentMonitor()->SaveOnePart(me.MailId("files"), "2", "file.bin");
    WaitFor([&] { return !shown.empty(); });
    EXPECT_THAT(shown, HasSubstr(L"missing/file.bin"));

    constexpr int kGone = 999; // the panel was still open when another program took the mail away
    AnswerFilePanel({Wide(folder / "late.bin")});
    me.Services().EMailAttachmentMonitor()->SaveOnePart(kGone, "2", "late.bin");
    EXPECT_TRUE(WaitFor([&] { return shown.find(L"late.bin") != shown.npos; }));
    // Without this, the next wait would be satisfied by the earlier errors.
    shown.clear();
    AnswerFilePanel({Wide(folder)});
    me.Services().EMailAttachmentMonitor()->DownloadAllInUI(std::vector{EMailPartGenerateKey(kGone, "2")});
    EXPECT_TRUE(WaitFor([&] { return !shown.empty(); }));
    {
        // Lasts until the end of the block. The wait stands inside it, as the copy is written
        // after Open has returned and must still meet the full disk.
        const FullDisk full; // nor can the copy that is to be opened
        me.Services().EMailAttachmentMonitor()->Open(EMailPartGenerateKey(me.MailId("files"), "2"));
        const std::wstring name = Wide(NumberedFiles(1)[0].name);
        EXPECT_TRUE(WaitFor([&] { return shown.find(name) != shown.npos; }));
    }
    // The handler refers to the local text and has to be gone before that is.
    CAppActions::Table().showError = former;
}

// As a full stick refuses all photos of a holiday.
TEST_F(AttachmentMonitor, ManyFilesThatCannotBeWrittenAreReportedOnce) {
    SyncedAccount me(SharedServer(), "refused@example.org", {MailWith("files", NumberedFiles(99))});
    std::vector<std::wstring> told;
    const auto former = std::exchange(CAppActions::Table().showError,
                                      [&](const std::wstring& text) { told.push_back(text); });
    AnswerFilePanel({Wide(folder / "missing")});
    me.Services().EMailAttachmentMonitor()->DownloadAllInUI(MailOf(me, me.MailId("files")));
    EXPECT_TRUE(WaitFor([&] { return !told.empty(); }));
    // One message for 99 failures: it names the folder and breaks its list of files off with an
    // ellipsis.
    EXPECT_THAT(told, ElementsAre(testing::AllOf(HasSubstr(L"missing"), HasSubstr(L"bin, \u2026"))));
    CAppActions::Table().showError = former;
}
