#pragma once

namespace Varnu::UI {

class CXmlForm;

// What the main window shows beside its left bar.
enum main_view_t : int {
    view_mail,
    view_buddy,
    view_discussion,
    view_outbox,
    view_search,
    view_user_folder,
    view_contact_list,
    view_mail_as_chosen, // the mail list, whatever the left bar has chosen
    view_contact_group,
    view_contact_default,
    view_calendar,
    view_addrbook,
};

// The one place that switches the pages of the main window. UI thread.
class CMainUISwitchMonitor {
public:
    static void SetMainForm(CXmlForm* form); // null before the window goes
    // A number that is no main_view_t is only remembered.
    static void Show(int category);
    static int GetShowingType();
    // The keyboard goes into the list that is shown. The first row is opened, unless one is selected.
    static void GoIntoList();
    // To the newest mail: new mail comes out of sight where the person has scrolled down.
    static void GoToTopOfMails();
    // Whether the conversation list is in sight.
    static bool IsShowEmail();
};

} // namespace Varnu::UI
