#pragma once

#include <boost/shared_ptr.hpp>

#include <string>

namespace Varnu::UI {

// The one window that shows how far the picking up of contacts from the mail has come. UI thread.
class IAddrBookPickupCntctsFormAction {
public:
    static constexpr int kPause = 1000; // milliseconds for which a text stays

    static boost::shared_ptr<IAddrBookPickupCntctsFormAction> CreateOrGet(); // not yet shown
    static boost::shared_ptr<IAddrBookPickupCntctsFormAction> GetIfOpen();

    virtual void ShowForm() = 0;
    virtual void UpdateUI(const std::wstring& text, int percent) = 0;
    virtual void CloseForm() = 0;

protected:
    ~IAddrBookPickupCntctsFormAction() = default;
};

} // namespace Varnu::UI
