/*
 * Puts the editor plug-in's interface into standard types, so that callers handle strings, lists
 * and functions instead of its handles. Content is read either at once or through a delegate, and
 * both ways end in ___Convert, which copies the result. Dropped files take the way back: the
 * delegate copies their paths and posts them to the UI loop. If the plug-in couldn't be created,
 * m_editor is null and each call here tests for that.
 */
#include "Postwerk/email/ui/editor/DllRichComposer.h"

#include "DllUIWrapper/helper/Callback.h"
#include "DllUIWrapper/helper/DllUtils.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "kernel/Extcore.h"

#include <boost/make_shared.hpp>

namespace Varnu::PluginNS {
namespace {

// Copies everything, so the info stays valid after the result is gone. The ignored keys keep their
// order in a list, while the existing ones go into a set for lookups.
html_info_t ___Convert(IHandleHtmlResult& result) {
    html_info_t info;
    info.source = result.GetSourceHtml();
    info.handled = result.GetHandledHtml();
    info.seen = result.GetSeenHtml();
    info.plain = result.GetPlainText();
    info.asLoaded = result.IsAsLoaded();
    CMiniComPointerT<IDllList> list;
    result.GetIgnoreCIDList(list.Receive());
    DllUtils::DllListToStringList(list.Get(), info.ignore);
    result.GetExistCIDList(list.Receive());
    DllUtils::DllListToStringSet(list.Get(), info.exists);
    CMiniComPointerT<IDllStringMap> paths;
    result.GetCIDPathMap(paths.Receive());
    DllUtils::DllStringMapToSSMap(paths.Get(), info.cidPaths);
    return info;
}

class RichComposerDelegateImpl : public CFunctionObjectT<RichComposerDelegateImpl, IRichComposerDelegate,
                                                         CDllRichComposer::ContentCallback> {
public:
    using CFunctionObjectT::CFunctionObjectT;
    // A null result is passed on as null, so the caller learns that no content came.
    void OnGetHtml(IHandleHtmlResult* result) override {
        _Call(result ? boost::make_shared<html_info_t>(___Convert(*result)) : nullptr);
    }
};

class ChromeJSDropDelegateImpl : public CFunctionObjectT<ChromeJSDropDelegateImpl, IChromeJSDropDelegate,
                                                         CDllRichComposer::DropCallback> {
public:
    using CFunctionObjectT::CFunctionObjectT;
    // Later, as the program that the files come from waits until the drop is over.
    void OnJSDrop(bool ok, IDllList* fileNames) override {
        // Copied before posting, since the list is the caller's. The pointer to self keeps this
        // delegate alive until the posted call has run. A failed drop posts nothing.
        std::vector<std::wstring> paths;
        DllUtils::DllListToWStringList(fileNames, paths);
        if (ok)
            UILoop::Post([self = CMiniComPointerT(this), paths] { self->_Call(paths); });
    }
};

} // namespace

CDllRichComposer::CDllRichComposer()
    : m_editor(ExtcoreNS::CreateComponent<IRichComposer>(RichComposerNS::ResNS::kComponentId)) {}

// On false, info is left as it was.
bool CDllRichComposer::GetHtmlContent(html_info_t& info) {
    CMiniComPointerT<IHandleHtmlResult> result;
    if (!__Call(&IRichComposer::GetHtmlContent, result.Receive()))
        return false;
    info = ___Convert(*result);
    return true;
}

// False without a plug-in, and then the callback is not called, so the caller has to go on by
// itself.
bool CDllRichComposer::AsyncGetHtmlContent(ContentCallback callback) {
    return m_editor && m_editor->AsyncGetHtmlContent(new RichComposerDelegateImpl(std::move(callback)));
}

// Null becomes nullopt, while an empty text is still a value: the person may have deleted
// everything.
std::optional<std::string> CDllRichComposer::GetReportedHtml() {
    const char* const html = __Call(&IRichComposer::GetReportedHtml);
    return html ? std::optional<std::string>(html) : std::nullopt;
}

void CDllRichComposer::SetCloudFileBeforeGetHtml(const std::string& list) {
    CMiniComPointerT<IRichComposerCloudAction> cloud;
    // The cloud calls are an interface of their own; an editor that doesn't offer it is left
    // alone.
    if (m_editor && m_editor->QueryInterface("IRichComposerCloudAction", cloud.ReceiveVoid()))
        cloud->SetCloudFileList(list.c_str());
}

void CDllRichComposer::SetJSDropCallback(DropCallback callback) {
    if (m_editor)
        m_editor->SetJSDropCallback(new ChromeJSDropDelegateImpl(std::move(callback)));
}

} // namespace Varnu::PluginNS
