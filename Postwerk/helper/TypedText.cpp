#include "Postwerk/helper/TypedText.h"

#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/helper/format/WideText.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/context/PathManager.h"
#include "Postwerk/helper/Questions.h"
#include "Postwerk/notify/GlobalNotificationManager.h"

namespace Varnu {

using json11::Json;

void CTypedText::Attach(const boost::shared_ptr<CEMailContext>& context, const std::string& key,
                        const form_t& form) {
    constexpr int kInterval = 20'000;
    m_context = context;
    m_key = key;
    m_form = form;
    m_stored = m_form.read();
    std::string error;
    m_kept = Json::parse(FileContentHelper::Load(__GetPath()), error)[m_key];
    if (m_kept.is_object())
        m_form.write(m_kept);

    m_keeping.SetDelay(kInterval);
    m_keeping.Restart([this] { __KeepNow(); });
    m_quitQuestion = G::GlobalNotificationManager()->onAppCloseQuery.Add([this](bool* cancel) {
        const auto owner = m_form.owner.lock();
        *cancel = *cancel || !__MayClose();
        if (!*cancel)
            m_form.close();
    });
    m_forcedQuit = G::GlobalNotificationManager()->onAppMustClose.Add([this] { __KeepNow(); });
}

std::string CTypedText::__GetPath() const {
    const auto services = m_context ? m_context->AppRes() : nullptr;
    return services ? Utf8(services->PathManager()->GetFileInPrivateFolder("typed.json")) : "";
}

void CTypedText::__KeepNow() {
    m_keeping.Restart([this] { __KeepNow(); });
    __Keep(__IsChanged() ? m_form.read() : Json());
}

void CTypedText::__Keep(const Json& text) {
    const std::string path = text == m_kept ? "" : __GetPath();
    if (path.empty())
        return;
    std::string error;
    Json::object all = Json::parse(FileContentHelper::Load(path), error).object_items();
    all.erase(m_key);
    if (!text.is_null())
        all[m_key] = text;
    if (FileContentHelper::Save(path, Json(all).dump()))
        m_kept = text;
}

void CTypedText::OnClosing(bool& cancel) {
    cancel = __IsChanged();
    if (!cancel)
        return Forget();
    UILoop::Post([this, weak = m_form.owner] {
        if (const auto owner = weak.lock(); owner && __MayClose())
            m_form.close();
    });
}

// The caller holds the owner, which may close while the question stands.
bool CTypedText::__MayClose() {
    enum { Yes = 1, Cancel, No };
    if (!__IsChanged())
        return true;
    if (std::exchange(m_isAsking, true))
        return false;
    m_form.raise();
    const int answer =
        UI::IMessageBoxAction::ShowModalMessageYesNoCancel(LangUtils::GetMText("Want to save your changes?"));
    m_isAsking = false;
    if (answer == No)
        Forget();
    return answer == Yes ? m_form.save() : answer == No;
}

void CTypedText::Forget() {
    m_form.read = nullptr;
    m_keeping.StopDelayPost();
    __Keep(Json());
}

} // namespace Varnu
