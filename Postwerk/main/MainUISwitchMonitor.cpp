/*
 * Switches the main window between its views by means of one table. Show finds the row of a view,
 * clears choices in the left bar, turns the pages, moves the keyboard if need be and then tells
 * the listeners. The static methods share one panes_t, which SetMainForm fills and, with null,
 * empties. The number last given to Show is kept there, and GoIntoList uses it to find the list
 * for the keyboard.
 */
#include "Postwerk/main/MainUISwitchMonitor.h"

#include "DllUIWrapper/controls/RadioGroupWrapper.h"
#include "DllUIWrapper/controls/SimpleControls.h"
#include "DllUIWrapper/controls/TabPage.h"
#include "DllUIWrapper/controls/table/TableViewWrapper.h"
#include "DllUIWrapper/form/XmlForm.h"
#include "Postwerk/main/EMailPlugin.h"
#include "Postwerk/notify/GlobalNotificationManager.h"

#include <iterator>
#include <utility>

namespace Varnu::UI {
namespace {

// The places of the left bar in which something can be chosen.
enum : int { kMenu = 1, kFolders = 2, kGroups = 4 };

// Null leaves a page as it is.
struct view_t {
    // A sum of the bits above; the places named in it lose their choice. For view_contact_group it
    // is 1 + 2 = 3, so the menu and the folders are cleared and the chosen group stays.
    int cleared;
    const char* listPage;
    const char* innerPage;
    const char* contentPage;
    bool defaultPage;
    // The list that gets the keyboard. Where it is null, Show leaves the keyboard alone and
    // GoIntoList does nothing.
    const char* focus;
};

constexpr const char* kMailPart = "email_part";
constexpr const char* kMailList = "email_list_frame";
constexpr const char* kReading = "email_content_part";
constexpr const char* kMails = "email_list";

// By main_view_t.
constexpr view_t kViews[] = {
    {kFolders | kGroups, kMailPart, kMailList, kReading, true, kMails},
    {kMenu | kFolders | kGroups, "buddy_recent_tab", "buddy_list", nullptr, false, nullptr},
    {kMenu | kFolders | kGroups, "buddy_recent_tab", "discussion_list", nullptr, false, nullptr},
    {kFolders | kGroups, kMailPart, "email_sent_list", kReading, true, "email_sent_list"},
    {kFolders | kGroups, kMailPart, kMailList, kReading, false, kMails},
    {kMenu | kGroups, kMailPart, kMailList, kReading, true, kMails},
    {kFolders | kGroups, "contact_listview", nullptr, kReading, true, "contact_listview"},
    {0, kMailPart, kMailList, kReading, true, kMails},
    {kMenu | kFolders, "contactgroup_listview", nullptr, kReading, true, "contactgroup_listview"},
    {0, nullptr, nullptr, kReading, true, nullptr},
    {kFolders | kGroups, "calendar_left", nullptr, "calendar_right", false, "calendar"},
    {kFolders | kGroups, "addrbook_listview_panel", nullptr, "addrbook_right", true, "addrbook_listview"},
};

// The row is found by its position, so the rows must keep the order of main_view_t: view_calendar
// is 10, and the eleventh row is the calendar's. Below 0 and from 12 on the answer is null.
const view_t* ViewOf(int category) {
    return category < 0 || category >= int(std::size(kViews)) ? nullptr : &kViews[category];
}

struct panes_t : CSingletonSupportT<panes_t> {
    CTabPage tabHost, contentPager, listFrameTab, recentHost;
    CPanelView search;
    CXmlForm* form = nullptr;
    CRadioGroupWrapper menu;
    CTableViewWrapper folders, groups;
    int showing = view_mail;
};

} // namespace

// tabHost must be attached before the two pagers that are looked up inside it.
void CMainUISwitchMonitor::SetMainForm(CXmlForm* form) {
    panes_t& panes = *panes_t::GetInstance();
    const auto find = [form](const char* name) { return form ? form->FindControl(name) : nullptr; };
    panes.form = form;
    panes.tabHost.Attach(find("tab_host"));
    panes.contentPager.Attach(find("content_pager"));
    panes.listFrameTab.Attach(panes.tabHost.FindControl("email_list_frame_tab"));
    panes.recentHost.Attach(panes.tabHost.FindControl("buddy_recent_host"));
    panes.search.Attach(find("search_panel"));
    panes.menu.Attach(find("left_menu_group"));
    panes.folders.Attach(find("folder_listbox"));
    panes.groups.Attach(find("contactgroup_tableview"));
}

// The number is stored before the tests, so GetShowingType returns it even if there is no window
// or no such row.
void CMainUISwitchMonitor::Show(int category) {
    panes_t& panes = *panes_t::GetInstance();
    const int before = std::exchange(panes.showing, category);
    if (!panes.form || !ViewOf(category))
        return;
    const view_t& view = *ViewOf(category);

    // The row of view_search lacks kMenu, so a search begun among the mails keeps the checked
    // button. One begun in the calendar clears it, and the next test checks btn_calendar again on
    // the way back.
    if (view.cleared & kMenu || (category == view_search && before == view_calendar)) // it finds mail
        panes.menu.ClearChecked();
    if (category == view_calendar && before == view_search)
        panes.menu.SetCheckedItem("btn_calendar");
    if (view.cleared & kFolders)
        panes.folders.SelectIndexList({});
    if (view.cleared & kGroups)
        panes.groups.SelectIndexList({});

    const auto hasFocus = [](const CBaseControl& part) { return part.GetControl()->HasFocus(); };
    // Asked before the pages turn, since hiding a page may take the keyboard from it. The keyboard
    // moves only if it is in a part that this switch replaces or clears. In the search panel it
    // stays during view_search, so that typing can go on.
    const bool takesFocus = view.focus && (hasFocus(panes.tabHost) || hasFocus(panes.contentPager) ||
                                           (category != view_search && hasFocus(panes.search)) ||
                                           (view.cleared & kFolders && hasFocus(panes.folders)) ||
                                           (view.cleared & kGroups && hasFocus(panes.groups)));
    if (view.listPage)
        panes.tabHost.ShowPage(view.listPage);
    // This compares addresses and not text. It holds because the rows name the page through
    // kMailPart itself; a row that spelt the name out could end up in recentHost.
    if (view.innerPage)
        (view.listPage == kMailPart ? panes.listFrameTab : panes.recentHost).ShowPage(view.innerPage);
    if (view.contentPage)
        panes.contentPager.ShowPage(view.contentPage);
    // Comes after the pages have turned, because the list may be on one that was hidden until now.
    if (takesFocus) // the arrows mean what the person has come to
        panes.form->FindControl(view.focus)->SetFocus();
    if (view.defaultPage)
        PluginNS::CEMailPlugin::GetInstance()->UIPart()->ShowDefaultPage();
    // Comes last, so that listeners find the new pages in place and the new number in
    // GetShowingType.
    G::GlobalNotificationManager()->onMainViewShown.Fire();
}

int CMainUISwitchMonitor::GetShowingType() {
    return panes_t::GetInstance()->showing;
}

void CMainUISwitchMonitor::GoIntoList() {
    const panes_t& panes = *panes_t::GetInstance();
    const view_t* const view = ViewOf(panes.showing);
    if (!panes.form || !view || !view->focus)
        return;
    CTableViewWrapper list;
    list.Attach(panes.form->FindControl(view->focus));
    list.SetFocus();
    if (ZQ::UI::index_path_t selected; !list.GetSelectedIndex(&selected))
        list.SelectNext();
}

void CMainUISwitchMonitor::GoToTopOfMails() {
    CXmlForm* const form = panes_t::GetInstance()->form;
    CTableViewWrapper mails;
    mails.Attach(form ? form->FindControl(kMails) : nullptr);
    mails.ScrollTo({0, -1});
}

// Both pagers are asked. The row of view_calendar has no inner page, so Show leaves the inner
// pager at email_list_frame while the calendar covers it.
bool CMainUISwitchMonitor::IsShowEmail() {
    const panes_t& panes = *panes_t::GetInstance();
    return panes.tabHost.GetCurrentPage() == kMailPart && panes.listFrameTab.GetCurrentPage() == kMailList;
}

} // namespace Varnu::UI
