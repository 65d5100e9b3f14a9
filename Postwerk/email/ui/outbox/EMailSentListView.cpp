/*
 * Shows the outbox as a table with a section for each day. A new context or a change to the draft
 * records runs __Load, which has the draft manager load its list, hands that to the section
 * adapter and tells the table to ask again. In a path, a negative row stands for the day's
 * heading. A click or a key turns its path back into a draft, which goes to the editor, back to
 * the send loop or, once the person agrees, to be discarded.
 */
#include "Postwerk/email/ui/outbox/EMailSentListView.h"

#include "DllUIWrapper/controls/table/TableKeyCallback.h"
#include "DllUIWrapper/controls/table/TableViewWrapper.h"
#include "DllUIWrapper/helper/TimeHelper.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/email/send/draft/EMailDraftManager.h"
#include "Postwerk/email/send/loop/EMailSendLoop.h"
#include "Postwerk/email/ui/editor/EMailEditorAction.h"
#include "Postwerk/email/ui/list/EMailDayCellView.h"
#include "Postwerk/email/ui/list/ListBackground.h"
#include "Postwerk/email/ui/menu/AccountMenu.h"
#include "Postwerk/email/ui/outbox/EMailDraftCellView.h"
#include "Postwerk/helper/Questions.h"
#include "Postwerk/notify/EMailUINotifyManager.h"

#include <map>

namespace Varnu::PluginNS {
namespace {

using ZQ::UI::index_path_t;

void DeleteDraft(const boost::shared_ptr<CEMailContext>& context, const draft_ptr& draft) {
    // A draft open in an editor stays, or the window would be left editing something that is gone.
    if (IEMailEditorAction::OpenExistsEditForm(context, draft->GetEMailId()))
        return Inform("Still edit the draft, can not delete.");
    // The row that was clicked may go while the person is asked.
    UILoop::Post([context, draft] {
        // The services are fetched after the question, as they may go while it is open; without
        // them nothing more happens. If Discard refuses, the mail counts as already sent, and the
        // person is told so.
        if (Confirm("Do you want to delete this email?") && context->AppRes() &&
            !context->AppRes()->EMailSendLoop()->Discard({draft}))
            Inform("Email sent success");
    });
}

// What the program has written about a meeting has no record that a window could edit.
void OpenDraft(const boost::shared_ptr<CEMailContext>& context, const draft_ptr& draft) {
    const auto& files = draft->GetAttachmentList();
    // A calendar file without a path on disk marks such a mail. One that the person attached from
    // disk has a path, so that draft opens in the editor.
    const auto isOurs = [](const auto& file) { return file->IsCalendar() && file->GetFullPath().empty(); };
    if (std::ranges::none_of(files, isOurs))
        return IEMailEditorAction::ShowEditorForDraft(context, draft);
    const auto isOnItsWay = [&] {
        const auto loop = context->AppRes()->EMailSendLoop();
        return loop->IsSending(draft->GetEMailId()) || loop->HasGone(draft->GetEMailId());
    };
    // Checked again after the question, because the loop may have taken the mail up in the
    // meantime and the recipients would get it twice.
    if (!isOnItsWay() && Confirm("Send this mail again?") && context->AppRes() && !isOnItsWay())
        context->AppRes()->EMailSendLoop()->SendEMail(draft);
}

class EMailSentListSection : public ZQ::UI::ITableViewAdapter, public CBaseContextObject {
public:
    // Newest first.
    void SetDrafts(const std::vector<draft_ptr>& drafts) {
        // The map puts the days in the order of their labels, while drafts of one day stay in the
        // order given. Drafts with labels 2, 1, 2 give a section of one and then a section of two.
        std::map<time_of_label_t, std::vector<draft_ptr>> days;
        for (const draft_ptr& draft : drafts)
            days[TimeHelper::TimeLabelContent(TimeHelper::FetchDate(draft->GetCreateDate()))].push_back(
                draft);
        m_days.clear();
        for (auto& [label, ofDay] : days)
            m_days.push_back({label, std::move(ofDay)});
    }

    draft_ptr GetDraft(index_path_t path) const {
        // Only the row is tested. The section must be one of the present days, and a row from 0 up
        // must exist in it.
        return path.row < 0 ? nullptr : m_days[path.section].drafts[path.row];
    }

