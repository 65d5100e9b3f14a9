#include "platform/mailwire/record/DllJsonData.h"

#include <utility>

namespace {

template <class Interface>
CMiniComPointerT<Interface> MakeCommonData(const char* name) {
    CMiniComPointerT<Interface> object;
    object.Adopt(static_cast<Interface*>(CreateCommonData(name)));
    return object;
}

} // namespace

DllJsonData::DllJsonData(json11::Json value) : m_value(std::move(value)) {}

const json11::Json& DllJsonData::At(const char* key) const {
    return key ? m_value[key] : m_value;
}

bool DllJsonData::HasItem(const char* key) {
    return key && !At(key).is_null();
}

const char* DllJsonData::GetString(const char* key) {
    return At(key).string_value().c_str();
}

int DllJsonData::GetInt32(const char* key) {
    return At(key).int_value();
}

bool DllJsonData::GetList(IDllList** out) {
    if (!m_value.is_array())
        return false;
    auto list = MakeCommonData<IDllList>("IDllList");
    for (const json11::Json& item : m_value.array_items())
        list->Add(CMiniComPointerT<IDllJsonData>(new DllJsonData(item)).Get());
    *out = list.Detach();
    return true;
}

bool DllJsonData::GetJsonData(const char* key, IDllJsonData** out) {
    const json11::Json& value = At(key);
    if (value.is_null())
        return false;
    *out = CMiniComPointerT<IDllJsonData>(new DllJsonData(value)).Detach();
    return true;
}

int DllJsonData::GetStringLen(const char* key) {
    return static_cast<int>(At(key).string_value().size());
}

const char* DllJsonData::GetStringData(const char* key) {
    return At(key).string_value().data();
}

bool DllJsonData::Dump(IDllStringA** out) {
    const std::string text = m_value.dump();
    auto string = MakeCommonData<IDllStringA>("IDllStringA");
    string->Set(text.data(), static_cast<int>(text.size()));
    *out = string.Detach();
    return true;
}
