/*
 * Holds the status texts for a move, a move to the trash and a lasting deletion as compile-time
 * constants; MoveActions.cpp picks a set by the target and passes its texts through
 * LangUtils::GetMText before showing them.
 */
#pragma once

namespace Varnu::PluginNS {

// The texts that accompany an action, by their ids.
struct action_texts_t {
    const char *start, *success, *failure;
};

constexpr action_texts_t kMoveTexts{"Start Move email to Folder......", "Move email to Folder Success",
                                    "Move email to Folder Error"};
constexpr action_texts_t kTrashTexts{"Start delete email...", "Delete email success...",
                                     "Delete email error..."};
constexpr action_texts_t kDeleteTexts{"Start permanently delete email...",
                                      "Permanently delete email success...",
                                      "Permanently Delete email error..."};

} // namespace Varnu::PluginNS
