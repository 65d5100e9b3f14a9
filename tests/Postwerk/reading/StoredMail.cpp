/*
 * Fills an account's store with mails, answers, attachment parts, recipients and meetings for the
 * tests that derive from the fixture, without a mail server. The ids that adding a mail gives are
 * what the other helpers take to group answers, hang parts on a mail or change it. Changes to a
 * stored mail fetch its row within account.Write, alter it and call Update. Attachment files and
 * meetings are saved asynchronously, so those helpers wait before they return.
 */
#include "tests/Postwerk/reading/StoredMail.h"

#include "DllUIWrapper/helper/cipher/Base64.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/context/EMailAccountManager.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/model/part/EMailAttachmentSystemManager.h"
#include "Postwerk/email/store/EMailAddressMetaInfo.h"
#include "Postwerk/email/store/EMailSyncToDbLoopAction.h"

#include <boost/algorithm/string.hpp>

using namespace Varnu::PluginNS::EMailNS;
using Store = StoreAccount::Store;

namespace {

// Needs a running test, as current_test_info() is null outside one. A long name is cut at 40
// characters, so that of AConversationAndEachOfItsMailsHaveOneWindowEach ends in "HaveOneWin"
// before the domain.
std::string AddressOfThisTest() {
    return std::string(testing::UnitTest::GetInstance()->current_test_info()->name()).substr(0, 40) +
           "@example.org";
}

} // namespace

StoredMailTest::StoredMailTest() : account(boost::to_lower_copy(AddressOfThisTest())) {}

StoredMailTest::~StoredMailTest() {
    // Assigns through the reference to the shared table, so what a test replaced there doesn't
    // reach the next one, even after a failed assertion.
    actions = m_wired;
}

int StoredMailTest::Add(const std::string& text, const std::string& subject) {
    return account.AddMail({.folderId = inbox, .subject = subject, .flags = 1, .text = text});
}

int StoredMailTest::AddAnswer(int toMailId, const std::string& text, const std::string& from, int flags) {
    const int id = account.AddMail({inbox, "Re: Subject", from, flags, GroupOf(toMailId), text});
    SetReferences(id, toMailId);
    return id;
}

void StoredMailTest::SetReferences(int mailId, int answeredId) {
    account.Write([&](Store& store) {
        // If mail 12 is answered and has no message id, one beginning with "12@" is made up and
        // stored in it, so that the reference names a mail that can be found. The list then has
        // two entries parted by a semicolon; with an answeredId of 0 it keeps just this first one.
        std::string references = "earlier@example.org";
        if (answeredId) {
            auto answered = store.GetEMailContent(answeredId);
            if (answered->m_messageID.empty())
                answered->m_messageID = std::to_string(answeredId) + "@example.org";
            answered.Update();
            references += ";" + answered->m_messageID;
        }
        auto mail = store.GetEMailContent(mailId);
        mail->m_references = references;
        mail.Update();
    });
}

std::vector<int> StoredMailTest::AddConversation(int count) {
    // The first mail is added on its own, since its group must be known before the others can join
    // it. A count below 2 still gives this one mail.
    std::vector ids{Add("mail 1")};
    const int groupId = GroupOf(ids[0]);
    account.Write([&](Store& store) {
        for (int i = 2; i <= count; ++i)
            ids.push_back(account.AddMail(
                store, {inbox, "Re: Subject", "ann@example.org", 1, groupId, "mail " + std::to_string(i)}));
    });
    return ids;
}

