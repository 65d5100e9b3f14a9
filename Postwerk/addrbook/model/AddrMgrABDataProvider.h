#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"

#include <string>
#include <vector>

namespace Varnu::Data {

// What the mail knows of an address. UTF-8.
struct abAddrInfo {
    std::string address;
    std::string name;
    std::string memo;
};

// The addresses of an account's mail that deserve to be contacts, in lower case. UI thread.
class IAddrMgrABDataProvider : public CBaseContextObject {
public:
    using list_t = std::vector<boost::shared_ptr<abAddrInfo>>;

    using CBaseContextObject::CBaseContextObject;

    list_t GetVIPAddressList() const;
    list_t GetMyBuddiesAddressList() const; // those that were written to and have written

    // The program doesn't call what follows.
    list_t GetCustomizedCategories() const { return {}; }
};

} // namespace Varnu::Data
