/*
 * Feeds the address book's sections to a table and turns clicks on its rows into cards, menus and
 * folding. The view fetches the sections from the section data, stores them in the adapter and
 * notifies the table, which then asks the adapter for counts, ids and cells. A path whose row is
 * -1 stands for a section's header. While loading is set, the adapter reports one section with one
 * row, whatever the sections hold. Refresh, also by way of ShowAddrListView, ends that state; a
 * filter or a refresh notice only exchanges the sections behind it.
 */
#include "Postwerk/addrbook/ui/list/AddrBookListView.h"

#include "DllUIWrapper/controls/table/LoadingCellView.h"
#include "DllUIWrapper/controls/table/TableViewWrapper.h"
#include "DllUIWrapper/helper/BindWeak.h"
#include "Postwerk/addrbook/ui/card/AbookContactCardManager.h"
#include "Postwerk/addrbook/ui/list/AddrBookListSectionData.h"
#include "Postwerk/addrbook/ui/list/BuddyCells.h"
#include "Postwerk/addrbook/ui/list/BuddyMenus.h"
#include "Postwerk/notify/GlobalNotificationManager.h"

#include <boost/make_shared.hpp>

#include <algorithm>

namespace Varnu::UI {

using namespace AddrBook::Cell;
using ZQ::UI::index_path_t;
using ZQ::UI::item_id_t;

namespace {

// What the table shows.
class CAddrBookListSection : public ZQ::UI::ITableViewAdapter, public CAddrBookContextObject {
public:
    // Null while loading, for a header and past the last row. ShowPerson finds the end of a
    // section by this null, and the click handlers drop such paths by it.
    buddy_item_ptr GetRawItem(index_path_t path) const {
        const auto section = GetSection(path.section);
        return section && path.row >= 0 && path.row < int(section->itemList.size())
                   ? section->itemList[path.row]
                   : nullptr;
    }

    const groupItemSection_t* GetSection(int index) const {
        return !loading && index >= 0 && index < int(sections.size()) ? sections[index].get() : nullptr;
    }

    int GetSectionCount() override { return loading ? 1 : int(sections.size()); }
    int GetRowCount(int section) override { return loading ? 1 : int(sections[section]->itemList.size()); }

    // Folding goes by the header's id: it outlasts a rebuilding of the sections, and hides nothing that a
    // search has found.
    item_id_t GetItemId(index_path_t path) override {
        if (loading)
            return path.row;
        if (path.row >= 0)
            return GetRawItem(path)->GetId();
        const groupItemSection_t& section = *sections[path.section];
        const item_id_t own = section.sectionType == PluginNS::contact_custom ? section.sectionId : 0;
        // From the low end: the 1 that marks a header, the filter flag, the type from bit 2 and a
        // custom section's id from bit 8, so a type must stay below 64. Section 5 with a type of 3
        // gives 1280 + 12 + 1 = 1293, but 1295 during a search, so that folding it in one state
        // leaves the other alone.
        return own << 8 | section.sectionType << 2 | filtered << 1 | 1; // no item lies at an odd address
    }

    int GetViewType(index_path_t path) override {
        return loading ? cell_loading : path.row < 0 ? cell_section : GetRawItem(path)->GetCellType();
    }

    int GetSectionItemHeight(int) override { return loading ? 0 : CBuddySectionCellView::GetHeight(); }

    int GetItemHeight(index_path_t) override {
        return loading ? CLoadingCellView::GetHeight() : CBuddyAddressCellView::GetHeight();
    }

    ZQ::UI::IUIObject* GetView(index_path_t path, ZQ::UI::IUIObject* reused) override {
        if (loading)
            return CLoadingCellView::HandleView(reused)->GetControl();
        if (path.row < 0 && GetSection(path.section)) {
            auto* const header = CBuddySectionCellView::HandleView(reused);
            header->SetTitle(sections[path.section]->title);
            header->SetOpen(!folded.contains(GetItemId(path)));
            return header->GetControl();
        }
        const auto item = GetRawItem(path);
        if (!item)
            return nullptr;
        return item->GetCellType() == cell_label ? __Row<CBuddyLabelCellView>(item, reused)
                                                 : __Row<CBuddyAddressCellView>(item, reused);
    }

