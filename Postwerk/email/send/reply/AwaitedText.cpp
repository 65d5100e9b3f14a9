/*
 * Writes and reads back a mark, an empty div whose attributes hold the awaited mail's id, a note
 * to show and whether to greet by name.
 */
#include "Postwerk/email/send/reply/AwaitedText.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/format/HtmlTextHelper.h"

#include <cstdlib>

namespace Varnu::PluginNS::AwaitedText {
namespace {

// No text of a mail can look like it, as its brackets and quotation marks are escaped.
constexpr std::string_view kStart = R"(<div class="-qZt-awaited-text" data-mail=")";
// The leading space parts it from the attribute before.
constexpr std::string_view kGreets = R"( data-greets="")";

std::string Mark(int mailId, const char* textId, std::string_view attribute = "") {
    const std::string note = CCodecConvertHelper::UnicodeToUtf8(LangUtils::GetMText(textId));
    return std::string(kStart) + std::to_string(mailId) + "\"" + std::string(attribute) + R"( data-note=")" +
           HtmlTextHelper::Escape(note) + R"(" contenteditable="false"></div>)";
}

} // namespace

std::string MarkFor(int mailId, bool greets) {
    return Mark(mailId, "The text of this mail is being downloaded", greets ? kGreets : "");
}

std::string MarkForLost(int mailId) {
    // The minus sign alone tells a lost mail from an awaited one.
    return Mark(-mailId, "This mail was deleted before its text was downloaded");
}

int FindMailId(const std::string& draft) {
    const auto start = draft.find(kStart);
    // Reads the first mark only; atoi stops at the closing quotation mark, so data-mail="-42"
    // gives -42.
    return start == draft.npos ? 0 : std::atoi(draft.c_str() + start + kStart.size());
}

bool Greets(const std::string& draft) {
    // Without a mark this is the draft's end, as substr would throw for npos. The search stays
    // within the tag.
    const auto start = std::min(draft.find(kStart), draft.size());
    return draft.substr(start, draft.find('>', start) - start).find(kGreets) != draft.npos;
}

} // namespace Varnu::PluginNS::AwaitedText
