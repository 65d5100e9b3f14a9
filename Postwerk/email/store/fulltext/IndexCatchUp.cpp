/*
 * Compares the index with the mail store once, in the constructor, and then reads what is lacking
 * in portions. Entries without a stored mail become removals, while for the others just the id and
 * two flags are queued. Headers and texts are read in ReadNext, so that they don't all lie in
 * memory at once.
 */
#include "Postwerk/email/store/fulltext/IndexCatchUp.h"

#include "Postwerk/email/protocol/EMailQuoteHelper.h"
#include "Postwerk/email/store/EMailAddressMetaInfo.h"

namespace Varnu::PluginNS {

using namespace EMailNS;

namespace {

std::string AddressesAndNames(const std::vector<unsigned char>& column) {
    const EMailAddressMetaInfoList list(column);
    std::string text;
    for (const auto& entry : list.GetList())
        text += entry->GetEMail() + "\n" + entry->GetTitle() + "\n";
    return text;
}

} // namespace

int CIndexCatchUp::CountStored(const boost::shared_ptr<CEMailContext>& context) {
    const auto store = IEMailDatabaseReadManager::CreateOne(context);
    store->InitForRead();
    return store->CountEMails();
}

CIndexCatchUp::CIndexCatchUp(const boost::shared_ptr<CEMailContext>& context,
                             std::unordered_map<int, int> indexed)
    : m_store(IEMailDatabaseReadManager::CreateOne(context)) {
    m_store->InitForRead();
    const id_set_t withText = m_store->GetEMailIdsWithSummary();
    for (const int id : m_store->GetAllEMailIds()) {
        // Taking each stored id out of the map leaves the entries whose mail is gone, which the
        // loop below turns into removals.
        const auto entry = indexed.extract(id);
        // A mail that isn't in the index counts as having no contents. Its text is still called
        // missing only if the store has one.
        const int contents = entry ? entry.mapped() : 0;
        const missing_t missing{id, !(contents & CSearchIndexFile::kHeader),
                                withText.contains(id) && !(contents & CSearchIndexFile::kText)};
        // An entry below kRules is queued even if it lacks neither part; ReadNext then gives a
        // change with the id alone.
        if (missing.header || missing.text || contents < CSearchIndexFile::kRules)
            m_missing.push_back(missing);
    }
    for (const auto& [id, contents] : indexed)
        m_removals.push_back({id, true});
}

std::vector<index_change_t> CIndexCatchUp::ReadNext(std::size_t count) {
    std::vector<index_change_t> changes;
    // A mail leaves the queue only after its change is made, so one whose reading throws stays at
    // the front.
    for (; changes.size() < count && !IsDone(); m_missing.pop_front()) {
        const auto [id, header, text] = m_missing.front();
        changes.push_back(
            {id, false, header ? __ReadHeader(id) : nullptr, text ? __ReadText(id) : std::nullopt});
    }
    return changes;
}

boost::shared_ptr<FullTextContext_t> CIndexCatchUp::__ReadHeader(int mailId) {
    const auto mail = m_store->GetEMailContent(mailId);
    // The mail may have been deleted since the constructor listed it.
    if (!mail.IsValid())
        return nullptr;
    const EMailAddressMetaInfo from(mail->m_from);
    std::vector<std::string> fileNames;
    for (const auto& part : m_store->QueryEMailPartList(mailId)) {
        // Other kinds of part, such as invitations, are passed over even if they have a file name.
        if (part->beantype == kAttachmentPart && !part->m_fileName.empty())
            fileNames.push_back(part->m_fileName);
    }
    return boost::make_shared<FullTextContext_t>(
        FullTextContext_t{mail->m_subject, from.GetTitle(), from.GetEMail(), AddressesAndNames(mail->m_to),
                          AddressesAndNames(mail->m_cc), fileNames, mail->display_priority});
}

// Only the HTML of a body is stored.
std::optional<std::string> CIndexCatchUp::__ReadText(int mailId) {
    const auto part = m_store->GetEMailTextPart(mailId);
    if (!part.IsValid() || part->m_text.empty())
        return {};
    std::string body, plain, summary, cloudFiles;
    std::set<std::string> contentIds;
    // Of what this call fills, just the plain text is used; the other variables are there because
    // it takes them all.
    EMailQuoteHelper::HandleQuote(mailId, part->m_text, {body, plain, summary, contentIds, cloudFiles});
    return plain;
}

} // namespace Varnu::PluginNS
