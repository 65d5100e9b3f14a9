/*
 * Shows an account's attachments in a window with a search box and a row of file groups. The form
 * passes typing and clicks to the table, which keeps them in one query and loads anew whenever
 * that changes. The provider answers at once with the whole list up to the current page, and this
 * replaces the rows shown. The window is kept per account, so showing it again refreshes the one
 * that is open.
 */
#include "Postwerk/email/ui/attachment/AttachmentDownloadForm.h"

#include "DllUIWrapper/controls/EditView.h"
#include "DllUIWrapper/controls/RadioBoxView.h"
#include "DllUIWrapper/controls/table/BaseTableViewSolution.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "Postwerk/context/AccountForms.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/BaseAppXmlForm.h"
#include "Postwerk/email/model/part/EMailPartInfo.h"
#include "Postwerk/email/sync/download/EMailAttachmentMonitor.h"
#include "Postwerk/email/ui/attachment/AttachmentDataProvider.h"
#include "Postwerk/email/ui/attachment/DownloadCenterView.h"
#include "Postwerk/email/ui/menu/EMailMenuUtils.h"

namespace Varnu::UI {
namespace {

using ZQ::UI::index_path_t;
using part_t = PluginNS::CEMailAttachmentPartInfo;

class CDownloadCenterTableView
    : public CBaseTableViewSolution<CDownloadCenterTableView, part_t, CDownloadCenterView>,
      public CBaseContextObject {
public:
    using CBaseContextObject::CBaseContextObject;

    void OnAttach() {
        m_table.EnableMultiSelect(true);
        m_table.SetListItemDbClick([this](index_path_t path) { __Open(path); });
        m_table.SetListItemRightClick([this](index_path_t path) { __PopupMenu(path); });
        __DoSearch();
    }

    // A new group starts at page 0 with no search text, so the form has to empty its search box as
    // well.
    void SetTypeFilter(int group) {
        if (group == m_query.group)
            return;
        m_query = {0, {}, group};
        __DoSearch();
    }

    // The early return matters when the form empties the box after a change of group: the text
    // already matches, and no second search runs.
    void SetSearchFilter(const std::string& text) {
        if (text == m_query.search)
            return;
        m_query = {0, text, m_query.group};
        __DoSearch();
    }

    void Refresh() {
        m_query.page = 0;
        __DoSearch();
    }

    void GoInto() { m_table.GoInto(); }

    // The page only grows here, and the answer holds the earlier pages too, so SetListData gets 60
    // rows for page 1, not the last 30.
    void LoadNextPage() {
        ++m_query.page;
        __DoSearch();
    }

private:
    void __DoSearch() {
        // Holding a bare this is enough because AsyncLoad calls back before it returns.
        if (const auto services = GetContext()->AppRes())
            services->AttachmentDataProvider()->AsyncLoad(
                m_query, [this](bool hasMore, const ItemList& parts) { SetListData(parts, hasMore); });
    }

    // Guards the index into m_items. std::ssize is signed, so the comparison with row stays
    // signed, and an empty list rejects row 0.
    bool __IsPart(index_path_t path) const {
        return path.section == 0 && path.row >= 0 && path.row < std::ssize(m_items);
    }

    void __Open(index_path_t path) {
        if (const auto services = GetContext()->AppRes(); services && __IsPart(path))
            services->EMailAttachmentMonitor()->Open(m_items[path.row]->GetPrimaryKey());
    }

    void __PopupMenu(index_path_t clicked) {
        if (!__IsPart(clicked))
            return;
        // Selected paths that are no rows of the list are dropped. If none is left, the menu works
        // on the clicked row, which was checked above, so it does not get an empty list.
        std::vector<index_path_t> selected;
        m_table.GetSelectedIndexList(selected);
        ItemList parts;
        for (const index_path_t path : selected)
            if (__IsPart(path))
                parts.push_back(m_items[path.row]);
        PluginNS::CEMailMenuUtils::PopupForAttachmentCenter(
            GetContext(), parts.empty() ? ItemList{m_items[clicked.row]} : parts);
    }

    IAttachmentDataProvider::query_t m_query;
};

class CAttachmentDownloadFormBig : public CBaseAppXmlFormT<CAttachmentDownloadFormBig> {
public:
    explicit CAttachmentDownloadFormBig(const boost::shared_ptr<CEMailContext>& context)
        : CBaseAppXmlFormT("email/attachment_download_form_full.xml", context)
        , m_list(context) {}

    void BuildUI() override {
        // The base builds the controls from the XML, so it has to run before FindControl looks for
        // them.
        CBaseAppXmlFormT::BuildUI();
        m_list.Attach(FindControl("download_list"));
        m_search.Attach(FindControl("filter_edit"));
        m_search.SetOnTextChanged(
            [this] { m_list.SetSearchFilter(CCodecConvertHelper::UnicodeToUtf8(m_search.GetText())); });
        // Down and Return move on into the list; other keys stay with the edit box.
        m_search.SetOnKeyDownCallback([this](int key, bool* handled) {
            *handled = key == ZQ::Types::KeyDown || key == ZQ::Types::KeyReturn;
            if (*handled)
                m_list.GoInto();
        });
        // The group's value is also the index into the names and buttons, from all_files as 0 to
        // other_files as 6.
        for (int group = all_files; group <= other_files; ++group) {
            m_groups[group].Attach(FindControl(kGroupNames[group]));
            m_groups[group].SetOnClick([this, group] {
                // The group is set before the box is emptied. The other way round, a text change
                // could first search the old group without the text and then the new one.
                m_list.SetTypeFilter(group);
                m_search.SetText(L"");
            });
        }
        // Matches the query's default group, with which the table starts.
        m_groups[all_files].SetChecked(true);
        m_search.SetFocus();
    }

    void Refresh() { m_list.Refresh(); }

    void KeyDown(const ZQ::Types::NativeWindowKeyInfo& info, bool& handled) override {
        handled = _CloseOnEscape(info);
    }

private:
    // Names of controls in the form's XML, in the order of file_group_t. A new group needs its
    // name at the same place, or the buttons would filter by the wrong one.
    static constexpr std::array kGroupNames{"all_files",   "doc_files",     "pic_files",  "zip_files",
                                            "media_files", "program_files", "other_files"};

    CDownloadCenterTableView m_list;
    CEditView m_search;
    std::array<CRadioBoxView, kGroupNames.size()> m_groups;
};

CAccountFormsT<CAttachmentDownloadFormBig> g_forms;

} // namespace

void IAttachmentDownloadFormAction::ShowBigDownloadForm(const boost::shared_ptr<CEMailContext>& context) {
    if (!context)
        return;
    // A form just built has loaded its list while attaching, so only one found open is refreshed.
    // Refresh goes back to the first page but keeps the search and the group.
    const auto open = g_forms.Find(context, 0);
    const auto form = open ? open : g_forms.Build(context, 0);
    if (open) // what has come since is missing there
        open->Refresh();
    if (!form->IsVisible())
        form->Show();
    form->BringWindowToTop();
}

} // namespace Varnu::UI
