/*
 * Creates the kernel's data objects by name and checks who owns what through their reference
 * counts. Create wraps a new object in a smart pointer, and References reads its count at any
 * moment, so the tests can tell whether a container took, kept or gave back a reference. The
 * remaining checks concern what getters do with their output when an entry is empty or missing.
 */
#include "kernel/DataObjects.h"

#include <gtest/gtest.h>

#include <string>

namespace {

template <class T>
CMiniComPointerT<T> Create(const char* name) {
    CMiniComPointerT<T> object;
    // CreateCommonData hands over an object that already has one reference. Adopt takes that one
    // over without adding another, otherwise the count would start at 2. An unknown name leaves
    // the pointer empty.
    object.Adopt(dynamic_cast<T*>(CreateCommonData(name)));
    return object;
}

// Release returns the count that is left, so the pair reads it without changing it. The object
// must not be null.
long References(IMiniComBase* object) {
    object->AddRef();
    return object->Release();
}

TEST(DataObjects, AreMadeByTheirExactNameWithOneReference) {
    for (const char* name : {"IDllPlainList", "IDllList", "IDllStringA", "IDllStringW", "IDllBuffer",
                             "IDllStringMap", "IDllStringPlainMap"}) {
        const auto object = Create<IMiniComBase>(name);
        ASSERT_TRUE(object) << name;
        EXPECT_EQ(References(object.Get()), 1) << name;
        CMiniComPointerT<IMiniComBase> same;
        EXPECT_TRUE(object->QueryInterface(name, same.ReceiveVoid())) << name;
        EXPECT_EQ(same, object) << name;
        // A successful query adds a reference for the caller: one for object, one for same.
        EXPECT_EQ(References(object.Get()), 2) << name;
        EXPECT_FALSE(object->QueryInterface("IMiniComBase", same.ReceiveVoid())) << name;
    }
    for (const char* name : {"", "idlllist", "IDllListX", "IMiniStream"})
        EXPECT_EQ(CreateCommonData(name), nullptr) << name;
}

TEST(DataObjects, ListHoldsItsItemsAndEmptyEntries) {
    const auto list = Create<IDllList>("IDllList");
    const auto item = Create<IDllStringA>("IDllStringA");
    list->Add(item.Get());
    list->Add(nullptr);
    EXPECT_EQ(list->GetCount(), 2);
    // One reference belongs to the local pointer, the other to the list.
    EXPECT_EQ(References(item.Get()), 2);

    CMiniComPointerT<IDllStringA> got;
    EXPECT_TRUE(list->GetItem(0, got.ReceiveVoid()));
    EXPECT_EQ(got, item);
    // Any recognizable address will do. An empty entry counts as found, yet the output isn't
    // written, so a caller has to initialize it.
    void* untouched = &got;
    EXPECT_TRUE(list->GetItem(1, &untouched));
    EXPECT_EQ(untouched, &got);
}

TEST(DataObjects, TextAndBytesKeepInnerZeros) {
    const auto text = Create<IDllStringA>("IDllStringA");
    text->Set("ab\0cd", 5);
    EXPECT_EQ(text->GetLength(), 5);
    // Six bytes are compared to include the terminating zero behind the five that were set.
    EXPECT_EQ(std::string(text->GetCString(), 6), std::string("ab\0cd", 6));

    const auto buffer = Create<IDllBuffer>("IDllBuffer");
    EXPECT_EQ(buffer->GetData(), nullptr);
    buffer->Set("a\0b", 3);
    EXPECT_EQ(std::string(static_cast<const char*>(buffer->GetData()), buffer->GetLength()),
              std::string("a\0b", 3));
    buffer->Set(nullptr, 0);
    EXPECT_EQ(buffer->GetData(), nullptr);
}

TEST(DataObjects, MapReplacesReleasesAndListsKeysInByteOrder) {
    const auto map = Create<IDllStringMap>("IDllStringMap");
    const auto first = Create<IDllList>("IDllList"), second = Create<IDllList>("IDllList");
    map->Set("b", first.Get());
    map->Set("b", second.Get());
    map->Set("B", nullptr);
    map->Set("\xC3\xA9", nullptr);
    // Replacing "b" released the first list, so only the local pointer still holds it. The second
    // is held by the map as well.
    EXPECT_EQ(References(first.Get()), 1);
    EXPECT_EQ(References(second.Get()), 2);

    // Starts out filled, so that the check below proves that a stored null empties the pointer.
    CMiniComPointerT<IMiniComBase> value = first.Get();
    EXPECT_TRUE(map->IsExists("B"));
    EXPECT_TRUE(map->GetValue("B", value.Receive()));
    EXPECT_FALSE(value);
    EXPECT_FALSE(map->GetValue("c", value.Receive()));
    EXPECT_TRUE(map->GetValue("b", value.Receive()));
    EXPECT_EQ(value.Get(), second.Get());

    CMiniComPointerT<IDllList> keys;
    ASSERT_TRUE(map->GetKeyList(keys.Receive()));
    std::string listed;
    for (int i = 0; i < keys->GetCount(); ++i) {
        CMiniComPointerT<IDllStringA> key;
        keys->GetItem(i, key.ReceiveVoid());
        // The key list holds one reference and the local pointer the other.
        EXPECT_EQ(References(key.Get()), 2);
        listed += key->GetCString();
    }
    // The bytes are compared as unsigned: 0x42, 0x62, 0xC3. As signed chars, the last key would
    // come first.
    EXPECT_EQ(listed, "Bb\xC3\xA9");

    EXPECT_FALSE(map->Remove("c"));
    EXPECT_TRUE(map->Remove("B"));
    EXPECT_EQ(map->GetCount(), 2);
}

TEST(DataObjects, PlainMapKeepsBarePointers) {
    const auto map = Create<IDllStringPlainMap>("IDllStringPlainMap");
    int target = 0;
    map->Set("a", &target);
    void* value = nullptr;
    EXPECT_TRUE(map->GetValue("a", &value));
    EXPECT_EQ(value, &target);
    // A miss leaves the output alone, so it still holds the address from the call before.
    EXPECT_FALSE(map->GetValue("b", &value));
    EXPECT_EQ(value, &target);
}

} // namespace
