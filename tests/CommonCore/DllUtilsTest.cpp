#include "DllUIWrapper/helper/DllUtils.h"
#include "DllUIWrapper/helper/ExtcoreLibHelper.h"

#include <gtest/gtest.h>

using namespace Varnu::DllUtils;

namespace {

long References(IMiniComBase* object) {
    object->AddRef();
    return object->Release();
}

TEST(ExtcoreLibHelper, MakesTypedObjectsOrNothing) {
    const auto list = ExtcoreLibHelper::CreateIDllList();
    ASSERT_TRUE(list);
    EXPECT_EQ(References(list.Get()), 1);
    EXPECT_FALSE(ExtcoreLibHelper::CreateDataT<IDllStringA>("IDllList"));
    EXPECT_FALSE(ExtcoreLibHelper::CreateDataT<IDllList>("unknown"));
}

TEST(DllUtils, ListsKeepOrderAndTheirElementsOnlyReference) {
    CMiniComPointerT<IDllList> list;
    StringListToDllList({"b", "a", "b"}, list.Receive());
    EXPECT_EQ(References(list.Get()), 1);
    CMiniComPointerT<IDllStringA> element;
    list->GetItem(0, element.ReceiveVoid());
    EXPECT_EQ(References(element.Get()), 2);

    std::vector<std::string> texts{"before"};
    DllListToStringList(list.Get(), texts);
    DllListToStringList(nullptr, texts);
    EXPECT_EQ(texts, (std::vector<std::string>{"before", "b", "a", "b"}));
    std::set<std::string> set;
    DllListToStringSet(list.Get(), set);
    EXPECT_EQ(set, (std::set<std::string>{"a", "b"}));

    WStringListToDllList({L"\U0001F600", L""}, list.Receive());
    std::vector<std::wstring> wide;
    DllListToWStringList(list.Get(), wide);
    EXPECT_EQ(wide, (std::vector<std::wstring>{L"\U0001F600", L""}));
}

TEST(DllUtils, MapComesBackWithValuesCutAtAnInnerZero) {
    CMiniComPointerT<IDllStringMap> map;
    SSMapToDllStringMap({{"a", "1"}, {"b", std::string("2\0x", 3)}, {"c", ""}}, map.Receive());
    map->Set("null", nullptr);
    map->Set("list", ExtcoreLibHelper::CreateIDllList().Get());
    std::map<std::string, std::string> values{{"a", "old"}, {"z", "kept"}};
    DllStringMapToSSMap(map.Get(), values);
    DllStringMapToSSMap(nullptr, values);
    EXPECT_EQ(values, (std::map<std::string, std::string>{{"a", "1"}, {"b", "2"}, {"c", ""}, {"z", "kept"}}));
}

TEST(DllUtils, BuffersKeepEveryByte) {
    CMiniComPointerT<IDllBuffer> buffer;
    StringToDllBuffer("", buffer.Receive());
    EXPECT_EQ(buffer->GetData(), nullptr);
    CMiniComPointerT<IDllList> list;
    BufferListToDllList({std::string("\0\xFF\0", 3)}, list.Receive());
    list->GetItem(0, buffer.ReceiveVoid());
    ASSERT_EQ(buffer->GetLength(), 3);
    EXPECT_EQ(static_cast<const unsigned char*>(buffer->GetData())[1], 0xFF);
}

} // namespace
