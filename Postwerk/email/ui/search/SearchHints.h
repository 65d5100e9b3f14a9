#pragma once

#include <boost/shared_ptr.hpp>

#include <string>
#include <vector>

namespace Varnu {
class CEMailContext;
}

namespace Varnu::UI {

// A token that the search field offers for what is typed.
struct hintForm {
    enum view_t : int { category = 1, address };

    view_t viewType;
    std::wstring label;
    int tokenType;
    std::wstring tokenText;
};

// The text as each kind of token that the shown page knows, with addresses from recent mail. UI thread.
std::vector<hintForm> BuildSearchHints(const boost::shared_ptr<CEMailContext>& context,
                                       const std::wstring& text);

// The first few of `recent` that are among the candidates, in alphabetical order.
std::vector<std::string> PickSuggestions(const std::vector<std::string>& recent,
                                         std::vector<std::string> candidates);

} // namespace Varnu::UI
