/*
 * Shows one calendar entry as a page in a browser window, closes that window and calls a script in
 * it. All three functions find the window by the number that WindowId makes of the entry's id,
 * together with the context.
 */
#include "Postwerk/calendar/ui/EventForm.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/format/ScriptTextHelper.h"
#include "DllUIWrapper/helper/format/WebURLEncoder.h"
#include "Postwerk/email/ui/reading/SimpleChromeForm.h"
#include "Postwerk/helper/ProgramLanguage.h"

namespace Varnu::UI {
namespace {

int WindowId(const std::string& eventId) {
    // The standard promises equal hashes for equal ids only within one run of the program, so the
    // number must not be stored. It may be negative.
    return int(std::hash<std::string>()(eventId));
}

} // namespace

void PopupEventForm(const boost::shared_ptr<CEMailContext>& context, const std::string& eventId,
                    const std::wstring& title) {
    const std::string url = "zorvan://render/event?eventId=" + CWebURLEncoder::Encode(eventId) +
                            "&locale=" + CWebURLEncoder::Encode(ProgramLanguage::Get());
    PluginNS::PopupChromeForm(context, WindowId(eventId), CCodecConvertHelper::Utf8ToUnicode(url), title);
}

void CloseEventForm(const boost::shared_ptr<CEMailContext>& context, const std::string& eventId) {
    PluginNS::CloseChromePopedForm(context, WindowId(eventId));
}

void NotifyEventChange(const boost::shared_ptr<CEMailContext>& context, const std::string& eventId) {
    PluginNS::CallChromeJS(context, WindowId(eventId),
                           R"(nativeBridge.eventInfoChanged('{"emailChanged": [)" +
                               CScriptTextHelper::Escape(eventId) + "]}');");
}

} // namespace Varnu::UI
