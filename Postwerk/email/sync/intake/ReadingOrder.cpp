/*
 * Walks a mail's part tree depth first and sorts its leaves into those shown and those that repeat
 * them in another form. FindReadingOrder handles containers and leaves and hands alternatives to
 * ChooseForm, which calls it again for each form and keeps one. Leaves that fit neither list are
 * left out of the result.
 */
#include "Postwerk/email/sync/intake/ReadingOrder.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "Postwerk/email/protocol/EMailRecords.h"
#include "Postwerk/helper/MimeUtils.h"

#include <algorithm>

namespace Varnu::PluginNS {

namespace {

using parts_t = readingOrder_t::parts_t;

std::string TypeOf(const boost::shared_ptr<IEMailContentPart>& part) {
    return AsciiText::Lower(part->GetMIMEType());
}

void Append(parts_t& list, const parts_t& more) {
    list.insert(list.end(), more.begin(), more.end());
}

// The last form with HTML, or else the last with any text: the best one stands last, unless it is empty.
readingOrder_t ChooseForm(const parts_t& forms) {
    std::vector<readingOrder_t> readings;
    std::ranges::transform(forms, std::back_inserter(readings), FindReadingOrder);
    auto chosen = readings.rend();
    // Four passes, each from the last form back: HTML of at least 3 bytes, HTML of any length,
    // then the same for plain text. With HTML forms of 900 and 2 bytes, the first is chosen.
    for (const std::string& type : {kMimeHtmlString, kMimeTextString})
        for (const int shortest : {3, 0}) // bytes: a line's end says nothing
            if (chosen == readings.rend())
                chosen = std::find_if(readings.rbegin(), readings.rend(), [&](const readingOrder_t& reading) {
                    return std::ranges::any_of(reading.shown, [&](const auto& part) {
                        return TypeOf(part) == type && part->GetLength() >= shortest;
                    });
                });
    if (chosen == readings.rend())
        return {};
    readingOrder_t result = *chosen;
    for (const readingOrder_t& other : readings) {
        // Compares addresses within readings, so that vector must not change once chosen is set.
        // Pictures of the other forms are dropped, as they don't repeat a text.
        if (&other != &*chosen)
            std::ranges::copy_if(other.shown, std::back_inserter(result.otherForms),
                                 [](const auto& part) { return !MimeUtils::IsImage(TypeOf(part)); });
    }
    return result;
}

} // namespace

readingOrder_t FindReadingOrder(const boost::shared_ptr<IEMailContentPart>& root) {
    const std::string type = TypeOf(root);
    const parts_t children = root->GetChildren();
    if (type == "multipart/alternative")
        return ChooseForm(children);
    readingOrder_t result;
    // Only the first child is followed; its siblings land in neither list.
    if (type == "multipart/related") // the first shows the others
        return children.empty() ? result : FindReadingOrder(children.front());
    if (type.starts_with("multipart/")) {
        for (const auto& child : children) {
            const readingOrder_t more = FindReadingOrder(child);
            Append(result.shown, more.shown);
            Append(result.otherForms, more.otherForms);
        }
        return result;
    }
    // A text with a file name, or marked as an attachment, is a file and not shown. A picture is
    // shown only if it is inline.
    const bool isText = type == kMimeTextString || type == kMimeHtmlString;
    if (isText
            ? root->GetFileName().empty() && !root->IsAttachment()
            : MimeUtils::IsImage(type) && MimeUtils::IsPicture(root->GetFileName(), type) && root->IsInline())
        result.shown.push_back(root);
    return result;
}

} // namespace Varnu::PluginNS
