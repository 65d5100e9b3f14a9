#pragma once

#include <boost/shared_ptr.hpp>

#include <cstdint>
#include <string>
#include <vector>

// The rows of the address book's list. UTF-8, UI thread.
namespace Varnu::UI::AddrBook::Cell {

enum cell_type_t : int { cell_person, cell_label, cell_section, cell_customized_section, cell_loading };

class IBaseBuddyInfoItem {
public:
    virtual ~IBaseBuddyInfoItem() = default;

    virtual int GetCellType() const = 0;
    std::uintptr_t GetId() const { return reinterpret_cast<std::uintptr_t>(this); }
    int GetItemId() const { return m_itemId; } // the person's or the label's

    const std::string& GetTitle() const { return m_title; }
    void SetTitle(const std::string& title) { m_title = title; }
    const std::vector<std::string>& GetAddressList() const { return m_addresses; }
    const std::string& GetFirstAddress() const; // or an empty one
    void SetAddressList(const std::vector<std::string>& addresses) { m_addresses = addresses; }
    int GetCategoryId() const { return m_categoryId; } // of the section that shows it
    void SetCategoryId(int id) { m_categoryId = id; }

    // Whether each word stands in the title or in an address, in whatever case. False for no words.
    bool Filter(const std::vector<std::string>& words) const;

protected:
    IBaseBuddyInfoItem(int itemId, std::string title, std::vector<std::string> addresses)
        : m_itemId(itemId)
        , m_title(std::move(title))
        , m_addresses(std::move(addresses)) {}

private:
    const int m_itemId;
    std::string m_title;
    std::vector<std::string> m_addresses;
    int m_categoryId = 0;
};

class CAddressInfoItem : public IBaseBuddyInfoItem {
public:
    CAddressInfoItem(const std::string& name, const std::vector<std::string>& addresses, int personId)
        : IBaseBuddyInfoItem(personId, name, addresses) {}
    int GetCellType() const override { return cell_person; }
};

class CLabelInfoItem : public IBaseBuddyInfoItem {
public:
    CLabelInfoItem(int labelId, const std::vector<std::string>& addresses, const std::string& title)
        : IBaseBuddyInfoItem(labelId, title, addresses) {}
    int GetCellType() const override { return cell_label; }
};

} // namespace Varnu::UI::AddrBook::Cell

namespace Varnu::UI {
using buddy_item_ptr = boost::shared_ptr<AddrBook::Cell::IBaseBuddyInfoItem>;
}
