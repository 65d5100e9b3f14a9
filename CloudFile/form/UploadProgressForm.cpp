/*
 * Follows a batch of uploads by guid and hands each file over once its record says that it is in
 * the store. Progress notices only move the percentages; a change notice has the records read
 * again, and these decide what is uploaded, failed or removed. Both ways end in __UpdateUI, which
 * closes the window when nothing is under way any more. While failed or unfinished files are still
 * awaited, the form outlives its window by holding itself, until __GiveUp lets go.
 */
#include "CloudFile/form/UploadProgressForm.h"

#include "CloudFile/sync/CloudFileProcessQueue.h"
#include "DllUIWrapper/controls/SimpleControls.h"
#include "DllUIWrapper/controls/TextView.h"
#include "DllUIWrapper/form/XmlForm.h"
#include "DllUIWrapper/helper/AnyFormatString.h"
#include "DllUIWrapper/helper/BindWeak.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/platform/UILoop.h"

#include <boost/make_shared.hpp>

#include <map>
#include <set>

namespace Varnu::UI {
namespace {

struct uploadItem_t {
    // A failed one counts as finished too, at 100 percent, so that it can't keep the window open.
    bool IsFinished() const { return state != Bean::cloudfile_uploading; }
    int GetPercent() const { return IsFinished() ? 100 : percent; }
    // The person may upload a failed one again, in the list of cloud files.
    bool IsAwaited() const { return state != Bean::cloudfile_uploaded && !isRemoved; }

    int percent = 0;
    int state = Bean::cloudfile_uploading; // also of one that had failed when it was picked again
    bool isRemoved = false;
    std::set<std::string> names; // by which the person knows it
};

class CUploadProgressForm : public CXmlFormT<CUploadProgressForm>, public CBaseContextObject {
public:
    CUploadProgressForm(const context_ptr& context, records_callback_t done)
        : CXmlFormT("cloudfile/upload_progress_form.xml")
        , CBaseContextObject(context)
        , m_done(std::move(done)) {}

    void BuildUI() override {
        CXmlFormT::BuildUI();
        m_cancel.Attach(FindControl("cancel"), [this] { __OnBtnCancel(); });
        m_bar.Attach(FindControl("progress_bar"));
        m_text.Attach(FindControl("progress_text"));
        m_name.Attach(FindControl("file_name"));
        const auto hub = GetContext()->NotifyManager();
        m_accountRemoved = hub->OnAccountRemoved.Add([this] { __GiveUp(); });
        // With a window, the form isn't held by itself and nothing needs to be done here. Without
        // one, m_held would keep it alive for good.
        m_finish = hub->OnFinish.Add([this] {
            if (m_held)
                __GiveUp();
        });
        // The notice doesn't say which record has changed, so all are read again.
        m_changed = hub->OnFileInfoChanged.Add([this] { __LoadData(); });
        m_progressed = hub->OnFileUploadProgress.Add(
            [this](int percent, const std::string& guid) { __OnFileUploadProgress(percent, guid); });
    }

    // Needs at least one record, as it reads the front one. Two picked files of the same content
    // share a guid and so one item with two names: a.txt and b.txt with equal bytes count as 1 in
    // the window.
    void SetData(const record_list_t& records) {
        for (const record_ptr& record : records)
            m_items[record->m_guid].names.insert(record->m_pickedName.empty() ? record->m_fileName
                                                                              : record->m_pickedName);
        m_name.SetText(CCodecConvertHelper::Utf8ToUnicode(records.front()->m_fileName));
        __UpdateUI();
        // A content that was in the store already gets no further notice of its own, so it is this
        // first reading that hands it over.
        __LoadData();
    }

    // The person may go on writing, while the uploads go on and are handed over.
    void OnClosed() override {
        // A reference to itself, which only __GiveUp breaks. After __GiveUp m_done is empty, so
        // that closing then is final.
        if (m_done && __IsAnyAwaited())
            m_held = shared_from_this();
    }

private:
    std::size_t __CountFinished() const {
        return std::ranges::count_if(m_items, [](const auto& entry) { return entry.second.IsFinished(); });
    }

    bool __IsAnyAwaited() const {
        return std::ranges::any_of(m_items, [](const auto& entry) { return entry.second.IsAwaited(); });
    }

