/*
 * Keeps count of what the draft holds beyond its stored copy, and of who saved it last. A save
 * goes through __Expect, which numbers it, and the writer's answer comes back to __OnWritten,
 * where only the latest number counts. Undo then decides from the flags what remains in the store.
 */
#include "Postwerk/email/ui/editor/window/DraftChanges.h"

#include "DllUIWrapper/platform/DllApplication.h"
#include "Postwerk/email/send/draft/EMailDraftManager.h"
#include "Postwerk/email/send/reply/ReplyUtils.h"
#include "Postwerk/email/ui/editor/window/EmailEditorFormUtils.h"

namespace Varnu::PluginNS {

using EMailNS::CEMailDraftManager;

CDraftChanges::CDraftChanges(const draft_ptr& draft, const written_t& onWritten)
    : m_draft(draft)
    , m_onWritten(onWritten) {
    const bool isStored = draft->GetDraftState() == draft_saved;
    if (isStored && draft->IsReady())
        m_savedByPerson = draft->Clone();
    // A quick reply that is continued here has been typed, but no list shows it.
    m_isUnsaved = isStored && !draft->IsReady() && !ReplyUtils::TypedInto(draft->GetBody()).empty();
}

bool CDraftChanges::IsNewBody(const content_ptr& content, const std::optional<std::string>& reported) const {
    if (content && content->asLoaded && m_bodyAsLoaded)
        return false;
    std::optional<std::string> body = content ? content->source : reported;
    std::string stored = m_draft->GetBody();
    if (!body)
        return false;
    // Both sides go through the same conversion, so that what it evens out does not count as a
    // change.
    CEmailEditorFormUtils::HTMLBodyCutAndConvert(*body);
    CEmailEditorFormUtils::HTMLBodyCutAndConvert(stored);
    return *body != stored;
}

void CDraftChanges::SetUnsaved(bool unsaved) {
    m_isUnsaved = unsaved;
    m_isWriting = false;
    ++m_saves; // what is told of an earlier one is about less than the draft holds
}

void CDraftChanges::Save(bool byPerson, draft_type_t type) {
    CEmailEditorFormUtils::SaveDraft(m_draft, type, __Expect(byPerson));
    // A clone, as m_draft goes on changing while Undo needs the state of this moment.
    if (byPerson)
        m_savedByPerson = m_draft->Clone();
}

void CDraftChanges::SaveForSending(draft_type_t type) {
    m_draft->SetDraftType(type);
    m_draft->SetReady(true);
    m_draft->SetState(send_state_saved); // the sending itself says that it waits
    const auto done = __Expect(true);
    if (const auto drafts = CEMailDraftManager::Of(m_draft->GetContext()))
        drafts->Store(m_draft, done);
    else
        done(false);
}

// SetUnsaved also raises m_saves, so a writer's answer that is still under way is ignored.
void CDraftChanges::DropDraft() {
    SetUnsaved(false);
    m_isSavedByProgram = false;
    m_savedByPerson = nullptr;
    m_draft->SetReady(false);
    if (const auto drafts = CEMailDraftManager::Of(m_draft->GetContext()))
        drafts->Delete(m_draft->GetEMailId());
}

// If save 2 starts while save 1 is being written, the answer to 1 finds m_saves at 2 and is
// dropped. The draft counts as unsaved until the answer to 2 says that it was written.
CDraftChanges::written_t CDraftChanges::__Expect(bool byPerson) {
    m_isSavedByProgram = !byPerson;
    m_isUnsaved = m_isWriting = true;
    return m_life.Guard(
        written_t([this, save = ++m_saves](bool isWritten) { __OnWritten(save, isWritten); }));
}

void CDraftChanges::__OnWritten(unsigned save, bool isWritten) {
    if (save != m_saves) // a later one is on its way
        return;
    m_isWriting = false;
    m_isUnsaved = !isWritten;
    m_onWritten(isWritten);
}

bool CDraftChanges::WaitUntilWritten() {
    // The loop also ends when RunLoop gives false. No answer has come then, so m_isUnsaved is
    // still true and the result is false.
    while (m_isWriting && CDllApplication::RunLoop()) {
    }
    return !m_isUnsaved;
}

void CDraftChanges::Undo(bool quitting) {
    const auto drafts = CEMailDraftManager::Of(m_draft->GetContext());
    if (!drafts)
        return;
    // If the person's version is the one stored last and nothing has changed since, neither branch
    // runs and the store stays as it is.
    if (m_savedByPerson && (m_isSavedByProgram || m_isUnsaved))
        drafts->Store(m_savedByPerson);
    else if (!m_savedByPerson && !(quitting && m_isSavedByProgram))
        drafts->Delete(m_draft->GetEMailId());
}

} // namespace Varnu::PluginNS
