#pragma once

#include <set>
#include <string>
#include <string_view>

namespace Quote {

// Judges the addresses in one mail. Each operation gives what may be written in the place of an address, or
// nothing.
class Addresses {
public:
    explicit Addresses(std::string mailId) : m_mailId(std::move(mailId)) {}

    static bool IsWeb(std::string_view address);
    // Forgets the base of the page before, which somebody else may have written.
    void BeginPage() { m_base.clear(); }
    // Of a page, to which its other addresses may be relative. The first one counts.
    void SetBase(std::string_view address);

    std::string Link(std::string_view address) const;
    // A part's address gets the mail's id, so that no mail can name the part of another.
    std::string Picture(std::string_view address);

    const std::set<std::string>& GetContentIds() const { return m_contentIds; }

private:
    std::string FromBase(std::string_view address) const; // empty unless it is relative to one

    const std::string m_mailId;
    std::string m_base;
    std::set<std::string> m_contentIds;
};

} // namespace Quote
