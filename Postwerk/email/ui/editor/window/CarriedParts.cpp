/*
 * Gives the stored parts of a draft the keys under which its account holds them, and copies their
 * bytes when the draft goes to another account. Pictures are always taken from the home account,
 * files from the one that the draft is leaving.
 */
#include "Postwerk/email/ui/editor/window/CarriedParts.h"

#include "DllUIWrapper/helper/cipher/UUIDHelper.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/part/EMailAttachmentSystemManager.h"

#include <cctype>

namespace Varnu::PluginNS {
namespace {

using context_ptr = boost::shared_ptr<CEMailContext>;

// A part key ends in the picture's CID. With the key "17.2.img1" and the CID "img1", 9 - 4 = 5
// characters are left, "17.2.". The first stored picture speaks for all, and without one the
// prefix is empty.
std::string PrefixOf(const CEMailDraftItemInfo& draft) {
    for (const auto& picture : draft.GetCIDList())
        if (picture->GetFileType() == draft_file_stored_part)
            return picture->GetPartKey().substr(0, picture->GetPartKey().size() - picture->GetCID().size());
    return {};
}

// A key that the target has already is not copied again, so a draft can return to an account it
// has been in.
void Copy(CEMailContext& from, const std::string& key, CEMailContext& to, const std::string& newKey) {
    const auto source = from.AppRes(), target = to.AppRes();
    std::string name;
    IEMailAttachmentSystemManager::bytes_t bytes;
    if (source && target && !target->EMailAttachmentSystemManager()->IsExists(newKey) &&
        source->EMailAttachmentSystemManager()->Get(key, name, bytes))
        target->EMailAttachmentSystemManager()->Save(newKey, name, *bytes);
}

} // namespace

CCarriedParts::CCarriedParts(const context_ptr& home, const CEMailDraftItemInfo& draft)
    : m_home(home)
    , m_prefix(PrefixOf(draft))
    , m_newPrefix("draft_" + UUIDHelper::RandomOne() + ".") {}

void CCarriedParts::Bring(const draft_attachment_list_t& parts, const context_ptr& former,
                          const context_ptr& account) const {
    for (const auto& part : parts) {
        if (part->GetFileType() != draft_file_stored_part)
            continue;
        const context_ptr& source = part->IsAttachment() ? former : m_home;
        std::string key = part->IsAttachment() ? part->GetCID() : m_prefix + part->GetCID();
        if (source != account) {
            // A key that has been renamed begins with "draft_" and not with a digit, so it is kept
            // and gets no second prefix when the draft moves on.
            const bool isOfMail = std::isdigit(static_cast<unsigned char>(key[0])); // which it begins with
            const std::string newKey = isOfMail ? m_newPrefix + key : key;
            Copy(*source, key, *account, newKey);
            key = newKey;
        }
        part->SetPartKey(key);
    }
}

} // namespace Varnu::PluginNS
