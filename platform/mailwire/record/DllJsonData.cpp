/*
 * Answers typed questions about one JSON value through the program's record interface. Lookups go
 * through At(), and a missing key or a wrong type gives an empty text, 0 or false instead of an
 * error. Nested values are handed out as new records.
 */
#include "platform/mailwire/record/DllJsonData.h"

#include "DllUIWrapper/helper/DllUtils.h"
#include "DllUIWrapper/helper/ExtcoreLibHelper.h"

#include <utility>

DllJsonData::DllJsonData(json11::Json value) : m_value(std::move(value)) {}

const json11::Json& DllJsonData::At(const char* key) const {
    return key ? m_value[key] : m_value;
}

bool DllJsonData::HasItem(const char* key) {
    // A key whose value is null counts as missing.
    return key && !At(key).is_null();
}

const char* DllJsonData::GetString(const char* key) {
    // Points into this record's value, so it is valid only as long as the record.
    return At(key).string_value().c_str();
}

int DllJsonData::GetInt32(const char* key) {
    return At(key).int_value();
}

bool DllJsonData::GetList(IDllList** out) {
    // On false, out is left untouched.
    if (!m_value.is_array())
        return false;
    auto list = ExtcoreLibHelper::CreateIDllList();
    for (const json11::Json& item : m_value.array_items())
        list->Add(CMiniComPointerT<IDllJsonData>(new DllJsonData(item)).Get());
    *out = list.Detach();
    return true;
}

bool DllJsonData::GetJsonData(const char* key, IDllJsonData** out) {
    // A null key yields a record of the whole value.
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
    Varnu::DllUtils::StringToDllString(m_value.dump(), out);
    return true;
}
