#include "DllUIWrapper/helper/NotifyItem.h"
#include "DllUIWrapper/helper/DbChangeInfo.h"

#include <gtest/gtest.h>

#include <boost/make_shared.hpp>

using Varnu::UI::CNotifyItemT;
using Varnu::UI::CTypedNotifyWrapper;

namespace {

struct Hub {
    NOTIFY_ITEM(onRenamed, void(std::string, int));
    CNotifyItemT<void()> unnamed;
};

TEST(NotifyItem, CallsInOrderWhoeverIsStillSubscribed) {
    Hub hub;
    std::string heard;
    hub.onRenamed.Fire("nobody", 0);
    auto first = hub.onRenamed.Add([&](std::string name, int) { heard += "1" + name; });
    auto second = hub.onRenamed.Add([&](std::string, int count) { heard += std::to_string(count); });
    hub.onRenamed.Fire("a", 2);
    EXPECT_EQ(heard, "1a2");

    heard.clear();
    first = hub.onRenamed.Add([&](std::string, int) { heard += "3"; });
    hub.onRenamed.Fire("a", 2);
    EXPECT_EQ(heard, "23");

    heard.clear();
    { const CTypedNotifyWrapper moved = std::move(second); }
    EXPECT_FALSE(second.IsConnected());
    EXPECT_TRUE(first.IsConnected());
    hub.onRenamed.Fire("a", 2);
    EXPECT_EQ(heard, "3");
}

TEST(NotifyItem, CallbackAddedWhileFiringIsCalledFromTheNextTimeOn) {
    CNotifyItemT<void()> item;
    int calls = 0;
    CTypedNotifyWrapper added;
    const auto adding = item.Add([&] { added = item.Add([&] { ++calls; }); });
    item.Fire();
    EXPECT_EQ(calls, 0);
    item.Fire();
    EXPECT_EQ(calls, 0) << "replaced before its turn";
    EXPECT_TRUE(added.IsConnected());
}

TEST(NotifyItem, WrapperMayOutliveItsItem) {
    CTypedNotifyWrapper wrapper;
    {
        CNotifyItemT<void()> item;
        wrapper = item.Add([] {});
    }
    EXPECT_FALSE(wrapper.IsConnected());
}

TEST(NotifyItem, KnowsItsMemberName) {
    Hub hub;
    CNotifyItemT<void(std::string, int)>& named = hub.onRenamed;
    EXPECT_EQ(named.GetName(), "onRenamed");
    EXPECT_EQ(hub.unnamed.GetName(), "");
}

TEST(NotifyItem, DerivedChangeRecordIsFiredAsItsBase) {
    CNotifyItemT<void(boost::shared_ptr<DbChangeInfo_t>)> item;
    const auto record = boost::make_shared<DbChangeInfoAndEMailSetInfo_t>();
    record->emailIdSet = {7};
    std::unordered_set<int> mails;
    const auto subscription = item.Add([&](boost::shared_ptr<DbChangeInfo_t> info) {
        mails = boost::dynamic_pointer_cast<DbChangeInfoAndEMailSetInfo_t>(info)->emailIdSet;
    });
    item.Fire(record);
    EXPECT_EQ(mails, record->emailIdSet);
}

} // namespace
