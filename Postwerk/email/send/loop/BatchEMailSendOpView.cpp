/*
 * Sends one draft as separate mails, one for each address in To that has not been served yet. The
 * draft goes in by Attach; DoWhenGotHtml then expands the groups, settles with the person who may
 * have a copy already, builds the remaining copies and gives them to the send loop as one batch
 * under the draft's id. The journal ties the runs together: deliveries and answers noted there
 * decide through ListServed who is left out next time. The static methods turn the name tag into
 * other forms for the editor and the Sent folder.
 */
#include "Postwerk/email/send/loop/BatchEMailSendOpView.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/format/ContentLineText.h"
#include "DllUIWrapper/helper/format/HtmlTextHelper.h"
#include "LinguaPack/LanguageManager.h"
#include "Postwerk/calendar/send/MeetingMail.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/send/draft/EMailDraftManager.h"
#include "Postwerk/email/send/draft/EMailDraftValidator.h"
#include "Postwerk/email/send/loop/EMailSendInfo.h"
#include "Postwerk/email/send/loop/EMailSendLoop.h"
#include "Postwerk/email/send/loop/SendJournal.h"
#include "Postwerk/email/send/loop/SendReports.h"
#include "Postwerk/email/send/sent/EMailSentCheckQueue.h"
#include "Postwerk/helper/Questions.h"

#include <boost/algorithm/string.hpp>

namespace Varnu::PluginNS {
namespace {

constexpr char kTextForAll[] = "(name of each recipient)";

class CBatchEMailSendOpView : public IBatchEMailSendOpViewAction, public CBaseContextObject {
public:
    using CBaseContextObject::CBaseContextObject;

    void Attach(const draft_ptr& draft) override { m_draft = draft; }

    bool DoWhenGotHtml() override {
        const auto services = GetContext()->AppRes();
        if (!services || !m_draft)
            return false;
        const auto recipients = CopyForSending(m_draft)->GetTo(); // with the members of groups
        if (recipients->GetList().empty()) {
            services->EMailDraftManager()->Change(m_draft->GetEMailId(),
                                                  [](auto& stored) { stored.SetState(send_state_refused); });
            EMailDraftValidator::ShowErrorMessage(EMailDraftValidator::no_recipient);
            return false;
        }
        // This has to come before ListServed: a "no" is noted as delivered, and only then does
        // ListServed leave that person out.
        if (!__AskAboutUncertain(*services->EMailSendLoop()->GetJournal()))
            return false;
        // Nothing left to copy means that everybody has been served, in an earlier run or by the
        // answers above, so the draft is filed instead of starting an empty batch.
        if (const auto copies = __MakeCopies(*recipients, ListServed(m_draft)); !copies.empty())
            services->EMailSendLoop()->SendEMailList(copies, m_draft->GetEMailId());
        else
            services->EMailSentCheckQueue()->FileIndividual(m_draft->GetEMailId());
        return true;
    }

private:
    // Who may have got a copy gets another one only if the person says so. The answer is kept at once, as the
    // mail may have to wait, and is then taken up again. False: the account has gone meanwhile.
    bool __AskAboutUncertain(CSendJournal& journal) {
        const std::string& id = m_draft->GetEMailId();
        for (const std::string& recipient : journal.Find(id, send_record_t::handed_over)) {
            // The record under an empty name belongs to the mail as a whole, so there is nobody to
            // ask about.
            if (recipient.empty())
                continue;
            const bool again = Confirm(TextWith("%1% may have this mail already. Send it there again?",
                                                CCodecConvertHelper::Utf8ToUnicode(recipient)));
            if (!GetContext()->AppRes())
                return false;
            journal.Put(id, recipient, {again ? send_record_t::not_sent : send_record_t::delivered});
        }
        return true;
    }

    std::vector<draft_ptr> __MakeCopies(const CDraftAddressMetaInfoList& recipients,
                                        std::set<std::string> served) {
        std::string references = m_draft->GetRefList();
        std::vector<draft_ptr> copies;
        for (std::size_t position = 0; position < recipients.GetList().size(); ++position) {
            const auto& recipient = *recipients.GetList()[position];
            // One insert does two tests: it fails for an address served before and for one that
            // occurs twice in the list, even in other letter case.
            if (!served.insert(boost::to_lower_copy(recipient.GetEMail())).second)
                continue;
            const auto copy = copies.emplace_back(__MakeCopy(recipient));
            // The position counts the skipped entries, too. With the second of three served, the
            // copies of draft D are D.0 and D.2, so with an unchanged list a later run gives a
            // person the same id again.
            copy->SetGuid(m_draft->GetEMailId() + "." + std::to_string(position));
            // The first copy's id goes behind the last semicolon: "a;b" becomes "a;D.0;b". Without
            // a semicolon rfind gives npos, and npos + 1 is 0, so the id goes to the front.
            if (position == 0) // the answered mail stays last
                references.insert(references.rfind(';') + 1, copy->GetEMailId() + ";");
            copy->SetRefList(references);
        }
        __PutRefusedLast(copies);
        return copies;
    }

