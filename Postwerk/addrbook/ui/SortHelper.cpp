/*
 * Orders persons, addresses and labels for the lists: by name without regard to ASCII case, then
 * by address or label id, so that equal names keep a definite order.
 */
#include "Postwerk/addrbook/ui/SortHelper.h"

#include "DllUIWrapper/helper/AsciiText.h"

namespace Varnu::UI {

int CSortHelper::CompareName(const std::string& a, const std::string& b) {
    const char *left = a.c_str(), *right = b.c_str();
    // Checking left for its end is enough: while the letters match, right hasn't ended either.
    // "Ann" against "anna" stops after three letters with 0 against 'a' and gives -1.
    for (; *left && AsciiText::Lower(*left) == AsciiText::Lower(*right); ++left)
        ++right;
    // Unsigned, so that the bytes of UTF-8 letters beyond ASCII sort after ASCII instead of being
    // negative.
    const unsigned char x = AsciiText::Lower(*left), y = AsciiText::Lower(*right);
    return (x > y) - (x < y);
}

bool CSortHelper::CompareBuddyInfoItem(const buddy_item_ptr& a, const buddy_item_ptr& b) {
    const int order = CompareName(a->GetTitle(), b->GetTitle());
    return order ? order < 0 : __CompareAddress(a->GetFirstAddress(), b->GetFirstAddress());
}

bool CSortHelper::CompareContactsItem(const PluginNS::CContactsItem::ptr& a,
                                      const PluginNS::CContactsItem::ptr& b) {
    if (a->addressInfo && b->addressInfo) {
        const auto &x = *a->addressInfo, &y = *b->addressInfo;
        const int order =
            CompareName(x.nickName.empty() ? x.name : x.nickName, y.nickName.empty() ? y.name : y.nickName);
        return order ? order < 0 : __CompareAddress(x.address, y.address);
    }
    if (a->labelInfo && b->labelInfo) {
        const int order = CompareName(a->labelInfo->title, b->labelInfo->title);
        return order ? order < 0 : a->labelInfo->labelId < b->labelInfo->labelId;
    }
    // Of an address and a label the address comes first.
    return bool(a->addressInfo);
}

} // namespace Varnu::UI
