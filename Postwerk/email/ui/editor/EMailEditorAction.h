#pragma once

#include <boost/shared_ptr.hpp>

#include <string>

namespace Varnu {
class CEMailContext;
}

namespace Varnu::PluginNS {

class CEMailDraftItemInfo;
class CEMailInfo;
enum draft_file_type_t : int;

// Opens compose windows. A draft, or a reply, that is open already comes to the front instead. Without a
// context nothing happens. UI thread.
class IEMailEditorAction {
public:
    using context_ptr = boost::shared_ptr<CEMailContext>;
    using mail_ptr = boost::shared_ptr<CEMailInfo>;
    using draft_ptr = boost::shared_ptr<CEMailDraftItemInfo>;

    static void CreateNewEditor(const context_ptr& context);
    // A reply; `to` is one more address, or empty. Without a mail it is a new one to that address.
    static void CreateEditorForEMail(const context_ptr& context, const mail_ptr& mail, const std::string& to,
                                     bool replyAll);
    // The same to a label of the address book.
    static void CreateEditorForLabel(const context_ptr& context, const mail_ptr& mail, int labelId,
                                     const std::string& title, bool replyAll);
    static void CreateEditorForEMailForward(const context_ptr& context, const mail_ptr& mail);
    // A new draft that repeats the mail.
    static void CreateEditorForEMailReEdit(const context_ptr& context, const mail_ptr& mail);

    // Times are seconds since 1970; 0 or less means now.
    static void CreateNewCalendar(const context_ptr& context, int startTime);
    static void CreateNewAppointment(const context_ptr& context, int linkedMailId, int startTime);

    static void ShowEditorForDraft(const context_ptr& context, const draft_ptr& draft);
    static void ShowEditorForCalendarDraft(const context_ptr& context, const draft_ptr& draft);
    static void ShowEditorForAppointment(const context_ptr& context, int linkedMailId,
                                         const draft_ptr& draft);

    static bool IsAnyOpen(const context_ptr& context);
    static bool IsDraftOpen(const context_ptr& context, const std::string& draftGuid);
    // Brings the draft's window to the front; false when it has none.
    static bool OpenExistsEditForm(const context_ptr& context, const std::string& draftGuid);
    // The same for one in which a meeting is updated or cancelled, or an appointment edited.
    static bool OpenExistsMeetingForm(const context_ptr& context, const std::string& meetingId,
                                      draft_file_type_t kind);
};

} // namespace Varnu::PluginNS