    void __GiveUp() {
        // Must come before Close, or OnClosed would find m_done and hold the form again.
        m_done = {};
        if (GetNativeWindow())
            Close();
        else
            UILoop::Post([held = std::exchange(m_held, nullptr)] {});
    }

    void __LoadData() {
        GetContext()->CloudFileInfoManager()->AsyncLoadAllFile(
            OnUIThread(BindWeak(weak_from_this(), &CUploadProgressForm::__OnGetList)));
    }

    void __OnGetList(bool, const record_list_t& records) {
        for (auto& [guid, item] : m_items) {
            // Uploaded and removed ones are settled, which is why a file is handed over only once.
            // A failed one is looked at again each time, as it may be uploaded after all.
            if (!item.IsAwaited())
                continue;
            const auto found = std::ranges::find(records, guid, &Bean::CCloudFileInfoBean::m_guid);
            // A record that has gone was deleted. Its item becomes failed and removed, so it
            // counts as finished and is awaited no more.
            item.isRemoved = found == records.end();
            item.state = item.isRemoved ? Bean::cloudfile_failed : (*found)->m_state;
            if (item.state == Bean::cloudfile_uploaded)
                CallCopy(m_done, __ListByName(**found, item.names));
        }
        __UpdateUI();
    }

    static record_list_t __ListByName(const Bean::CCloudFileInfoBean& stored,
                                      const std::set<std::string>& names) {
        // Gives one record for each name that the content was picked by. They are copies, since
        // the record read is shared and must stay as it is.
        record_list_t records;
        for (const std::string& name : names)
            records.emplace_back(boost::make_shared<Bean::CCloudFileInfoBean>(stored))->m_fileName = name;
        return records;
    }

    void __OnFileUploadProgress(int percent, const std::string& guid) {
        // The notice comes for every upload of the account, also for those of other batches.
        if (const auto found = m_items.find(guid); found != m_items.end()) {
            found->second.percent = percent;
            __UpdateUI();
        }
    }

    void __UpdateUI() {
        // Closing and giving up differ. With two files uploaded and one failed, 3 of 3 are
        // finished but one is still awaited: the window closes and OnClosed holds the form for a
        // second attempt. With all three uploaded, the form gives up.
        const int finished = int(__CountFinished()), count = int(m_items.size());
        if (!__IsAnyAwaited())
            __GiveUp();
        else if (finished == count && GetNativeWindow())
            Close();
        // The window may have been closed just above, or long ago when the form is only held.
        if (!GetNativeWindow())
            return;
        // Each file weighs the same whatever its length: 100, 50 and 0 percent give 150 / 3 = 50.
        // The division is sound as m_items is never empty.
        int sum = 0;
        for (const auto& [guid, item] : m_items)
            sum += item.GetPercent();
        m_bar.SetPosition(sum / count);
        m_text.SetText(AnyFormatString(LangUtils::GetMText("%1%/%2% , %3%%%"), finished, count, sum / count));
    }

    void __OnBtnCancel() {
        // What is in the store already stays there; only the others leave the queue.
        for (const auto& [guid, item] : m_items)
            if (item.state != Bean::cloudfile_uploaded)
                GetContext()->CloudFileProcessQueue()->Remove(guid);
        __GiveUp();
    }

    CTextView m_name, m_text;
    CButton m_cancel;
    CProgressBar m_bar;
    std::map<std::string, uploadItem_t> m_items;   // by guid, never empty
    records_callback_t m_done;                     // empty when nothing more is to be handed over
    boost::shared_ptr<CUploadProgressForm> m_held; // this, while it has no window but awaits files
    CTypedNotifyWrapper m_changed, m_progressed, m_accountRemoved, m_finish;
};

} // namespace

void IUploadProgressFormAction::ShowModal(const context_ptr& context, const record_list_t& records,
                                          ZQ::UI::INativeWindow* parent, const records_callback_t& done) {
    if (records.empty())
        return;
    const auto form = boost::make_shared<CUploadProgressForm>(context, done);
    // SetData writes to controls that BuildUI attaches, so the order matters. Fresh items all
    // count as uploading, so SetData doesn't close the window itself.
    form->BuildUI();
    form->SetData(records);
    if (parent && parent->GetShowState() != ZQ::UI::ShowHidden)
        form->GetNativeWindow()->ShowModal(parent);
    else // it was closed while the files were read
        form->Close();
}

} // namespace Varnu::UI
