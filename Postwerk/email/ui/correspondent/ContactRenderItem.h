#pragma once

#include "Postwerk/email/model/Forward.h"

#include <cstdint>

// What the rows of the correspondent list stand for. UI thread.
namespace Varnu::PluginNS {

class CContactBaseRenderItem {
public:
    enum cell_type_t : int { cell_header, cell_address, cell_category };

    virtual ~CContactBaseRenderItem() = default;
    virtual unsigned int GetLatestEMailTime() = 0; // 0 without any mail
    virtual std::uint64_t GetId() const = 0;       // the same for all items of one address or category
    virtual int GetCellType() const = 0;
    virtual id_set_t GetAddressIds() const = 0;
};

using contact_item_ptr = boost::shared_ptr<CContactBaseRenderItem>;

class CContactAddressRenderItem : public CContactBaseRenderItem {
public:
    explicit CContactAddressRenderItem(const boost::shared_ptr<CEMailAddress>& address, bool vip = false)
        : address(address)
        , vip(vip) {}

    unsigned int GetLatestEMailTime() override;
    std::uint64_t GetId() const override { return reinterpret_cast<std::uintptr_t>(address.get()); }
    int GetCellType() const override { return cell_address; }
    id_set_t GetAddressIds() const override;

    const boost::shared_ptr<CEMailAddress> address; // never null
    const bool vip;
};

class CContactGroupRenderItem : public CContactBaseRenderItem {
public:
    explicit CContactGroupRenderItem(const boost::shared_ptr<CEMailContactGroup>& category)
        : category(category) {}

    unsigned int GetLatestEMailTime() override;
    std::uint64_t GetId() const override { return reinterpret_cast<std::uintptr_t>(category.get()); }
    int GetCellType() const override { return cell_category; }
    id_set_t GetAddressIds() const override;

    const boost::shared_ptr<CEMailContactGroup> category; // never null
};

} // namespace Varnu::PluginNS
