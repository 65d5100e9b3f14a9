#pragma once

#include "DllUIWrapper/controls/ImageView.h"
#include "DllUIWrapper/controls/TextView.h"
#include "DllUIWrapper/form/XmlForm.h"
#include "DllUIWrapper/helper/SingletonSupport.h"
#include "DllUIWrapper/platform/DelayPostProxy.h"

#include <deque>
#include <string>
#include <vector>

// Short texts that show in a corner of the screen and go by themselves. UI thread.
namespace Varnu::UI {

class ITraySmallPopupItem {
public:
    virtual ~ITraySmallPopupItem() = default;
    virtual std::wstring GetMessage() = 0; // when it is empty, the layout's own text shows
    virtual int GetDuration() = 0;         // in milliseconds; 0 is for ever
};

class CTraySmallTipsForm : public CXmlForm {
public:
    CTraySmallTipsForm() : CXmlForm("tray_small_tips_form.xml") {}

    void BuildUI() override;
    void _OnFormDestroy() override;
    void SetParam(const boost::shared_ptr<ITraySmallPopupItem>& item);

private:
    CTextView m_message;
    CImageView m_icon;
    CDelayPostProxy m_closing;
};

// Stacks the tips, at most four; the others wait.
class CTraySmallTipsManager : public CSingletonSupportT<CTraySmallTipsManager> {
public:
    void ShowMessage(const std::wstring& text = L"");
    void RemoveForm(CTraySmallTipsForm* form); // one that is destroyed
    const std::vector<CTraySmallTipsForm*>& GetFormList() const { return m_visible; }

private:
    void __Schedule();
    void __ArrangeFormList();

    std::deque<boost::shared_ptr<ITraySmallPopupItem>> m_waiting;
    std::vector<CTraySmallTipsForm*> m_visible;
};

} // namespace Varnu::UI
