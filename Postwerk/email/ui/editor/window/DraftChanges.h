#pragma once

#include "DllUIWrapper/helper/Callback.h"
#include "Postwerk/email/send/draft/EMailDraftItemInfo.h"
#include "Postwerk/email/ui/editor/DllRichComposer.h"

namespace Varnu::PluginNS {

// What has changed of the draft in a compose window, and what of it is saved: by the person, by the program
// each minute, or not at all. UI thread.
class CDraftChanges {
public:
    using content_ptr = boost::shared_ptr<html_info_t>; // null: the editor gave none
    using written_t = std::function<void(bool)>;

    // Takes the draft as it is opened. `onWritten` hears from each attempt of the writer.
    CDraftChanges(const draft_ptr& draft, const written_t& onWritten);

    // Without content it is the text that the page has reported last which counts, if any.
    bool IsNewBody(const content_ptr& content, const std::optional<std::string>& reported) const;
    void OnBodyTaken() { m_bodyAsLoaded = false; } // into the draft
    // The page counts the new account's signature as part of what it was given.
    void OnMovedUntouched() { m_bodyAsLoaded = true; }

    // The draft holds more than its account does.
    bool IsUnsaved() const { return m_isUnsaved && !m_isWriting; }
    void SetUnsaved(bool unsaved);
    // The person has not saved what the program has.
    bool IsSavedByProgram() const { return m_isSavedByProgram; }
    void SetSavedByProgram() { m_isSavedByProgram = true; }

    void Save(bool byPerson, draft_type_t type);
    void SaveForSending(draft_type_t type);
    // The calendar has it.
    void DropDraft();
    // Handles events while it waits for the writer. False: what was saved last is in memory only.
    bool WaitUntilWritten();
    // Back to what the person has saved last, or to nothing. At quit, a draft that only the program has saved
    // stays.
    void Undo(bool quitting);

private:
    written_t __Expect(bool byPerson);
    void __OnWritten(unsigned save, bool isWritten);

    const draft_ptr m_draft;
    const written_t m_onWritten;
    draft_ptr m_savedByPerson;
    bool m_bodyAsLoaded = true; // the draft's body is still the one that the editor was given
    bool m_isUnsaved = false, m_isWriting = false, m_isSavedByProgram = false;
    unsigned m_saves = 0;
    CLifeToken m_life;
};

} // namespace Varnu::PluginNS
