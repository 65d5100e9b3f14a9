#pragma once

#include "Postwerk/email/ui/search/SearchHints.h"

#include <optional>

namespace Varnu::UI {

class ITokenEditViewAction;

// The hints under the search field; there is one such pop-up at most. It leaves the keyboard to the field. UI
// thread.
class IEMailSearchHintFormAction {
public:
    static void ShowOrUpdateFor(const boost::shared_ptr<CEMailContext>& context,
                                const boost::shared_ptr<ITokenEditViewAction>& field,
                                const std::wstring& text);
    static void HideForm();
    static void MoveSelectedItem(bool down);
    static std::optional<hintForm> GetSelectedItem();
};

} // namespace Varnu::UI