std::string StoredMailTest::AddPart(int mailId, const std::string& name, const std::string& bytes,
                                    bool isInline) {
    // The number runs on through the whole test, so keys differ between mails too: a first part on
    // mail 5 has the key "5_2", the next on mail 6 has "6_3".
    const std::string partId = std::to_string(++m_lastPart), key = std::to_string(mailId) + "_" + partId;
    const std::string localPath = std::to_string(mailId) + "." + name;
    bool isSaved = bytes.empty();
    // The file is saved before the row that points to it is written. Without bytes the flag is
    // true from the start and nothing is waited for.
    if (!isSaved)
        account.Services().EMailAttachmentSystemManager()->AsyncSave(
            localPath, name, boost::make_shared<std::string>(bytes),
            [&](bool) { Varnu::UILoop::Post([&] { isSaved = true; }); });
    EXPECT_TRUE(WaitFor([&] { return isSaved; }));
    account.Write([&](Store& store) {
        CEMailAttachmentPartBean part;
        part.m_key = key;
        part.contentid = mailId;
        part.m_partId = partId;
        part.m_fileName = name;
        // The ending is compared with its case, and all but ".png" is stored as
        // application/octet-stream, "Studio.JPEG" too.
        part.m_mimeType = name.ends_with(".png") ? "image/png" : "application/octet-stream";
        part.m_len = std::max<int>(bytes.size(), 1);
        part.m_inline = isInline;
        part.localpath = localPath;
        part.beantype = name.ends_with(".ics") ? 1 : 0;
        part.meetingid = name.ends_with(".ics") ? "meeting-1" : "";
        store.CreateAttachmentPart(part);
    });
    return key;
}

void StoredMailTest::AddMeeting(const std::string& id, const std::string& method) {
    // The account itself is the third attendee and has not answered yet, so the meeting starts
    // with no answer chosen.
    account.Services().EMailSyncToDbLoop()->ASyncSaveAppointment(
        "BEGIN:VCALENDAR\nMETHOD:" + method + "\nBEGIN:VEVENT\nUID:" + id +
            "\nSUMMARY:Quarterly <b>planning</b>\nLOCATION:Room 2\nDESCRIPTION:Bring three priorities.\n"
            "DTSTART:20370317T100000Z\nDTEND:20370317T113000Z\nORGANIZER:mailto:dan@example.org\n"
            "ATTENDEE;PARTSTAT=ACCEPTED:mailto:ben@example.org\n"
            "ATTENDEE;PARTSTAT=NEEDS-ACTION:mailto:cleo@example.org\n"
            "ATTENDEE;PARTSTAT=NEEDS-ACTION:mailto:" +
            account.Context()->EMailAccountManager()->GetAccount() + "\nEND:VEVENT\nEND:VCALENDAR",
        {0, method == "PUBLISH" ? meeting_type_appointment : meeting_type_invitation, ""});
    StoreAccount::Settle();
}

void StoredMailTest::SetText(int mailId, const std::string& text) {
    account.Write([&](Store& store) {
        auto part = store.GetOrCreateEMailTextPart(mailId);
        part->m_text = text;
        part.Update();
        store.GetEMailContent(mailId).Update();
    });
}

void StoredMailTest::SetRecipients(int mailId, const std::vector<std::string>& to,
                                   const std::vector<std::string>& cc, const std::vector<std::string>& bcc) {
    const auto write = [](const std::vector<std::string>& names, std::vector<unsigned char>& column) {
        EMailAddressMetaInfoList list;
        for (const std::string& name : names)
            if (const auto bracket = name.find(" <"); bracket != name.npos)
                list.Add(name.substr(bracket + 2, name.size() - bracket - 3), name.substr(0, bracket));
            else
                list.Add(name.find('@') != name.npos
                             ? name
                             : boost::to_lower_copy(name.substr(0, name.find(' '))) + "@example.org",
                         name.find('@') != name.npos ? "" : name);
        column.clear();
        list.GetBuffer(column);
    };
    account.Write([&](Store& store) {
        auto mail = store.GetEMailContent(mailId);
        write(to, mail->m_to);
        write(cc, mail->m_cc);
        write(bcc, mail->m_bcc);
        mail.Update();
    });
}

int StoredMailTest::GroupOf(int mailId) const {
    return account.Services().EMailInfoManager()->GetEMail(mailId)->GetGroupId();
}

std::string Picture() {
    return Varnu::DecodeBase64("iVBORw0KGgoAAAANSUhEUgAAACgAAAAeCAMAAABpA6zvAAAAA1BMVEUzqncb3tbvAAAAEklEQVQ4y"
                               "2NgGAWjYBSMguEAAATOAAHHK9RWAAAAAElFTkSuQmCC");
}
