#include "Postwerk/helper/TypedText.h"

#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/helper/format/WideText.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/context/PathManager.h"
#include "Postwerk/helper/Questions.h"
#include "Postwerk/notify/GlobalNotificationManager.h"
#include "platform/json11/ParseOrNull.h"

namespace Varnu {

using json11::Json;

namespace {

// Empty once the account has stopped.
std::string PathFor(const boost::shared_ptr<CEMailContext>& context) {
    const auto services = context ? context->AppRes() : nullptr;
    return services ? Utf8(services->PathManager()->GetFileInPrivateFolder("typed.json")) : "";
}

} // namespace

void CTypedText::Attach(const boost::shared_ptr<CEMailContext>& context, const std::string& key,
                        const form_t& form) {
    constexpr int kInterval = 20'000;
    m_context = context;
    m_key = key;
    m_form = form;
    m_stored = m_form.read();
    m_kept = Find(m_context, m_key);
    if (m_kept["over"] == m_stored)
        m_form.write(m_kept["typed"]);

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

void CTypedText::__KeepNow() {
    m_keeping.Restart([this] { __KeepNow(); });
    __Keep(__IsChanged() ? Json::object{{"over", m_stored}, {"typed", m_form.read()}} : Json());
}

void CTypedText::__Keep(const Json& text) {
    if (text != m_kept && Keep(m_context, m_key, text))
        m_kept = text;
}

Json CTypedText::Find(const boost::shared_ptr<CEMailContext>& context, const std::string& key) {
    return json11::ParseOrNull(FileContentHelper::Load(PathFor(context)))[key];
}

bool CTypedText::Keep(const boost::shared_ptr<CEMailContext>& context, const std::string& key,
                      const Json& text) {
    const std::string path = PathFor(context);
    Json::object all = json11::ParseOrNull(FileContentHelper::Load(path)).object_items();
    const Json former = std::exchange(all[key], text);
    if (text.is_null())
        all.erase(key);
    return former == text || (!path.empty() && FileContentHelper::Save(path, Json(all).dump()));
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
