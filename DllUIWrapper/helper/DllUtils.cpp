#include "DllUIWrapper/helper/DllUtils.h"

#include "DllUIWrapper/helper/ExtcoreLibHelper.h"

namespace Varnu::DllUtils {

namespace {

// Converts each element with `convert`, which hands out an Element.
template <class Element, class Container, class Convert>
void ToDllList(const Container& container, Convert convert, IDllList** out) {
    auto list = ExtcoreLibHelper::CreateIDllList();
    for (const auto& value : container) {
        CMiniComPointerT<Element> element;
        convert(value, element.Receive());
        list->Add(element.Get());
    }
    *out = list.Detach();
}

template <class Element, class Container>
void FromDllList(IDllList* list, Container& out) {
    const int count = list ? list->GetCount() : 0;
    for (int i = 0; i < count; ++i) {
        CMiniComPointerT<Element> element;
        list->GetItem(i, element.ReceiveVoid());
        if (element)
            out.insert(out.end(), element->GetCString());
    }
}

constexpr auto toDllString = [](const auto& text, auto** out) { StringToDllString(text, out); };

} // namespace

void StringToDllString(const std::string& text, IDllStringA** out) {
    auto object = ExtcoreLibHelper::CreateIDllStringA();
    object->Set(text.data(), int(text.size()));
    *out = object.Detach();
}

void StringToDllString(const std::wstring& text, IDllStringW** out) {
    auto object = ExtcoreLibHelper::CreateIDllStringW();
    object->Set(text.data(), int(text.size()));
    *out = object.Detach();
}

void StringToDllBuffer(const std::string& bytes, IDllBuffer** out) {
    auto object = ExtcoreLibHelper::CreateIDllBuffer();
    object->Set(bytes.data(), int(bytes.size()));
    *out = object.Detach();
}

void StringListToDllList(const std::vector<std::string>& texts, IDllList** out) {
    ToDllList<IDllStringA>(texts, toDllString, out);
}

void WStringListToDllList(const std::vector<std::wstring>& texts, IDllList** out) {
    ToDllList<IDllStringW>(texts, toDllString, out);
}

void BufferListToDllList(const std::vector<std::string>& buffers, IDllList** out) {
    ToDllList<IDllBuffer>(buffers, StringToDllBuffer, out);
}

void StringSetToDllList(const std::set<std::string>& texts, IDllList** out) {
    ToDllList<IDllStringA>(texts, toDllString, out);
}

void SSMapToDllStringMap(const std::map<std::string, std::string>& values, IDllStringMap** out) {
    auto map = ExtcoreLibHelper::CreateIDllStringMap();
    for (const auto& [key, value] : values) {
        CMiniComPointerT<IDllStringA> text;
        StringToDllString(value, text.Receive());
        map->Set(key.c_str(), text.Get());
    }
    *out = map.Detach();
}

void DllStringToString(IDllStringA* text, std::string& out) {
    out = text->GetCString();
}

void DllStringToString(IDllStringW* text, std::wstring& out) {
    out = text->GetCString();
}

void DllListToStringList(IDllList* list, std::vector<std::string>& out) {
    FromDllList<IDllStringA>(list, out);
}

void DllListToWStringList(IDllList* list, std::vector<std::wstring>& out) {
    FromDllList<IDllStringW>(list, out);
}

void DllListToStringSet(IDllList* list, std::set<std::string>& out) {
    FromDllList<IDllStringA>(list, out);
}

void DllStringMapToSSMap(IDllStringMap* map, std::map<std::string, std::string>& out) {
    if (!map)
        return;
    CMiniComPointerT<IDllList> keyList;
    map->GetKeyList(keyList.Receive());
    std::vector<std::string> keys;
    DllListToStringList(keyList.Get(), keys);
    for (const auto& key : keys) {
        CMiniComPointerT<IMiniComBase> value;
        CMiniComPointerT<IDllStringA> text;
        map->GetValue(key.c_str(), value.Receive());
        if (value && value->QueryInterface("IDllStringA", text.ReceiveVoid()))
            out[key] = text->GetCString();
    }
}

} // namespace Varnu::DllUtils