    // A server's "not now" ends each run, so a full mailbox would keep the others waiting.
    void __PutRefusedLast(std::vector<draft_ptr>& copies) {
        const auto refused = GetContext()->AppRes()->EMailSendLoop()->GetJournal()->Find(
            m_draft->GetEMailId(), send_record_t::not_sent);
        // Stable, so that within both groups the order of To remains. Whom the person has just
        // agreed to send to again is noted as not_sent and so comes late as well.
        std::ranges::stable_partition(copies, [&](const draft_ptr& copy) {
            const std::string address = copy->GetTo()->GetList().front()->GetEMail();
            return std::ranges::find(refused, boost::to_lower_copy(address)) == refused.end();
        });
    }

    draft_ptr __MakeCopy(const CDraftAddressMetaInfo& recipient) {
        const auto copy = m_draft->Clone();
        const auto to = boost::make_shared<CDraftAddressMetaInfoList>();
        to->AddAddress(recipient.GetEMail(), recipient.GetTitle());
        to->GetList().back()->ShowAddress(recipient.ShowsAddress());
        copy->SetTo(to);
        // Whom the person has typed without a name is named by the address, and shown by its beginning.
        const std::string tag = GetTplTagList(), title = recipient.GetDisplayName(),
                          name = title.substr(0, title.find('@'));
        // In HTML the name has to be escaped, or an angle bracket in it would begin a tag; the
        // plain text below takes it as it is.
        copy->SetSendingContent(
            boost::replace_all_copy(copy->GetSendingContent(), tag, HtmlTextHelper::Escape(name)));
        copy->SetBody(m_draft->GetBody(), boost::replace_all_copy(copy->GetPlainText(), tag, name));
        for (const auto& file : copy->GetAttachmentList())
            if (file->IsCalendar())
                file->SetContent(MeetingMail::TextFor(
                    recipient.GetEMail(),
                    boost::replace_all_copy(file->GetContent(), tag, ContentLineText::Escape(name))));
        copy->SetReady(false);
        return copy;
    }

    draft_ptr m_draft;
};

} // namespace

boost::shared_ptr<IBatchEMailSendOpViewAction>
IBatchEMailSendOpViewAction::CreateNew(const boost::shared_ptr<CEMailContext>& context) {
    return boost::make_shared<CBatchEMailSendOpView>(context);
}

std::string IBatchEMailSendOpViewAction::GetGreetingPicture() {
    return R"(<image src="fs://res/tpl_img/)" +
           CCodecConvertHelper::UnicodeToUtf8(LangUtils::GetMText("tpl_edit_to_bg_en.png")) +
           R"(" class="-qZt-tpl-img" data-replace=")" + GetTplTagList() + R"("/>)";
}

std::string IBatchEMailSendOpViewAction::GetTextForAll() {
    return CCodecConvertHelper::UnicodeToUtf8(LangUtils::GetMText(kTextForAll));
}

// The program may have spoken another language when the mail was sent. Within a tag, the picture would break
// it.
std::string IBatchEMailSendOpViewAction::GreetAgain(const std::string& text) {
    const auto textsForAll =
        CSingletonSupportT<LangNS::CLanguageManager>::GetInstance()->ListTexts(kTextForAll);
    std::string greeted;
    // Each pass takes the words up to the next opening bracket and then the tag up to its closing
    // one. With three characters before a tag of three, the first pass has tag 3 and end 6.
    // Without a closing bracket the rest counts as tag and stays as it is. size() - 1 cannot wrap,
    // as an empty text never enters the loop.
    for (std::size_t start = 0, end; start < text.size(); start = end) {
        const std::size_t tag = std::min(text.find('<', start), text.size());
        end = std::min(text.find('>', tag), text.size() - 1) + 1;
        std::string words = text.substr(start, tag - start);
        for (const std::wstring& textForAll : textsForAll)
            boost::replace_all(words, CCodecConvertHelper::UnicodeToUtf8(textForAll), GetGreetingPicture());
        greeted += words + text.substr(tag, end - tag);
    }
    return greeted;
}

std::set<std::string> IBatchEMailSendOpViewAction::ListServed(const draft_ptr& draft) {
    std::set<std::string> served;
    const std::string sent = CCodecConvertHelper::UnicodeToUtf8(draft->GetSent());
    // An empty list, or a semicolon at its end, leaves an empty string in the set. Who asks
    // whether anybody was served must erase it first, as the loop does in __FileServed.
    boost::split(served, boost::to_lower_copy(sent), boost::is_any_of(";"));
    const auto& journal = draft->GetContext()->AppRes()->EMailSendLoop()->GetJournal();
    // Taken over as they stand, so the journal has to hold its addresses in small letters to match
    // the lookup in __MakeCopies.
    for (const std::string& recipient : journal->Find(draft->GetEMailId(), send_record_t::delivered))
        served.insert(recipient);
    return served;
}

} // namespace Varnu::PluginNS
