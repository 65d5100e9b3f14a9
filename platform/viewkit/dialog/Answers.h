#pragma once

#include <optional>
#include <string>
#include <vector>

// Answers that tests give in advance, and what was said to the person.
namespace Viewkit::Answers {

void AddMessageBox(int answer);
std::optional<int> NextMessageBox();
void AddFilePanel(std::vector<std::wstring> paths);
std::optional<std::vector<std::wstring>> NextFilePanel();

void Said(const std::wstring& text);
std::vector<std::wstring> TakeSaid();

void Forget();

} // namespace Viewkit::Answers
