#pragma once

#include "Postwerk/notify/MessageForm.h"

#include <boost/make_shared.hpp>

namespace Varnu::PluginNS {

// Says that something long is going on, until whoever opened it closes it. UI thread.
class CProcessingForm : public CMessageForm {
public:
    CProcessingForm() : CMessageForm("processing_form.xml") {}
};

class IProcessingFormAction {
public:
    static boost::shared_ptr<CProcessingForm> ShowMsg(const std::wstring& text) {
        const auto form = boost::make_shared<CProcessingForm>();
        form->ShowText(text);
        return form;
    }
};

} // namespace Varnu::PluginNS
