/*
 * Keeps two first-in, first-out queues of prepared answers, one for message boxes and one for file
 * panels, and a record of the texts said.
 */
#include "platform/viewkit/dialog/Answers.h"

#include <deque>
#include <utility>

namespace Viewkit::Answers {
namespace {

constexpr std::size_t kMostTexts = 100;

std::deque<int> s_messageBoxes;
std::deque<std::vector<std::wstring>> s_filePanels;
std::vector<std::wstring> s_said;

template <class Answer>
std::optional<Answer> Next(std::deque<Answer>& answers) {
    // Nullopt tells the caller to ask the person. An empty list of paths is still an answer: the
    // file panel reports it as cancelled.
    if (answers.empty())
        return std::nullopt;
    Answer answer = std::move(answers.front());
    answers.pop_front();
    return answer;
}

} // namespace

void AddMessageBox(int answer) {
    s_messageBoxes.push_back(answer);
}

std::optional<int> NextMessageBox() {
    return Next(s_messageBoxes);
}

void AddFilePanel(std::vector<std::wstring> paths) {
    s_filePanels.push_back(std::move(paths));
}

std::optional<std::vector<std::wstring>> NextFilePanel() {
    return Next(s_filePanels);
}

void Said(const std::wstring& text) {
    // From the hundredth text on, new ones are dropped until TakeSaid or Forget empties the
    // record.
    if (s_said.size() < kMostTexts)
        s_said.push_back(text);
}

std::vector<std::wstring> TakeSaid() {
    return std::exchange(s_said, {});
}

void Forget() {
    s_messageBoxes.clear();
    s_filePanels.clear();
    s_said.clear();
}

} // namespace Viewkit::Answers