    IAddrBookListDataAction::sections_t sections;
    bool filtered = false;
    bool loading = false;
    // Ids of headers. A section whose id is missing here is open.
    std::set<item_id_t> folded;

private:
    template <class View>
    ZQ::UI::IUIObject* __Row(const buddy_item_ptr& item, ZQ::UI::IUIObject* reused) const {
        View* const row = View::HandleView(reused);
        // The context comes first, for SetData fills the row at once, and an address row then
        // looks up its contact.
        row->SetABContext(GetABContext());
        row->SetData(item);
        return row->GetControl();
    }
};

class CAddrBookListView : public IAddrBookListViewAction,
                          public boost::enable_shared_from_this<CAddrBookListView> {
public:
    // The table was given the address of a member, so it has to let go of it before the members
    // are destroyed.
    ~CAddrBookListView() override { m_table.SetAdapter(nullptr); }

    void Attach(ZQ::UI::IUIObject* table) {
        m_table.Attach(table);
        m_table.SetAdapter(&m_adapter);
        m_table.EnableMultiSelect(true);
        m_table.SetListItemRightClick([this](index_path_t path) { __OnItemRClick(path); });
        m_table.SetListItemClick([this](index_path_t path) {
            if (path.row >= 0)
                __OnItemClick(path);
            else if (m_adapter.GetSection(path.section)) // not the room below the rows
                __SetFolded(path.section, !m_adapter.folded.contains(m_adapter.GetItemId(path)));
        });
        m_table.AddSelectListener([this](const std::vector<index_path_t>& selected, bool byUser) {
            // A selection made by code or one of several rows shows no card.
            if (byUser && selected.size() == 1)
                __OnItemClick(selected.front());
        });
        m_refresh = G::GlobalNotificationManager()->onRequestRefreshCntctList.Add([this] { __RefreshUI(); });
    }

    void ShowAddrListView() override {
        if (const auto data = __Data())
            data->PrepareSectionData();
        Refresh();
    }

    void Filter(std::map<std::string, std::string> query) override {
        if (const auto data = __Data())
            data->FilterSectionList(query["person"], query["label"]);
        __RefreshUI();
        if (m_adapter.filtered)
            m_table.ScrollTo({0, -1});
    }

    void Refresh() override {
        m_adapter.loading = false;
        __RefreshUI();
    }

    void ShowPerson(int personId) override {
        // Searches only what the list holds now, so a contact that the filter has left out is not
        // found. The type counts as well as the number, for a label may have the same one.
        for (index_path_t path{0, 0}; path.section < int(m_adapter.sections.size()); ++path.section)
            for (path.row = 0; const auto item = m_adapter.GetRawItem(path); ++path.row)
                if (item->GetCellType() == cell_person && item->GetItemId() == personId) {
                    m_table.SelectIndexList({path});
                    m_table.ScrollTo(path);
                    return __OnItemClick(path);
                }
    }

    void ShowLoading() override {
        // Set before the table is notified, which then has to find the single loading row.
        m_adapter.loading = true;
        Release();
    }

    void Release() override {
        m_adapter.sections.clear();
        m_table.NotifyDataSetChanged();
    }

private:
    boost::shared_ptr<IAddrBookListDataAction> __Data() const {
        return IAddrBookListDataAction::GetAddrBookDataAction(GetABContext());
    }

    void _OnContextChanged() override {
        // Rows take their context from the adapter. Those of the former context are dropped, and
        // the next refresh brings the new ones.
        m_adapter.SetABContext(GetABContext());
        Release();
    }

    void __RefreshUI() {
        // Without section data the old rows stay.
        if (const auto data = __Data()) {
            m_adapter.sections = data->GetFilterSectionList();
            m_adapter.filtered = data->IsFiltered();
        }
        m_table.NotifyDataSetChanged();
    }

    void __SetFolded(int section, bool folded) {
        const index_path_t header{section, -1};
        if (folded)
            m_adapter.folded.insert(m_adapter.GetItemId(header));
        else
            m_adapter.folded.erase(m_adapter.GetItemId(header));
        // The set is already changed here, so a header that the table draws meanwhile gets its new
        // state from GetView. One that is on the screen already is set directly.
        m_table.ShowSection(section, !folded);
        if (ZQ::UI::IUIObject* const view = m_table.GetVisibleCellByIndex(header))
            CBuddySectionCellView::HandleView(view)->SetOpen(!folded);
    }

    // The table reports one click twice: as a selection and as a click.
    void __OnItemClick(index_path_t path) {
        const auto item = m_adapter.GetRawItem(path);
        // The exchange yields the item clicked before, so the second report meets its own item and
        // posts nothing. The card waits until the table's handler has returned, and the list may
        // be gone by then, hence the weak binding.
        if (item && std::exchange(m_lastClicked, item) != item)
            UILoop::Post(BindWeak(weak_from_this(), &CAddrBookListView::__ShowCard, item));
    }

    void __ShowCard(const buddy_item_ptr& item) {
        constexpr int kSameClick = 300;       // milliseconds
        const auto self = shared_from_this(); // the cards may ask a question
        const auto cards = IAbookContactCardManager::CreateOrGet();
        if (item->GetCellType() == cell_label)
            cards->ShowLabelContactCard(item->GetItemId());
        else
            cards->ShowPeronalContactCard(item->GetFirstAddress());
        // Counted from the end of any question, so the row stays ignored while that is open.
        // Afterwards a click on it shows the card again.
        m_forgetClick.Reset(UILoop::DelayPost([this] { m_lastClicked.reset(); }, kSameClick));
    }

    void __OnItemRClick(index_path_t path) {
        if (const auto section = path.row < 0 ? m_adapter.GetSection(path.section) : nullptr)
            return CBuddyMenus(GetABContext()).PopupSectionMenu(*section);
        const auto clicked = m_adapter.GetRawItem(path);
        if (!clicked)
            return;
        std::vector<index_path_t> selected;
        m_table.GetSelectedIndexList(selected);
        // A click within the selection opens the menu for all of it. One outside makes the clicked
        // row the whole selection and shows its card, too.
        const bool isOther = !std::ranges::count(selected, path);
        if (isOther)
            m_table.SelectIndexList(selected = {path});

        std::vector<buddy_item_ptr> persons, labels;
        for (const index_path_t row : selected)
            if (const auto item = m_adapter.GetRawItem(row))
                (item->GetCellType() == cell_label ? labels : persons).push_back(item);
        // Keeps the view alive past the card's question, for the context is still read after it.
        const auto self = shared_from_this();
        if (isOther)
            __ShowCard(clicked);
        // The clicked row is among the selected, so one of the lists holds something, as
        // PopupLabelMenu requires. Two contacts and a label together get no menu.
        if (persons.empty())
            CBuddyMenus(GetABContext()).PopupLabelMenu(labels);
        else if (labels.empty())
            CBuddyMenus(GetABContext()).PopupAddrMenu(persons);
    }

    // Stands before the table so that it is destroyed after it.
    CAddrBookListSection m_adapter;
    CTableViewWrapper m_table;
    // Holding the item also keeps its address from passing to a new one, which would then look
    // like the same click.
    buddy_item_ptr m_lastClicked;
    UIPostScope m_forgetClick;
    CTypedNotifyWrapper m_refresh;
};

} // namespace

boost::shared_ptr<IAddrBookListViewAction> IAddrBookListViewAction::CreateNew(ZQ::UI::IUIObject* tableView) {
    const auto view = boost::make_shared<CAddrBookListView>();
    // Only now, for the click handlers need the shared owner that weak_from_this and
    // shared_from_this rely on.
    view->Attach(tableView);
    return view;
}

} // namespace Varnu::UI
