/*
 * Drives a list of conversations and keeps the table's selection and the reading view in step with
 * it. Each new data source goes through __Show, which drops the selection and the opened id and
 * counts up m_listCount, so that work posted for the former list can tell that it is late. A
 * selection goes through __TellSelected to the reading view and, when it is to be opened, through
 * __OpenSelected and a posted task to onEMailGroupClicked. Refresh and the account's notifications
 * then check whether the opened conversation is still there. Attach has to come before a context
 * is set, which already uses the reading view.
 */
#include "Postwerk/email/ui/list/EMailListView.h"

#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/model/mail/EMailGroup.h"
#include "Postwerk/email/model/mail/EMailGroupManager.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/store/EMailDatabaseReadManager.h"
#include "Postwerk/email/ui/list/EMailDataSources.h"
#include "Postwerk/email/ui/list/ListBackground.h"
#include "Postwerk/email/ui/menu/ChosenMails.h"
#include "Postwerk/email/ui/menu/EMailMenuUtils.h"
#include "Postwerk/email/ui/reading/EMailDisplayForm.h"
#include "Postwerk/email/ui/reading/EMailRenderView.h"
#include "Postwerk/main/MainUISwitchMonitor.h"
#include "Postwerk/notify/EMailUINotifyManager.h"
#include "Postwerk/notify/GlobalNotificationManager.h"

#include <algorithm>

