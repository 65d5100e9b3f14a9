#pragma once

#include "DllUIWrapper/helper/SingletonSupport.h"

#include <map>
#include <mutex>
#include <string>

namespace Varnu::PluginNS {

// The texts of the templates in "tpl.fs": in the person's language, else in English, else empty. A text that
// was found stays as it is while the program runs. Any thread.
class CEMailTplManager : public CSingletonSupportT<CEMailTplManager> {
public:
    const std::string& GetCalendarTpl() { return __Get("cal_render.tpl"); }
    const std::string& GetEMailEditTpl() { return __Get("edit_render.tpl"); }
    const std::string& GetEMailFwdEditTpl() { return __Get("fwd_edit_render.tpl"); }
    const std::string& GetEMailEmptyEditTpl() { return __Get("empty_edit.tpl"); }
    const std::string& GetDraftEditTpl() { return __Get("draft_edit.tpl"); }
    const std::string& GetOneEMailPrintTpl() { return __Get("print_email.tpl"); }
    const std::string& GetInviteEMailTpl() { return __Get("invite_user.tpl"); }

    // The program doesn't call what follows.
    const std::string& GetEMailRenderTpl() { return __Get("email_render.tpl"); }
    const std::string& GetCalendarReplyTpl() { return __Get("calendar_reply.tpl"); }
    const std::string& GetOneEMailTpl() { return __Get("single_email_render.tpl"); }
    const std::string& GetEmlRenderTpl() { return __Get("eml_render.tpl"); }

private:
    const std::string& __Get(const std::string& name);
    static std::string __GetByName(const std::string& name);
    static std::string __GetByName(const std::string& language, const std::string& name);

    std::mutex m_mutex;
    std::map<std::string, std::string> m_texts;
};

} // namespace Varnu::PluginNS
