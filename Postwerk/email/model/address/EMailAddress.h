#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "Postwerk/email/model/Forward.h"

#include <string>

namespace Varnu::PluginNS {

// One correspondent's address, with its names and counters. UI thread.
class CEMailAddress : public CBaseContextObject {
public:
    using row_t = boost::shared_ptr<EMailNS::CEMailPureAddressBean>;

    static boost::shared_ptr<CEMailAddress> CreateNew(const row_t& row);
    explicit CEMailAddress(const row_t& row);

    int GetRecordId() const; // 0 until its row is stored
    const std::string& GetEMail() const;
    std::string GetName() const; // of a list, without who has written there
    std::string GetMemo() const;
    std::string GetDisplayName() const;     // the name, or else what stands before the at sign
    std::string GetDisplayFullName() const; // Name<address>
    int GetUnreadCount() const;
    int GetGroupId() const; // the record id of its category
    bool IsHidden() const;
    unsigned int GetLatestEMailTime() const;
    int GetLatestEMailId() const;
    int GetLatestTick() const;
    int GetUserId() const;
    int GetDp() const;
    bool IsContain(const std::string& text) const; // in address or name, whatever the case

    // These reach the store, through the writer.
    void ChangeAddressType(int groupId);
    void SetHidden(bool hidden);
    void Update();

    // These change the object only, until Update.
    void SetName(const std::string& name);
    void SetMemo(const std::string& memo);
    void SetLatestTick(int tick);
    void SetUserId(int userId);

    void Reload(); // an address that is gone keeps its last row
    void Reload(const row_t& row) { m_row = row; }

private:
    row_t m_row;
};

} // namespace Varnu::PluginNS
