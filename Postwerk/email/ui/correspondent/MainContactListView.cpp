/*
 * Runs the correspondent list: it picks the view, rebuilds the sections when addresses or
 * categories change, and turns clicks and keys into folding, menus and opened chats. Choosing a
 * view or a notification goes through m_refresh to __Refresh, which builds the sections for
 * m_groupId and reloads the table. Clicks and selections meet in __Open, which drops repeats and
 * posts the chat. A new context clears the view, so one has to be chosen again before anything is
 * shown.
 */
#include "Postwerk/email/ui/correspondent/MainContactListView.h"

#include "DllUIWrapper/controls/table/TableKeyCallback.h"
#include "DllUIWrapper/controls/table/TableViewWrapper.h"
#include "DllUIWrapper/platform/DelayPostProxy.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/address/EMailContactGroup.h"
#include "Postwerk/email/model/address/EmailContactGroupManager.h"
#include "Postwerk/email/ui/correspondent/ContactListSection.h"
#include "Postwerk/email/ui/correspondent/CorrespondentMenu.h"
#include "Postwerk/email/ui/correspondent/DialogaManager.h"
#include "Postwerk/email/ui/list/ListBackground.h"
#include "Postwerk/helper/RefreshEMailListCheckQueue.h"
#include "Postwerk/notify/EMailUINotifyManager.h"
#include "Postwerk/notify/GlobalNotificationManager.h"

namespace Varnu::PluginNS {
namespace {

using ZQ::UI::index_path_t;

// Differs from 0, which is the view of everybody.
constexpr int kNoView = -1;
constexpr int kRepeatGuard = 300;

class CMainContactListView : public IMainContactListViewAction {
public:
    // m_section is declared after m_table and so destroyed before it; without this the table would
    // still point to a dead adapter.
    ~CMainContactListView() override { m_table.SetAdapter(nullptr); }

    void Attach(ZQ::UI::IUIObject* table) {
        m_table.Attach(table);
        m_table.SetAdapter(&m_section);
        m_table.EnableMultiSelect(false);
        m_refresh.SetAction([this] { __Refresh(); });
        m_forgetOpened.SetCallback([this] { m_justOpened = 0; });

        // Selections that the user didn't make, or that span several rows, open nothing.
        m_table.AddSelectListener([this](const std::vector<index_path_t>& paths, bool byUser) {
            if (byUser && paths.size() == 1)
                __Open(m_section.GetRawItem(paths.front()));
        });
        m_table.SetListItemClick([this](index_path_t path) { __OnClick(path); });
        m_table.SetListItemDbClick(
            [this](index_path_t path) { __StartChat(m_section.GetRawItem(path), true); });
        m_table.SetListItemRightClick([this](index_path_t path) { __OnRightClick(path); });
        m_table.SetCallback(new UI::CTableKeyCallback(m_life, [this](int key) { return __OnKey(key); }));
    }

    void ShowDefaultView() override { ShowGroupView(0); }

    // Without a VIP category the present view stays.
    void ShowVipView() override {
        if (const auto vip = GetContext()->AppRes()->EmailContactGroupManager()->GetVip())
            ShowGroupView(vip->GetRecordId());
    }

    void ShowGroupView(int groupId) override {
        // Choosing the view that is already shown keeps the table as it is, with its scroll place
        // and selection.
        if (std::exchange(m_groupId, groupId) == groupId)
            return;
        m_table.Reset();
        m_refresh.DoAction();
    }

private:
    void _OnContextChanged() override {
        // With this the next ShowGroupView passes its test for a repeated id, even if it asks for
        // the same group as before, and a refresh still under way finds nothing to build.
        m_groupId = kNoView;
        // An item of the new account must not be taken for a repeat of the last one opened.
        m_justOpened = 0;
        m_table.ResetAll();
        m_section.SetSectionInfo({});
        m_section.SetContext(GetContext());
        m_subscriptions.clear();
        if (!GetContext())
            return;

        // Takes arguments of every kind, as the notifications differ in theirs and none of them
        // matters here.
        const auto refresh = [this](const auto&...) { m_refresh.DoAction(); };
        const auto hub = GetContext()->UINotifyManager();
        m_subscriptions.push_back(hub->onEMailAddressChanged.Add(refresh));
        m_subscriptions.push_back(hub->onContactGroupLinkerDbChanged.Add(refresh));
        m_subscriptions.push_back(hub->onContactGroupChangeDbChanged.Add(refresh)); // made, renamed or gone
        m_subscriptions.push_back(G::GlobalNotificationManager()->onVIPContactGroupTypeChanged.Add(refresh));
    }