    int GetSectionCount() override { return int(m_days.size()); }
    int GetRowCount(int section) override { return int(m_days[section].drafts.size()); }
    // 1 for a draft and 0 for a heading, which are drawn by different cells.
    int GetViewType(index_path_t path) override { return path.row >= 0; }
    int GetItemHeight(index_path_t) override { return CEMailDraftCellView::GetHeight(); }
    int GetSectionItemHeight(int) override { return EMailDayCellView::GetHeight(); }

    ZQ::UI::item_id_t GetItemId(index_path_t path) override {
        const draft_ptr draft = GetDraft(path);
        // Ids come from the content and not from the position, so a draft keeps its id when others
        // are added or removed above it.
        return draft ? std::hash<std::string>()(draft->GetEMailId())
                     : ZQ::UI::item_id_t(m_days[path.section].label);
    }

    ZQ::UI::IUIObject* GetView(index_path_t path, ZQ::UI::IUIObject* reused) override {
        const draft_ptr draft = GetDraft(path);
        if (!draft)
            return EMailDayCellView::Show(TimeHelper::GetTimeLabelString(m_days[path.section].label), reused);
        CEMailDraftCellView* const cell = CEMailDraftCellView::HandleView(reused);
        // The click holds its own draft and context, so it still means this draft after the list
        // has been loaded anew.
        cell->SetData(draft, [context = GetContext(), draft] { DeleteDraft(context, draft); });
        return cell->GetControl();
    }

private:
    struct sentListItemSection_t {
        time_of_label_t label;
        std::vector<draft_ptr> drafts;
    };

    // Indexed by a path's section. No day in it is empty, since a day comes about only when a
    // draft is put into it.
    std::vector<sentListItemSection_t> m_days;
};

class CEMailSentListView : public IEMailSentListViewAction {
public:
    using IEMailSentListViewAction::IEMailSentListViewAction;
    // Members go in reverse order, m_section before m_table, so the table has to let go of the
    // adapter first.
    ~CEMailSentListView() override { m_table.SetAdapter(nullptr); }

    void Attach(ZQ::UI::IUIObject* table) override {
        m_table.Attach(table);
        m_table.SetAdapter(&m_section);
        m_table.EnableMultiSelect(false);
        // A click on a day's heading finds no draft and does nothing.
        const auto open = [this](index_path_t path) {
            if (const draft_ptr draft = m_section.GetDraft(path))
                OpenDraft(GetContext(), draft);
        };
        m_table.SetListItemClick(open);
        m_table.SetListItemDbClick(open); // which is also the Return key
        m_table.SetCallback(new UI::CTableKeyCallback(m_life, [this](int key) { return __OnKey(key); }));
        // The context came with the constructor, before there was a table, so the first load has
        // to be started here.
        _OnContextChanged();
    }

private:
    bool __OnKey(int key) {
        index_path_t path;
        // The order matters: GetSelectedIndex fills the path that GetDraft then reads, and it is
        // asked for the Delete key alone. Other keys, or a selected heading, leave the draft null
        // and the key is reported as not handled.
        const draft_ptr draft = key == ZQ::Types::KeyDelete && m_table.GetSelectedIndex(&path)
                                    ? m_section.GetDraft(path)
                                    : nullptr;
        if (draft)
            DeleteDraft(GetContext(), draft);
        return draft != nullptr;
    }

    void _OnContextChanged() override {
        m_section.SetContext(GetContext());
        // Dropped before anything else, so that the former account's changes no longer reload this
        // list, even when there is no new context.
        m_draftsChanged = {};
        if (GetContext())
            m_draftsChanged = GetContext()->UINotifyManager()->onEMailDraftBeanDbChanged.Add(
                [this](const auto&) { __Load(); });
        __Load();
    }

    void __Load() {
        const auto drafts = GetContext() ? EMailNS::CEMailDraftManager::Of(GetContext()) : nullptr;
        if (drafts)
            drafts->LoadSentList();
        // Without a context the list is emptied, so no drafts of the former account stay in view.
        // This must come before the next two calls, which go by the new sections.
        m_section.SetDrafts(drafts ? drafts->GetSentList() : std::vector<draft_ptr>());
        SetListBackground(m_table, m_section.GetSectionCount() == 0);
        m_table.NotifyDataSetChanged();
    }

    UI::CTableViewWrapper m_table;
    EMailSentListSection m_section;
    UI::CTypedNotifyWrapper m_draftsChanged;
    CLifeToken m_life;
};

} // namespace

boost::shared_ptr<IEMailSentListViewAction>
IEMailSentListViewAction::CreateNew(const boost::shared_ptr<CEMailContext>& context) {
    return boost::make_shared<CEMailSentListView>(context);
}

} // namespace Varnu::PluginNS
