#pragma once

#include <functional>
#include <string>

// Small dialogs that ask for the name of a section, and store nothing. UI thread.
namespace Varnu::UI::ContactLabelAction {

using done_t =
    std::function<void(const std::wstring& name, int)>; // only when it is confirmed; the number is 0

void CreateNewContactGroup(const done_t& done);
// The answer is trimmed, not empty, and not the old name.
void EditContactGroupName(int groupId, const std::wstring& name, const done_t& done);

} // namespace Varnu::UI::ContactLabelAction
