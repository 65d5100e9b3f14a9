#include "kernel/DataObjects.h"

#include <cstring>
#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace {

// A data object answers the one interface name that it is made by.
template <class Impl, class Interface>
class CDataObjectT : public CBaseMiniComImplT<Impl, Interface> {
public:
    bool InternalQueryInterface(const char* interfaceName, void** out) {
        if (std::strcmp(interfaceName, Impl::name) != 0)
            return false;
        this->AddRef();
        *out = static_cast<Interface*>(this);
        return true;
    }
};

class CDllPlainListImpl : public CDataObjectT<CDllPlainListImpl, IDllPlainList> {
public:
    static constexpr const char* name = "IDllPlainList";

    void Add(void* item) override { m_items.push_back(item); }
    int GetCount() override { return int(m_items.size()); }
    void* GetItem(int index) override { return m_items[index]; }

private:
    std::vector<void*> m_items;
};

class CDllListImpl : public CDataObjectT<CDllListImpl, IDllList> {
public:
    static constexpr const char* name = "IDllList";

    void Add(IMiniComBase* item) override { m_items.emplace_back(item); }
    int GetCount() override { return int(m_items.size()); }
    bool GetItem(int index, void** out) override {
        if (auto item = m_items[index])
            *out = item.Detach();
        return true;
    }

private:
    std::vector<CMiniComPointerT<IMiniComBase>> m_items;
};

template <class Impl, class Interface, class Char>
class CDllStringT : public CDataObjectT<Impl, Interface> {
public:
    const Char* GetCString() override { return m_text.c_str(); }
    void Set(const Char* text, int length) override { m_text.assign(text, length); }
    int GetLength() override { return int(m_text.size()); }

private:
    std::basic_string<Char> m_text;
};

class CDllStringAImpl : public CDllStringT<CDllStringAImpl, IDllStringA, char> {
public:
    static constexpr const char* name = "IDllStringA";
};

class CDllStringWImpl : public CDllStringT<CDllStringWImpl, IDllStringW, wchar_t> {
public:
    static constexpr const char* name = "IDllStringW";
};

class CDllBufferImpl : public CDataObjectT<CDllBufferImpl, IDllBuffer> {
public:
    static constexpr const char* name = "IDllBuffer";

    const void* GetData() override { return m_bytes.empty() ? nullptr : m_bytes.data(); }
    void Set(const void* data, int length) override {
        const auto* bytes = static_cast<const unsigned char*>(data);
        m_bytes.assign(bytes, bytes + length);
    }
    int GetLength() override { return int(m_bytes.size()); }

private:
    std::vector<unsigned char> m_bytes;
};

// What the two maps share. Stored is what the map keeps for a value that is passed as a Value*.
template <class Impl, class Interface, class Value, class Stored>
class CDllMapT : public CDataObjectT<Impl, Interface> {
public:
    bool IsExists(const char* key) override { return m_values.contains(key); }

    bool GetValue(const char* key, Value** out) override {
        const auto found = m_values.find(key);
        if (found == m_values.end())
            return false;
        *out = Impl::HandOut(found->second);
        return true;
    }

    bool GetKeyList(IDllList** out) override {
        CMiniComPointerT<IDllList> keys = new CDllListImpl;
        for (const auto& [key, value] : m_values) {
            CMiniComPointerT<IDllStringA> text = new CDllStringAImpl;
            text->Set(key.data(), int(key.size()));
            keys->Add(text.Get());
        }
        *out = keys.Detach();
        return true;
    }

    int GetCount() override { return int(m_values.size()); }

    bool Set(const char* key, Value* value) override {
        m_values[key] = value;
        return true;
    }

    bool Remove(const char* key) override { return m_values.erase(key) > 0; }

private:
    std::map<std::string, Stored> m_values;
};

class CDllStringMapImpl
    : public CDllMapT<CDllStringMapImpl, IDllStringMap, IMiniComBase, CMiniComPointerT<IMiniComBase>> {
public:
    static constexpr const char* name = "IDllStringMap";
    static IMiniComBase* HandOut(CMiniComPointerT<IMiniComBase> value) { return value.Detach(); }
};

class CDllStringPlainMapImpl : public CDllMapT<CDllStringPlainMapImpl, IDllStringPlainMap, void, void*> {
public:
    static constexpr const char* name = "IDllStringPlainMap";
    static void* HandOut(void* value) { return value; }
};

template <class... Impls>
IMiniComBase* Create(std::string_view name) {
    CMiniComPointerT<IMiniComBase> made;
    ((name == Impls::name && (made = new Impls, true)) || ...);
    return made.Detach();
}

} // namespace

IMiniComBase* CreateCommonData(const char* interfaceName) {
    return Create<CDllPlainListImpl, CDllListImpl, CDllStringAImpl, CDllStringWImpl, CDllBufferImpl,
                  CDllStringMapImpl, CDllStringPlainMapImpl>(interfaceName);
}
