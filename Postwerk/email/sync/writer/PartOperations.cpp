// What becomes known of a mail's parts after its header was stored.
#include "Postwerk/email/sync/writer/EMailSyncToDbLoopActionImpl.h"

#include "DllUIWrapper/helper/cipher/UUIDHelper.h"
#include "Postwerk/calendar/store/CalendarDatabaseManager.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/email/model/part/EMailAttachmentSystemManager.h"
#include "Postwerk/email/protocol/EMailCloudFormat.h"
#include "Postwerk/email/protocol/EMailUtils.h"
#include "Postwerk/email/sync/intake/PartIntake.h"
#include "Postwerk/email/sync/writer/Outcome.h"
#include "Postwerk/helper/MimeUtils.h"

#include <boost/algorithm/string/trim.hpp>

#include <algorithm>

namespace Varnu::PluginNS {

using namespace EMailNS;
using Writer = EMailSyncToDbLoopActionImpl;

namespace {

constexpr int k8Bit = 1;

// Quotes are cut off at both ends only. A name without a dot gets the extension of its MIME type:
// "report" in quotes becomes report plus that extension, and an empty name becomes noname plus it.
// A name with a dot anywhere stays as it is.
std::string FileNameOf(const CEMailAttachmentPartBean& part) {
    std::string name = boost::trim_copy_if(part.m_fileName, [](char c) { return c == '"'; });
    if (name.empty())
        name = "noname";
    return name.find('.') == name.npos ? name + MimeUtils::GetExtByMime(part.m_mimeType) : name;
}

// Writes the row only when the value differs from the stored one.
void SetInline(BeanPointerT<CEMailAttachmentPartBean>& part, int value) {
    if (std::exchange(part->m_inline, value) != value)
        part.Update();
}

// A part marked kInText is not counted, but one marked kFileInText is. So an invitation, a picture
// in the text and a picture that is also a file give 1. The list must hold the parts' present
// marks, as they are not read again here.
void RecountAttachments(BeanPointerT<CEMailContentBean>& mail,
                        const BeanListT<CEMailAttachmentPartBean>& parts) {
    const int count = static_cast<int>(std::ranges::count_if(parts, [](const auto& part) {
        return part->beantype != kCalendarPart && part->m_inline != kInText;
    }));
    if (std::exchange(mail->attach_count, count) != count)
        mail.Update();
}

} // namespace

// The callback is registered before the mail is looked up, so it also runs when the mail is gone.
void Writer::ASyncCalendarSaved(int mailId, const std::string& key, text_t ics, done_t done) {
    __SafePost([=](write_task_t& task) {
        task.AfterCommit(done);
        if (!task.Database().GetEMailContent(mailId).IsValid())
            return;
        auto part = task.Database().GetOrCreateAttachmentPart(key, kCalendarPart, mailId);
        const std::string meetingId = task.HandleCalendar(*ics, mailId, {});
        // A calendar part without a meeting gets kNoMeeting in localpath. That mark keeps
        // ASyncFindMissingMeetings from reporting the same part again and again.
        std::string& column = meetingId.empty() ? part->localpath : part->meetingid;
        const std::string value = meetingId.empty() ? kNoMeeting : meetingId;
        if (std::exchange(column, value) != value)
            part.Update();
    });
}

// A part is missing in two cases: it has no meeting id and was not marked kNoMeeting, or it has an
// id that the calendar does not know. The callback runs inside the task, with copies of the parts.
void Writer::ASyncFindMissingMeetings(std::function<void(const part_list_t&)> done) {
    __SafePostEx(kOrdinary, [=](write_task_t& task) {
        const auto calendar = task.Services().CalendarDatabaseWriteManager();
        part_list_t missing;
        for (const auto& part : task.Database().GetInvitations())
            if (part->meetingid.empty() ? part->localpath != kNoMeeting
                                        : !calendar->QueryMeetingBean(part->meetingid).IsValid())
                missing.push_back(boost::make_shared<CEMailAttachmentPartBean>(*part.GetBean()));
        done(missing);
    });
}

void Writer::ASyncFindMissingTexts(std::function<void(const id_list_t&)> done) {
    __SafePostEx(kOrdinary, [=](write_task_t& task) {
        task.Database().AddRareTexts();
        done(task.Database().GetMailsWithoutText());
    });
}

// The outcome is handed from the task to the step after the commit and then to the store's
// callback. Whoever holds it last decides: true comes only from a store that reports the file as
// saved, while a missing mail, a failed task or a dropped step ends in false.
void Writer::ASyncAttachmentSaved(int mailId, const std::string& key, text_t content, result_t done) {
    __SafePost([=, outcome = COutcome::For(std::move(done))](write_task_t& task) {
        if (!task.Database().GetEMailContent(mailId).IsValid())
            return;
        auto part = task.Database().GetOrCreateAttachmentPart(key, kAttachmentPart, mailId);
        // A path that was given before is kept, so saving the same attachment again goes to the
        // same place.
        if (part->localpath.empty())
            part->localpath = MakeLocalPath(mailId, UUIDHelper::RandomOne());
        part->m_len = static_cast<int>(content->size());
        part.Update();
        task.AfterCommit([=, store = task.Services().EMailAttachmentSystemManager()] {
            store->AsyncSave(part->localpath, FileNameOf(*part.GetBean()), content,
                             [outcome](bool isSaved) { outcome->Tell(isSaved); });
        });
    });
}

void Writer::AsyncUpdateAttachment(const std::string& key, bool isInline) {
    __SafePost([=](write_task_t& task) {
        if (auto part = task.Database().GetAttachmentPart(key); part.IsValid())
            SetInline(part, isInline);
    });
}

void Writer::AsyncAttachmentInlineInfo(int mailId, const std::set<std::string>& inlineIds,
                                       const std::set<std::string>& fileIds) {
    __SafePost([=](write_task_t& task) {
        auto mail = task.Database().GetEMailContent(mailId);
        if (!mail.IsValid())
            return;
        auto parts = task.Database().QueryEMailPartList(mailId);
        // A text can name any file as one of its pictures, where nobody would see it.
        for (auto& part : parts) {
            // Calendar parts keep their mark, as they are not counted as attachments anyway.
            if (part->beantype != kAttachmentPart && part->beantype != kCloudPart)
                continue;
            const bool isInText = inlineIds.contains(part->m_contentId) &&
                                  MimeUtils::IsPicture(FileNameOf(*part.GetBean()), part->m_mimeType);
            // A PDF that the text names becomes kNotInText, since only pictures can be shown
            // there. A picture named in inlineIds becomes kInText, or kFileInText when fileIds has
            // it too, and then still counts as an attachment.
            SetInline(part, !isInText                             ? kNotInText
                            : fileIds.contains(part->m_contentId) ? kFileInText
                                                                  : kInText);
        }
        // The loop has changed the marks in this very list, so it can be counted without another
        // query.
        RecountAttachments(mail, parts);
    });
}

void Writer::ASyncAddCloudAttachment(int mailId, const cloud_file_t& file) {
    __SafePost([=](write_task_t& task) {
        const auto& [fileId, name, size, url, expiry] = file;
        CEMailAttachmentPartBean part;
        // The key is made of the mail and the file, so a file that is reported twice for one mail
        // is found below and not added again.
        part.m_key = EMailPartGenerateKey(mailId, fileId);
        auto mail = task.Database().GetEMailContent(mailId);
        if (!mail.IsValid() || task.Database().GetAttachmentPart(part.m_key).IsValid())
            return;
        part.contentid = mailId;
        part.m_partId = fileId;
        part.m_fileName = name;
        // The size comes as text. Without leading digits it gives 0, "-5" is raised to 0, and
        // "3000000000" is cut to 2147483647, the most an int can hold.
        part.m_len =
            static_cast<int>(std::clamp<long long>(std::strtoll(size.c_str(), nullptr, 10), 0, INT_MAX));
        part.m_mimeType = MimeUtils::GetBinaryMime();
        part.m_encoding = k8Bit;
        part.m_charset = "utf-8";
        part.m_contentId = std::to_string(mailId);
        IEMailCloudFormat::Save(file, part.localpath);
        part.beantype = kCloudPart;
        task.Database().CreateAttachmentPart(part);
        // The parts are queried after the new one was created, so that it is counted as well.
        RecountAttachments(mail, task.Database().QueryEMailPartList(mailId));
    });
}

} // namespace Varnu::PluginNS
