/*
 * Turns the parsed part tree of one mail record into database rows: one for the text that is
 * shown, one for each calendar or file, and one for another form of the text. The constructor
 * parses the tree, and the methods read that result. For a new mail, Describe sets fields before
 * the mail is inserted; __HandleBodyStructure then writes rows under its id and queues contents as
 * follow-ups. For a stored mail, IsLike compares without writing, while __UpdateLocalBodyStructure
 * writes the server's description over the local one. All build rows with the same helpers, so
 * keys and values can be compared.
 */
#include "Postwerk/email/sync/intake/PartIntake.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/RawLogger.h"
#include "DllUIWrapper/helper/cipher/UUIDHelper.h"
#include "DllUIWrapper/helper/format/NameText.h"
#include "DllUIWrapper/helper/format/StringFormatUtils.h"
#include "Postwerk/email/model/part/EMailTextContentHandler.h"
#include "Postwerk/email/protocol/EMailCloudFormat.h"
#include "Postwerk/email/protocol/EMailRecords.h"
#include "Postwerk/email/protocol/EMailUtils.h"
#include "Postwerk/email/store/EMailSyncToDbLoopAction.h"
#include "Postwerk/email/store/fulltext/EMailFullTextSearchDatabase.h"
#include "Postwerk/helper/MimeUtils.h"

#include <boost/algorithm/string/trim.hpp>

