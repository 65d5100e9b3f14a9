/*
 * Lists an account's categories in a panel that can be folded out, and passes a click on one to
 * the section manager and a right click to the context menu. The section class holds a snapshot of
 * the categories, and the table reads its rows from it. The snapshot is renewed only while the
 * panel is visible: when it is unfolded, and when categories are created or deleted. A change of
 * account folds the panel, empties the list and moves the subscription to the new account.
 */
#include "Postwerk/email/ui/category/EmailContactGroupListView.h"

#include "DllUIWrapper/controls/table/TableViewWrapper.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/address/EMailContactGroup.h"
#include "Postwerk/email/model/address/EmailContactGroupManager.h"
#include "Postwerk/email/ui/category/GroupCellUIView.h"
#include "Postwerk/email/ui/menu/EMailMenuUtils.h"
#include "Postwerk/main/EMailUIFormSectionManager.h"
#include "Postwerk/notify/EMailUINotifyManager.h"

namespace Varnu::PluginNS {
namespace {

using ZQ::UI::index_path_t;

class CEmailContactGroupListViewSection : public ZQ::UI::ITableViewAdapter, public CBaseContextObject {
public:
    // VIPs and those without a category have entries of their own.
    void SetGroupList() {
        // Works on a list of its own, so removing entries here does not touch the manager's. The
        // context must be set and have its services.
        m_categories = GetContext()->AppRes()->EmailContactGroupManager()->GetContactGroupList();
        std::erase_if(m_categories, [](const auto& category) {
            return category->GetRecordId() == 0 || category->GetGroupType() == CEMailContactGroup::Vip;
        });
    }

    // 0 for what is no row.
    int GetCategoryId(index_path_t path) const {
        // The upper bound matters too, since a path may come from rows that the snapshot no longer
        // has.
        return path.row >= 0 && path.row < std::ssize(m_categories) ? m_categories[path.row]->GetRecordId()
                                                                    : 0;
    }

    int GetSectionCount() override { return 1; }
    int GetRowCount(int) override { return int(m_categories.size()); }
    ZQ::UI::item_id_t GetItemId(index_path_t path) override { return GetCategoryId(path); }
    int GetItemHeight(index_path_t) override { return CGroupCellUIView::GetHeight(); }
    int GetViewType(index_path_t path) override { return path.row >= 0; }
    int GetSectionItemHeight(int) override { return 0; }

    ZQ::UI::IUIObject* GetView(index_path_t path, ZQ::UI::IUIObject* reused) override {
        CGroupCellUIView* const cell = CGroupCellUIView::HandleView(reused);
        cell->SetData(GetContext(), m_categories[path.row]);
        return cell->GetControl();
    }

private:
    // Rows of the former account must not stay, as their ids would be used with the new one.
    void _OnContextChanged() override { m_categories.clear(); }

    contact_group_list_t m_categories;
};

class CEmailContactGroupListView : public IEmailContactGroupListViewAction {
public:
    explicit CEmailContactGroupListView(IEMailUIFormSectionManager& sections) : m_sectionManager(sections) {}
    // m_section is declared after m_table and so destroyed before it; the table must let go of it
    // first.
    ~CEmailContactGroupListView() override { m_table.SetAdapter(nullptr); }

    void Attach(ZQ::UI::IUIObject* host) {
        m_panel.Attach(host);
        m_table.Attach(m_panel.FindControl("contactgroup_tableview"));
        m_table.SetAdapter(&m_section);
        m_table.EnableMultiSelect(false);
        m_table.AddSelectListener([this](const std::vector<index_path_t>& paths, bool byUser) {
            // Id 0 stands for no choice: a selection made by code, an empty one, or a path that is
            // no row. So ClearSelection does not switch the view.
            if (const int id = byUser && !paths.empty() ? m_section.GetCategoryId(paths.front()) : 0) {
                m_sectionManager.ChangeContactGroupId(id);
                m_table.SetFocus();
            }
        });
        m_table.SetListItemRightClick([this](index_path_t path) {
            if (const int id = m_section.GetCategoryId(path))
                CEMailMenuUtils::PopupEMailContactRightMenu(GetContext(), id);
        });
    }

    void ShowGroupView() override {
        // A visible panel is hidden, and any other state becomes visible. The refresh then does
        // nothing for a hidden panel.
        m_panel.SetVisible(m_panel.GetVisible() != 1);
        __RefreshListView();
    }

    void ClearSelection() override { m_table.SelectIndexList({}); }

private:
    void _OnContextChanged() override {
        m_panel.SetVisible(0);
        m_table.ResetAll();
        m_section.SetContext(GetContext());
        // The old subscription is dropped before the check for an account, so it goes even when no
        // new account follows.
        m_categoriesChanged = {};
        if (!GetContext())
            return;
        m_categoriesChanged =
            GetContext()->UINotifyManager()->onContactGroupChangeDbChanged.Add([this](const auto& change) {
                // Other changes, which neither create nor delete a category, do not renew the
                // rows.
                if (!change->createSet.empty() || !change->deleteSet.empty())
                    __RefreshListView();
            });
    }

    void __RefreshListView() {
        // Changes that arrive while the panel is hidden are skipped without loss, as ShowGroupView
        // fetches the list again.
        if (!GetContext() || m_panel.GetVisible() != 1)
            return;
        m_section.SetGroupList();
        m_table.NotifyDataSetChanged();
    }

    IEMailUIFormSectionManager& m_sectionManager;
    UI::CPanelView m_panel;
    UI::CTableViewWrapper m_table;
    CEmailContactGroupListViewSection m_section;
    UI::CTypedNotifyWrapper m_categoriesChanged;
};

} // namespace

// The list keeps a reference to sections, which therefore has to outlive it.
boost::shared_ptr<IEmailContactGroupListViewAction>
AttachContactGroupListView(ZQ::UI::IUIObject* host, IEMailUIFormSectionManager& sections) {
    const auto list = boost::make_shared<CEmailContactGroupListView>(sections);
    list->Attach(host);
    return list;
}

} // namespace Varnu::PluginNS
