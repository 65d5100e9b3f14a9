/*
 * Opens the net-disk window of an account, or uploads a given list of files behind a progress
 * window. Both ways share UploadFiles, which has the paths recorded, then parts files already in
 * the store from those that go to the queue. The window shows its files through a table view and
 * works out the used space from the records whenever a notice reports a change. Files reach the
 * delegate through HandOver, from the window's insert action or as uploads end. Everything here
 * that touches a window runs on the UI thread.
 */
#include "CloudFile/form/CloudFileFormAction.h"
#include "CloudFile/form/NetDiskItemInfo.h"
#include "CloudFile/form/NetDiskTableView.h"
#include "CloudFile/form/UploadProgressForm.h"
#include "CloudFile/sync/CloudFileProcessQueue.h"
#include "CloudFile/sync/NetDiskRefresh.h"
#include "DllUIWrapper/dlg/FileDialogs.h"
#include "DllUIWrapper/dlg/ToastDialog.h"
#include "DllUIWrapper/form/XmlForm.h"
#include "DllUIWrapper/helper/AnyFormatString.h"
#include "DllUIWrapper/helper/BindWeak.h"
#include "DllUIWrapper/helper/DllUtils.h"
#include "DllUIWrapper/helper/LangUtils.h"

#include <boost/make_shared.hpp>

#include <unordered_map>

namespace Varnu::UI {
namespace {

using LangUtils::GetMText;

// `onKnown` gets the files that are in the store already, `onQueued` those that start now. `onAdded` gets
// all, before the list that shows them.
void UploadFiles(const context_ptr& context, const std::vector<std::wstring>& paths,
                 const records_callback_t& onKnown, const list_callback_t& onQueued,
                 const records_callback_t& onAdded = {}) {
    if (paths.empty())
        return;
    context->CloudFileInfoManager()->AddNewFiles(
        paths, OnUIThread([=](bool, const record_list_t& records) {
            CallCopy(onAdded, records);
            record_list_t uploaded, pending;
            for (const record_ptr& record : records)
                (record->IsUploaded() ? uploaded : pending).push_back(record);
            if (pending.empty())
                Dlg::CToastDialog::ShowMessage(GetMText("Already upload"));
            else
                context->CloudFileProcessQueue()->Push(pending, onQueued);
            // This call is made even if no file was in the store; a delegate behind it then gets a
            // null list.
            CallCopy(onKnown, uploaded);
        }));
}

// The files of one account, and the room that they take. With a delegate, files can be picked.
class CNetDiskForm : public CXmlFormT<CNetDiskForm>, public CBaseContextObject {
public:
    // At most one for each account.
    static void ShowNetDiskForm(const context_ptr& context, const delegate_ptr& delegate) {
        using CFormMap = std::unordered_map<std::string, boost::weak_ptr<CNetDiskForm>>;
        // References into an unordered_map survive later insertions, so `known` can still be
        // assigned after the form has been built and shown. The map holds forms weakly and doesn't
        // keep them alive.
        auto& known = (*CSingletonSupportT<CFormMap>::GetInstance())[context->GetAccount()];
        // A closed form can still be referenced somewhere, so the weak pointer alone doesn't tell
        // that its window is open.
        if (const auto form = known.lock(); form && form->m_isOpen) {
            form->__SetDelegate(delegate);
            return form->BringWindowToTop();
        }
        const auto form = boost::make_shared<CNetDiskForm>(context);
        form->BuildUI();
        // Has to follow BuildUI, which creates the list and attaches the button panel that this
        // call changes.
        form->__SetDelegate(delegate);
        form->Show();
        known = form;
    }

    explicit CNetDiskForm(const context_ptr& context)
        : CXmlFormT("cloudfile/netdisk_form.xml")
        , CBaseContextObject(context) {}

    void BuildUI() override {
        CXmlFormT::BuildUI();
        SetWindowsText(GetMText("Cloud File"), false);
        m_upload.Attach(FindControl("btn_upload"), [this] { __OnBtnUpload(); });
        m_refresh.Attach(FindControl("btn_refresh"), [this] { __OnRefreshClick(); });
        m_insert.Attach(FindControl("btn_insert"), [this] { __OnBtnInsert(); });
        m_cancel.Attach(FindControl("btn_cancel"), [this] { __OnBtnCancel(); });
        m_buttons.Attach(FindControl("btn_panel"));
        m_storageBar.Attach(FindControl("size_progress_bar"));
        m_usedSpace.Attach(FindControl("used_space"));
        m_total.Attach(FindControl("cloudfile_total"));

        // The form owns the list, so a strong callback would make a cycle. weak_from_this also
        // needs a shared_ptr that owns the form, which is why this isn't done in the constructor.
        m_list = boost::make_shared<CNetDiskTableView>(
            GetContext(), BindWeak(weak_from_this(), &CNetDiskForm::__DoInsertList));
        m_list->Attach(FindControl("cloudfile_list"));
        const auto hub = GetContext()->NotifyManager();
        m_sizeChanged = hub->OnFileSetStoreSizeProgress.Add([this] { __OnFileSetStoreSizeProgress(); });
        m_accountRemoved = hub->OnAccountRemoved.Add([this] { Close(); });
        m_filesChanged = hub->OnFileInfoChanged.Add([this] { __OnFileSetStoreSizeProgress(); });
        // The notices only tell of later changes, so the first figures are fetched here.
        __OnFileSetStoreSizeProgress();
        __OnRefreshClick();
    }

