#pragma once

#include <boost/shared_ptr.hpp>

#include <string>
#include <vector>

namespace Varnu {
class CEMailContext;
}

namespace Varnu::UI {

enum icon_mask_t {
    icon_tips = 1,
    icon_warning,
    icon_question,
    icon_error,
    icon_sucessfully,
    icon_receive,
};

// Tells the person about mail through the desktop's notifications. UI thread.
class ITrayMessageManager {
public:
    using context_ptr = boost::shared_ptr<CEMailContext>;

    virtual ~ITrayMessageManager() = default;
    virtual void ShowMessage(const std::wstring& text) = 0;
    virtual void ShowMessage(const std::wstring& text, const std::wstring& subtitle, int, icon_mask_t icon,
                             int) = 0;
    // A click opens the mail, or the program when there are several.
    virtual void ShowNewEMailMessage(context_ptr context, const std::vector<int>& mailIds) = 0;
    // A later message with the same id takes the place of the earlier one.
    virtual void ShowSendErrMessage(context_ptr context, const std::wstring& text, icon_mask_t icon,
                                    const std::string& id) = 0;

    // The program doesn't call what follows.

    // These two are no news to anybody: they show nothing.
    virtual void ShowProgressMessage(context_ptr context, int, const std::string&) = 0;
    virtual void ShowICalSendErrMessage(context_ptr context, const std::wstring& text, icon_mask_t icon,
                                        const std::string& id) = 0;
};

} // namespace Varnu::UI

namespace G {
Varnu::UI::ITrayMessageManager* TrayMessageManager();
} // namespace G