namespace Varnu::PluginNS {

using namespace EMailNS;

namespace {

constexpr int kBase64 = 3;

// Fills what text and attachment rows have in common. The key is left to the callers, as each kind
// of row forms it in its own way.
void ComTextPartToBean(const emailContentPartInfo_t& entry, int mailId, CEMailContentPartBean& row) {
    const IEMailContentPart& part = *entry.part;
    row.contentid = mailId;
    row.m_encoding = part.GetEncoding();
    // Base64 has four characters for three bytes, so 4000 become 3000. Dividing first rounds down
    // (4002 gives 3000 as well) and keeps the product from overflowing.
    row.m_len = row.m_encoding == kBase64 ? part.GetLength() / 4 * 3 : part.GetLength();
    row.m_fileName = PlainName(part.GetFileName()); // a desktop goes by unseen signs, too
    row.m_mimeType = entry.type;
    row.m_partId = part.GetPartId();
    // In lower case, so that UTF-8 and utf-8 don't count as a difference in TransferOf.
    row.m_charset = AsciiText::Lower(part.GetCharset());
    row.m_contentId = part.GetContentId();
    row.m_inline = part.IsInline();
}

CEMailTextPartBean MakeTextRow(const emailContentPartInfo_t& entry, int mailId) {
    CEMailTextPartBean row;
    ComTextPartToBean(entry, mailId, row);
    // The key is the mail's id alone, "42" for mail 42. Which part the text came from is told only
    // by m_partId.
    row.m_key = std::to_string(mailId);
    return row;
}

CEMailAttachmentPartBean MakeAttachmentRow(const emailContentPartInfo_t& entry, int mailId) {
    CEMailAttachmentPartBean row;
    ComTextPartToBean(entry, mailId, row);
    // A calendar kept as a file gets a part id of its own, by which IsLike recognises it later.
    // This must precede the key, which is made from the part id.
    if (entry.type == kMimeCalendarString && !entry.isInvitation) {
        row.m_partId = MakeFilePartId(row.m_partId);
        row.m_mimeType = entry.part->HasMethod() ? kMimeCalendarString : kMimeCalendarFile;
    }
    row.m_key = EMailPartGenerateKey(mailId, row.m_partId);
    if (entry.isInvitation) {
        row.beantype = kCalendarPart;
    } else {
        if (entry.isFurtherText)
            row.beantype = kFurtherTextPart;
        // Replaces the part's own inline flag, set above, by whether the parser found it related
        // to the text. An invitation keeps the original flag.
        row.m_inline = entry.isRelated;
        // Takes quotes from both ends only: "a.pdf" in quotes becomes a.pdf, while a quote inside
        // the name stays.
        boost::trim_if(row.m_fileName, [](char c) { return c == '"'; });
    }
    return row;
}

// The copy goes by length, so zero bytes survive, and it doesn't depend on the record, which may
// be gone when a follow-up runs. Callers check first that there is data.
boost::shared_ptr<std::string> CopyContent(const IEMailContentPart& part) {
    return boost::make_shared<std::string>(part.GetData(), part.GetDataLength());
}

// What a download of the part depends on.
template <class Row>
auto TransferOf(Row& row) {
    // A tuple of references: it serves to compare two rows, and on the left of an assignment it
    // writes the three columns into the row.
    return std::tie(row.m_len, row.m_encoding, row.m_charset);
}

bool __IsSameEmailText(const CEMailTextPartBean& local, const CEMailTextPartBean& remote) {
    if (local.m_mimeType != remote.m_mimeType) {
        LOG_LINE(info) << "local email (id=[" << local.contentid << "]) text part mimetype no equals remote";
        return false;
    }
    return TransferOf(local) == TransferOf(remote) && local.m_partId == remote.m_partId;
}

} // namespace

// Mail 42 with content id abc gives "42.abc".
std::string MakeLocalPath(int mailId, const std::string& contentId) {
    return std::to_string(mailId) + "." + contentId;
}

CPartIntake::CPartIntake(CEMailDatabaseManager& database, const boost::shared_ptr<IEMailContentPart>& root)
    : m_database(database)
    , m_parser(root) {
    m_parser.Process();
}

bool CPartIntake::IsLike(BeanPointerT<CEMailContentBean>& mail) const {
    mail->CheckBodyStruct();
    const emailContentPartInfo_t& body = m_parser.GetBody();
    // A text on one side only settles it, and the check also makes sure that the stored text can
    // be read below.
    if (mail->m_textPart.IsValid() != (body.part != nullptr))
        return false;
    if (body.part) {
        CEMailTextPartBean text = MakeTextRow(body, mail->contentid);
        if (TransferOf(*mail->m_textPart.GetBean()) != TransferOf(text))
            return false;
    }
    // Length and encoding are left out for attachments, and the charset counts only for a
    // calendar. The type of an invitation's file is blanked on both sides, so a difference there
    // doesn't matter.
    const auto describe = [](const auto& part) {
        const bool isCalendar = part.beantype == kCalendarPart;
        const bool isInvitationsFile = GetServerPartId(part.m_partId) != part.m_partId;
        return std::tuple(part.m_key, isInvitationsFile ? "" : part.m_mimeType, PlainName(part.m_fileName),
                          isCalendar ? part.m_charset : "");
    };
    // Sets make the order of the parts irrelevant.
    std::set<decltype(describe(CEMailAttachmentPartBean()))> stored, told;
    // Cloud files are added by a follow-up and the other form isn't among GetParts, so counting
    // either would make a mail differ from its own record.
    for (const auto& part : *mail->m_partList)
        if (part->beantype != kCloudPart && part->beantype != kOtherFormPart)
            stored.insert(describe(*part.GetBean()));
    for (const emailContentPartInfo_t& entry : m_parser.GetParts())
        told.insert(describe(MakeAttachmentRow(entry, mail->contentid)));
    return stored == told;
}

void CPartIntake::Describe(CEMailContentBean& mail) const {
    mail.m_hastext = m_parser.GetBody().part != nullptr;
    // Two files, a picture related to the text and an invitation give 2. The number is added to
    // what the bean holds, so a second call would count twice.
    for (const emailContentPartInfo_t& entry : m_parser.GetParts())
        mail.attach_count += !entry.isRelated && !entry.isInvitation;
}

std::vector<std::string> CPartIntake::__HandleBodyStructure(BeanPointerT<CEMailContentBean>& mail,
                                                            std::vector<follow_up_t>& followUps) {
    if (m_parser.GetBody().part)
        StoreText(mail, followUps);

    std::vector<std::string> fileNames;
    std::set<std::string> localPaths;
    // The list must exist before rows are pushed, and a mail without attachments ends with an
    // empty list rather than none.
    mail->m_partList.emplace();
    for (const emailContentPartInfo_t& entry : m_parser.GetParts()) {
        CEMailAttachmentPartBean row = MakeAttachmentRow(entry, mail->contentid);
        const bool isCalendar = row.beantype == kCalendarPart;
        if (!isCalendar && !entry.isFurtherText) {
            // The local path is built from the content id, so a part without one gets a random id,
            // which is stored in the same row.
            if (row.m_contentId.empty())
                row.m_contentId = UUIDHelper::RandomOne();
            row.localpath = MakeLocalPath(row.contentid, row.m_contentId);
            // If two parts of mail 42 both have the id logo, the second, with part id 3, gets
            // "42.logo.3" and doesn't share the first one's content.
            while (!localPaths.insert(row.localpath).second) // two parts have one content id
                row.localpath += "." + row.m_partId;
            if (!row.m_fileName.empty())
                fileNames.push_back(row.m_fileName);
        }
        mail->m_partList->push_back(m_database.CreateAttachmentPart(row));
        // Without data the record brought only the description, and the row alone is enough. A
        // further text isn't handed on even if its data came along.
        if (entry.part->GetDataLength() == 0 || entry.isFurtherText)
            continue;
        // Everything is captured by value, since the row and the parser's entry don't last until
        // the follow-up runs.
        followUps.push_back([isCalendar, id = row.contentid, key = row.m_key,
                             content = CopyContent(*entry.part)](auto& writer, auto&) {
            if (isCalendar)
                writer.ASyncCalendarSaved(id, key, content);
            else
                writer.ASyncAttachmentSaved(id, key, content, {});
        });
    }
    // The other form gets a row, but no local path, and its name isn't among those returned.
    // Describe doesn't count it either.
    if (m_parser.GetOtherForm().part) {
        CEMailAttachmentPartBean row = MakeAttachmentRow(m_parser.GetOtherForm(), mail->contentid);
        row.beantype = kOtherFormPart;
        row.m_inline = true;
        mail->m_partList->push_back(m_database.CreateAttachmentPart(row));
    }
    return fileNames;
}

void CPartIntake::StoreText(BeanPointerT<CEMailContentBean>& mail, std::vector<follow_up_t>& followUps) {
    const emailContentPartInfo_t& body = m_parser.GetBody();
    const int mailId = mail->contentid;
    CEMailTextPartBean row = MakeTextRow(body, mailId);
    // Without data the row is still created, with an empty m_text and the length that the server
    // told.
    if (body.part->GetData()) {
        const auto text = CopyContent(*body.part);
        if (text->empty()) // an empty one would count as not downloaded
            *text = " ";
        std::string plain, cloudList;
        boost::shared_ptr<std::string> summary;
        std::set<std::string> contentIds;
        // The row takes the text only after this call, so what Process does to it is stored as
        // well.
        EMailTextContentHandler::Process(body.type == kMimeHtmlString, mailId, text, plain, summary,
                                         contentIds, cloudList);
        row.m_text = *text;
        // The plain text stands in where no summary was found. The mail's row exists already,
        // hence the Update.
        mail->m_summary = StringFormatUtils::TruncForSummary(summary ? *summary : plain);
        mail.Update();
        followUps.push_back([mailId, plain, contentIds, cloudList](auto& writer, auto& index) {
            writer.AsyncAttachmentInlineInfo(mailId, contentIds);
            std::vector<IEMailSyncToDbLoopAction::cloud_file_t> files;
            IEMailCloudFormat::LoadList(files, cloudList);
            for (const auto& file : files)
                writer.ASyncAddCloudAttachment(mailId, file);
            index.AddItem(std::to_string(mailId), plain);
        });
    }
    mail->m_textPart = m_database.CreateEMailTextPart(row);
}

void CPartIntake::__UpdateLocalBodyStructure(int mailId) {
    if (m_parser.GetBody().part) {
        const CEMailTextPartBean remote = MakeTextRow(m_parser.GetBody(), mailId);
        auto local = m_database.GetEMailTextPart(mailId);
        // A missing row is only logged, here and for attachments below; this method creates none.
        if (!local.IsValid()) {
            LOG_LINE(info) << "local email(id=[" << mailId << "]) no text part";
        } else if (!__IsSameEmailText(*local.GetBean(), remote)) {
            TransferOf(*local.GetBean()) = TransferOf(remote);
            local->m_mimeType = remote.m_mimeType;
            local->m_partId = remote.m_partId;
            local.Update();
        }
    }
    for (const emailContentPartInfo_t& entry : m_parser.GetParts()) {
        const CEMailAttachmentPartBean remote = MakeAttachmentRow(entry, mailId);
        auto local = m_database.GetAttachmentPart(remote.m_key);
        if (!local.IsValid()) {
            // The key holds just the mail and the part id, so a row of another kind or name is
            // taken for a different file and left alone.
            LOG_LINE(info) << "local email(key=[" << remote.m_key << "]) no attach part";
        } else if (local->beantype != remote.beantype || local->m_fileName != remote.m_fileName) {
            LOG_LINE(info) << "local email(key=[" << remote.m_key << "]) attach part not equals";
        } else if (TransferOf(*local.GetBean()) != TransferOf(remote)) {
            TransferOf(*local.GetBean()) = TransferOf(remote);
            local.Update();
        }
    }
}

} // namespace Varnu::PluginNS