    void KeyDown(const ZQ::Types::NativeWindowKeyInfo& info, bool& handled) override {
        // The assignment is intended: `handled` becomes true for Escape and false for other keys.
        if ((handled = info.key == ZQ::Types::KeyEscape))
            __OnBtnCancel();
    }
    void OnClosed() override { m_isOpen = false; }

private:
    void __SetDelegate(const delegate_ptr& delegate) {
        m_delegate = delegate;
        // The delegate decides whether files can be picked, so the menu's insert item and the
        // button panel follow it, also when a later caller brings a window to the front that is
        // already open.
        m_list->SetInsertAllowed(bool(delegate));
        SetBtnPanelVisible(bool(delegate));
    }
    void SetBtnPanelVisible(bool visible) { m_buttons.SetVisible(visible); }

    void __OnFileSetStoreSizeProgress() {
        // The table loads by pages, so the totals need a query of their own over all records.
        GetContext()->CloudFileInfoManager()->AsyncLoadAllFile(
            OnUIThread(BindWeak(weak_from_this(), &CNetDiskForm::__ShowStorage)));
    }

    void __ShowStorage(bool, const record_list_t& records) {
        const unsigned long long used = GetUsedSpace(records);
        m_usedSpace.SetText(GetReadableSize(used));
        // Cutting `used` off first keeps the bar at 100 or below. For a store of 200 units, 50
        // used give 25, and 260 count as 200 and give 100; the text still shows the real size.
        m_storageBar.SetPosition(int(std::min(used, kStoreSize) * 100 / kStoreSize));
        m_total.SetText(AnyFormatString(GetMText("(%1%)"), records.size()));
    }

    void __OnBtnUpload() {
        Dlg::COpenFileDialog::Open(
            GetNativeWindow(), true, GetMText("all file filter"),
            [context = GetContext(), list = boost::weak_ptr(m_list)](bool chosen, const auto& paths) {
                if (chosen)
                    UploadFiles(context, paths, {}, {}, BindWeak(list, &CNetDiskTableView::SelectWhenListed));
            });
    }
    void __OnRefreshClick() { RefreshNetDisk(GetContext()); }
    void __OnBtnInsert() { __DoInsertList(m_list->GetSelectedItemList()); }
    void __OnBtnCancel() { Close(); }

    void __DoInsertList(const record_list_t& records) {
        // A double click in the table gets here without a delegate too, as only the menu item and
        // the button depend on one being set.
        if (!m_delegate || records.empty())
            return;
        // It is all or nothing: one file that can't be linked stops the whole selection, and the
        // window stays open for another choice.
        if (!std::ranges::all_of(records, &Bean::CCloudFileInfoBean::CanBeLinked))
            return Dlg::CToastDialog::ShowMessage(
                GetMText("Only files that are uploaded and still valid can be inserted."));
        HandOver(m_delegate, records);
        Close();
    }

    CButton m_refresh, m_insert, m_cancel, m_upload;
    CPanelView m_buttons;
    CTextView m_usedSpace, m_total;
    CProgressBar m_storageBar;
    boost::shared_ptr<CNetDiskTableView> m_list;
    CTypedNotifyWrapper m_sizeChanged, m_filesChanged, m_accountRemoved;
    delegate_ptr m_delegate;
    bool m_isOpen = true;
};

} // namespace

void ICloudFileFormAction::ShowForSelect(const context_ptr& context, ZQ::UI::INativeWindow* parent,
                                         ICloudFilePluginDelegate* delegate, IDllList* files) {
    // Null and empty differ: null opens the net-disk window, while a list without paths makes
    // UploadFiles return before any callback runs.
    if (!files)
        return CNetDiskForm::ShowNetDiskForm(context, delegate);
    std::vector<std::wstring> paths;
    DllUtils::DllListToWStringList(files, paths);
    // Used twice: for files found in the store at once, and by the progress window for those still
    // to be uploaded. The capture holds the delegate for as long as either needs it.
    const auto done = [held = delegate_ptr(delegate)](const record_list_t& records) {
        HandOver(held, records);
    };
    UploadFiles(context, paths, done,
                [=, window = CMiniComPointerT(parent)](bool, const record_list_t& queued) {
                    IUploadProgressFormAction::ShowModal(context, queued, window.Get(), done);
                });
}

} // namespace Varnu::UI