namespace Varnu::PluginNS {
namespace {

// For this long after the posted click, m_justOpened stays set and the same conversation isn't
// opened again. Later a click on the selected row opens it anew.
constexpr int kRepeatGuard = 300; // milliseconds

} // namespace

boost::shared_ptr<CEMailListView> CEMailListView::CreateEMaliGroupListView() {
    return boost::make_shared<CEMailListView>();
}

void CEMailListView::Attach(ZQ::UI::IUIObject* table,
                            const boost::shared_ptr<IEMailRenderViewAction>& reading) {
    m_reading = reading;
    m_table.Attach(table);
    m_table.SetAdapter(&m_section);
    m_table.EnableMultiSelect(true);
    m_section.SetHost(this);
    // Only a change that is flagged as the person's opens something. Any other just updates what
    // the reading view knows to be selected.
    m_table.AddSelectListener([this](const std::vector<index_path_t>&, bool byUser) {
        __TellSelected();
        if (byUser)
            __OpenSelected();
    });
    // Opens, too, for a click that leaves the selection as it was. A negative row is no row.
    m_table.SetListItemClick([this](index_path_t path) {
        if (path.row >= 0)
            __OpenSelected();
    });
    m_table.SetListItemDbClick([this](index_path_t path) { __OnDoubleClick(path); });
    m_table.SetListItemRightClick([this](index_path_t path) { __OnRightClick(path); });
    m_forgetOpened.SetCallback([this] { m_justOpened = 0; });
}

void CEMailListView::_OnContextChanged() {
    m_table.ResetAll(); // no row may hold the former account
    m_section.SetContext(GetContext());
    // Reset before the return below, so that a list without an account keeps no folder and no id
    // of the former one.
    m_awaitedFolderType = m_folderId = m_resetFolderId = m_opened = m_justOpened = 0;
    m_resetSource.reset();
    m_selected = {};
    m_foldersChanged = {};
    m_mailsRemoved = {};
    m_mailsMoved = {};
    m_draftsChanged = {};
    if (!GetContext())
        return;

    ShowLoading();
    const auto hub = GetContext()->UINotifyManager();
    // A type whose folder had no id is tried again. If there is still none, SetFolderType notes it
    // once more and the wait goes on.
    m_foldersChanged = hub->onEMailSystemFolderChanged.Add([this] {
        if (m_awaitedFolderType)
            SetFolderType(m_awaitedFolderType);
    });
    const auto leaving = [this](const std::vector<int>& mailIds) { __OnMailsLeaving(mailIds); };
    m_mailsRemoved = hub->onEMailListViewSelectNext.Add(leaving);
    // Once the reply has been sent under which a mail has stayed open, all buttons would do nothing.
    m_draftsChanged = hub->onEMailDraftBeanDbChanged.Add([this](const auto&) { __CloseIfGone(); });
    m_mailsMoved = hub->onEMailListViewMoveToFolder.Add(leaving);
}

void CEMailListView::SetFolderType(int type) {
    const int folderId = GetContext()->AppRes()->EMailFolderMapping()->GetFolderId(type);
    if (folderId == 0) {
        m_reading->ShowDefaultPage();
        Clear();
        // Clear sets this to 0, so it has to be stored afterwards.
        m_awaitedFolderType = type;
    } else {
        ShowFolder(folderId);
    }
}

void CEMailListView::ShowFolder(int folderId) {
    // Zero never counts as the folder of before, because m_folderId is also 0 while a search or
    // another source is shown.
    if (folderId != 0 && folderId == m_folderId)
        __ComeBack();
    else
        SetFolderId(folderId);
}

// Those of a list that is out of sight are nobody's choice.
void CEMailListView::__TellSelected() {
    const std::vector<int> ids = __GetSelectedIds();
    CMailInSight selected;
    if (ids.size() > 1) {
        selected = CMailInSight(GetContext(), GetMeantFolderId(), ids);
        // Gets the former selection, so m_selected may be replaced only after this.
        selected.SelectAfter(m_selected);
    }
    m_selected = selected;
    // m_selected keeps the choice while mail is out of sight; only the reading view is told of
    // nothing. __ComeBack tells it again.
    m_reading->SetSelected(UI::CMainUISwitchMonitor::IsShowEmail() ? selected : CMailInSight());
}

// The person finds the mail that they were reading.
void CEMailListView::__ComeBack() {
    __TellSelected();
    // If the opened conversation is gone, this sets m_opened to 0. The comparison below then
    // fails, and nothing is opened again.
    __CloseIfGone();
    if (!m_reading->GetInSight().IsNothing())
        return;
    const auto selected = GetSelectedGroup();
    if (!selected || selected->GetGroupId() != m_opened) // a correspondent's mails may be shown
        return m_reading->ShowDefaultPage();
    // Otherwise __OpenSelected could take this for the repeat of a recent click and do nothing.
    m_justOpened = 0;
    __OpenSelected();
}

void CEMailListView::SetFolderId(int folderId) {
    // After folder 0, ResetFolder leads to the inbox.
    m_resetFolderId =
        folderId ? folderId : GetContext()->AppRes()->EMailFolderMapping()->GetFolderId(folder_inbox);
    m_resetSource.reset();
    m_awaitedFolderType = 0;
    m_reading->ShowDefaultPage();
    // The exchange stores the new id before the listeners run and hands them both: going from
    // folder 3 to 7 fires (3, 7).
    G::GlobalNotificationManager()->onEmailFolderSwitch.Fire(std::exchange(m_folderId, folderId), folderId);
    __Show(boost::make_shared<CEMailNormalFolderDataSource>(GetContext(), folderId));
}

void CEMailListView::SetDataSource(const boost::shared_ptr<IEMailGroupDataSource>& source) {
    // A search result is shown but not remembered, so ResetFolder still finds what was there
    // before it. It doesn't ask for the default page either.
    if (source && source->GetType() != CSearchEMailResultDataSource::kType) {
        m_resetSource = source;
        m_reading->ShowDefaultPage();
    }
    m_awaitedFolderType = m_folderId = 0;
    __Show(source);
}

// The source comes first. SetFolderId clears it, so it is set only if no folder has been shown
// since.
void CEMailListView::ResetFolder() {
    if (m_resetSource)
        SetDataSource(m_resetSource);
    else if (m_resetFolderId)
        SetFolderId(m_resetFolderId);
}

void CEMailListView::Clear() {
    m_awaitedFolderType = m_folderId = 0;
    ShowLoading();
}

void CEMailListView::ShowLoading() {
    __Show(boost::make_shared<CEmptyLoadingDataSource>());
}

// Passes m_folderId on to the section, so callers set it beforehand.
void CEMailListView::__Show(const boost::shared_ptr<IEMailGroupDataSource>& source) {
    m_table.Reset();
    m_selected = {};
    m_reading->SetSelected({});
    m_opened = m_justOpened = 0;
    ++m_listCount;
    m_section.SetDataSource(source, m_folderId, 0);
}

void CEMailListView::Refresh() {
    SetListBackground(m_table, m_section.IsEmpty());
    // The table has to know the new rows before __FollowOpened selects one of them.
    m_table.NotifyDataSetChanged();
    __FollowOpened();
    __CloseIfGone();
}

// Its row has gone where a later mail has joined it with an older conversation.
void CEMailListView::__FollowOpened() {
    const auto group = __GetOpened();
    if (!group || group->GetGroupId() == m_opened)
        return;
    // The manager answered the old id with a conversation of another id. If 12 now yields the one
    // with id 9, 9 counts as opened from here on.
    m_opened = group->GetGroupId();
    const index_path_t shown = __FindShown();
    // Only an empty selection is filled; what the person has selected meanwhile stays.
    if (shown.row >= 0 && __GetSelection().empty())
        m_table.SelectIndexList({shown});
}

boost::shared_ptr<CEMailGroup> CEMailListView::__GetOpened() const {
    const auto services = m_opened ? GetContext()->AppRes() : nullptr;
    return services ? services->EMailGroupManager()->GetGroup(m_opened) : nullptr;
}

// The person may have been elsewhere since it was opened.
ZQ::UI::index_path_t CEMailListView::__FindShown() const {
    return m_reading->GetInSight().IsNothing() ? index_path_t() : m_section.Find(m_opened);
}

// Mail also goes without notice: with an emptied folder, or by another program.
void CEMailListView::__CloseIfGone() {
    // While mail is out of sight nothing is closed; __ComeBack repeats the check.
    if (!m_opened || !UI::CMainUISwitchMonitor::IsShowEmail())
        return;
    const auto group = __GetOpened();
    // To exist isn't enough: a conversation without a mail left in the meant folder counts as
    // gone.
    if (group && !MailsInFolder(*group, GetMeantFolderId()).empty())
        return;
    // m_opened stays set here, so that a later call can still close the page.
    if (m_reading->HasReply())
        return;
    m_opened = 0;
    m_reading->ShowDefaultPage();
}

std::vector<ZQ::UI::index_path_t> CEMailListView::__GetSelection() const {
    std::vector<index_path_t> paths;
    m_table.GetSelectedIndexList(paths);
    return paths;
}

std::vector<int> CEMailListView::__GetSelectedIds() const {
    std::vector<int> ids;
    // Rows with id 0 are no conversations and are left out, so there may be fewer ids than
    // selected rows.
    for (const index_path_t path : __GetSelection())
        if (const int id = m_section.GetGroupId(path))
            ids.push_back(id);
    return ids;
}

boost::shared_ptr<CEMailGroup> CEMailListView::GetSelectedGroup() const {
    const auto selection = __GetSelection();
    return selection.size() == 1 ? m_section.GetRawItem(selection.front()) : nullptr;
}

bool CEMailListView::IsSelectedOpened() const {
    const auto selected = GetSelectedGroup();
    return selected && selected->GetGroupId() == m_opened;
}

// A click comes as a change of the selection and as itself; it opens the conversation once.
void CEMailListView::__OpenSelected() {
    const auto group = GetSelectedGroup();
    if (!group || group->GetGroupId() == m_justOpened)
        return;
    // Set at once, not in the posted task, so that the second event of the same click already
    // returns above.
    m_opened = m_justOpened = group->GetGroupId();
    m_section.OnOpened();
    m_reading->Expect(GetMeantFolderId(), m_opened);
    // The timer of an earlier click would clear the new m_justOpened too soon. It starts again
    // when the posted task runs.
    m_forgetOpened.StopDelayPost();
    // The task compares its copies with the present state. If 5 and then 8 are opened before it
    // runs, the first task finds m_opened at 8 and fires nothing, and the second fires 8. After a
    // change of list no timer is needed, since __Show has cleared m_justOpened.
    UILoop::Post(m_life.Guard(boost::function<void()>([this, id = m_justOpened, list = m_listCount] {
        if (list != m_listCount) // the person has left it
            return;
        if (id == m_opened) // else another one is selected by now, and a key would still hit this one
            G::GlobalNotificationManager()->onEMailGroupClicked.Fire(id);
        m_forgetOpened.StartDelayPost(kRepeatGuard);
    })));
}

void CEMailListView::__OnDoubleClick(index_path_t path) {
    if (const auto group = m_section.GetRawItem(path))
        DisplayEMailInForm(GetContext(), group->GetGroupId(), GetMeantFolderId());
}

void CEMailListView::__OnRightClick(index_path_t path) {
    if (!m_section.GetRawItem(path))
        return;
    // With rows 2 and 4 selected, a right click on 4 keeps both for the menu, while one on 6
    // selects 6 alone.
    if (!std::ranges::count(__GetSelection(), path))
        m_table.SelectIndexList({path});

    const std::vector<int> ids = __GetSelectedIds();
    if (ids.size() == 1)
        CEMailMenuUtils::PopupForEmailGroup(
            GetContext(), ids.front(), GetMeantFolderId(),
            m_life.Guard(boost::function<void()>([this, id = ids.front()] { __SelectOpened(id); })));
    else
        CEMailMenuUtils::PopupForMultiEMail(GetContext(), ids, GetMeantFolderId(), m_selected.GetChosen());
}

// The selection tells whose menu is open. After that it is again where the person reads.
void CEMailListView::__SelectOpened(int menuGroupId) {
    const index_path_t opened = __FindShown();
    // If the person has selected something else while the menu was open, the ids differ and that
    // selection stays.
    if (opened.row >= 0 && __GetSelectedIds() == std::vector{menuGroupId})
        m_table.SelectIndexList({opened});
}

// Only where the conversation that is shown is about to go, the next one is opened, which marks it as read.
// The selection steps off the others.
void CEMailListView::__OnMailsLeaving(const std::vector<int>& mailIds) {
    if (!UI::CMainUISwitchMonitor::IsShowEmail())
        return;
    const id_set_t leaving =
        GetContext()->AppRes()->EMailDatabaseManager()->GetGroupsWithin(mailIds, GetMeantFolderId());
    // The last of the leaving ones that stand together there.
    const auto lastFrom = [&](index_path_t path) {
        // If rows 3, 4 and 6 leave, the walk from 3 ends at 4, and row 5 is the next to show. A
        // row that isn't leaving is returned as it is.
        for (index_path_t next = path; leaving.contains(m_section.GetGroupId(next));
             next = m_section.Below(next))
            path = next;
        return path;
    };
    const index_path_t opened = __FindShown();
    const CMailInSight& shown = m_reading->GetInSight();
    // The second test covers a conversation that stays in the list while the mails in sight go.
    if (!shown.IsNothing() && (leaving.contains(m_opened) || shown.IsWithin(mailIds)))
        return __OpenNext(lastFrom(opened));

    const auto selection = __GetSelection();
    const auto gone = std::ranges::find_if(
        selection, [&](index_path_t path) { return leaving.contains(m_section.GetGroupId(path)); });
    // The selection returns to the conversation being read or, if that has no row here, moves to
    // the row below the leaving ones.
    if (gone != selection.end())
        m_table.SelectIndexList({opened.row < 0 ? m_section.Below(lastFrom(*gone)) : opened});
}

void CEMailListView::__OpenNext(index_path_t last) {
    // There is no row to go on from, or none below it. In a single folder the page is emptied;
    // where m_folderId is 0, selection and page stay.
    if (last.row < 0 || m_section.Below(last).row < 0) {
        if (m_folderId > 0) {
            m_table.SelectIndexList({}); // a mail that has come and was not seen yet keeps the row
            m_reading->ShowDefaultPage();
        }
        return;
    }
    // Gives SelectNext its starting point, so that it skips all the leaving rows.
    m_table.SelectIndexList({last});
    m_table.SelectNext();
    // Comes after SelectNext, so that id 0 replaces what opening the row may have announced.
    m_reading->Expect(GetMeantFolderId(), 0); // the person has yet to see it
}

} // namespace Varnu::PluginNS