    void __Refresh() {
        // The view is tested first: without a context it is kNoView, so GetContext() is not used
        // when null.
        if (m_groupId == kNoView || !GetContext()->AppRes())
            return;
        m_section.SetSectionInfo(BuildContactSections(GetContext(), m_groupId));
        SetListBackground(m_table, m_section.GetSectionCount() == 0);
        __Reload();
    }

    // The folding is applied again after each reload. A section that can't be folded has no value
    // and counts as unfolded, so its rows show.
    void __Reload() {
        m_table.NotifyDataSetChanged();
        for (int section = 0; section < m_section.GetSectionCount(); ++section)
            m_table.ShowSection(section, !m_section.IsFolded(section).value_or(false));
    }

    void __OnClick(index_path_t path) {
        // A row below 0 means the header of the section; clicking it folds or unfolds, if the
        // section can do that.
        if (path.row >= 0)
            return __Open(m_section.GetRawItem(path));
        if (const auto folded = m_section.IsFolded(path.section)) {
            m_section.SetFolded(path.section, !*folded);
            __Reload();
        }
    }

    // The keyboard doesn't reach headers: right unfolds all sections, left folds them.
    bool __OnKey(int key) {
        // False leaves other keys to the table.
        if (key != ZQ::Types::KeyLeft && key != ZQ::Types::KeyRight)
            return false;
        for (int section = 0; section < m_section.GetSectionCount(); ++section)
            m_section.SetFolded(section, key == ZQ::Types::KeyLeft);
        __Reload();
        return true;
    }

    contact_item_ptr __GetSelected() const {
        index_path_t path;
        return m_table.GetSelectedIndex(&path) ? m_section.GetRawItem(path) : nullptr;
    }

    // The selection tells whose menu is open. After that it is again where the person reads.
    void __OnRightClick(index_path_t path) {
        const auto item = m_section.GetRawItem(path);
        if (!item)
            return;
        // Has to be read before SelectItem below replaces it.
        const auto shown = __GetSelected();
        m_table.SelectItem(path);
        // Runs when the menu is done. If another row was selected meanwhile, that choice stays.
        // The earlier item is looked up anew, as its path may have changed with a refresh.
        PopupCorrespondentMenu(GetContext(), *item, m_life.Guard(boost::function<void()>([this, item, shown] {
            const auto selected = __GetSelected();
            if (shown && selected && selected->GetId() == item->GetId())
                m_table.SelectItem(m_section.Find(*shown));
        })));
    }

    // A click comes as a change of the selection and as itself; it opens the page once.
    void __Open(const contact_item_ptr& item) {
        // Say item 7 is selected by a click: the selection stores 7 and posts, and the click that
        // follows finds 7 and returns. A click on item 8 differs from the stored id and opens at
        // once.
        if (!item || std::exchange(m_justOpened, item->GetId()) == item->GetId())
            return;
        // A timer still running for the item before would clear the new id too early.
        m_forgetOpened.StopDelayPost();
        // The account may change before this runs; the item belongs to the old one and is then not
        // opened. The guard time starts here, after the chat was started, so a slow start doesn't
        // use it up.
        UILoop::Post(m_life.Guard(boost::function<void()>([this, item, context = GetContext()] {
            if (context == GetContext())
                __StartChat(item, false);
            m_forgetOpened.StartDelayPost(kRepeatGuard);
        })));
    }

    // A null item, as for a double click on a header, does nothing. Double clicks come here
    // directly, past the guard against repeats.
    void __StartChat(const contact_item_ptr& item, bool popup) {
        if (const auto services = item ? GetContext()->AppRes() : nullptr)
            services->DialogaManager()->StartChat(item, popup);
    }

    UI::CTableViewWrapper m_table;
    ContactListSection m_section;
    int m_groupId = kNoView;
    std::uint64_t m_justOpened = 0; // an item's id
    CRefreshEMailListCheckQueue m_refresh;
    CDelayPostProxy m_forgetOpened;
    CLifeToken m_life;
    std::vector<UI::CTypedNotifyWrapper> m_subscriptions;
};

} // namespace

// The table is attached first, because setting the context resets it and refills its adapter.
boost::shared_ptr<IMainContactListViewAction>
AttachContactListView(const boost::shared_ptr<CEMailContext>& context, ZQ::UI::IUIObject* table) {
    const auto list = boost::make_shared<CMainContactListView>();
    list->Attach(table);
    list->SetContext(context);
    return list;
}

} // namespace Varnu::PluginNS
