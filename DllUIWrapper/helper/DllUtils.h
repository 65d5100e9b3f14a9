#pragma once

#include "kernel/DataObjects.h"

#include <map>
#include <set>
#include <string>
#include <vector>

// Converters between the standard library's types and the kernel's data objects.
namespace Varnu::DllUtils {

// Each hands out a new object with one reference. Zeros inside a text are kept.
void StringToDllString(const std::string& text, IDllStringA** out);
void StringToDllString(const std::wstring& text, IDllStringW** out);
void StringToDllBuffer(const std::string& bytes, IDllBuffer** out);
void StringListToDllList(const std::vector<std::string>& texts, IDllList** out);
void WStringListToDllList(const std::vector<std::wstring>& texts, IDllList** out);
void BufferListToDllList(const std::vector<std::string>& buffers, IDllList** out);
void StringSetToDllList(const std::set<std::string>& texts, IDllList** out);
void SSMapToDllStringMap(const std::map<std::string, std::string>& values, IDllStringMap** out);

// Each adds to what the container holds, and does nothing for a null list or map. A text ends at its first
// zero.
void DllStringToString(IDllStringA* text, std::string& out);
void DllStringToString(IDllStringW* text, std::wstring& out);
void DllListToStringList(IDllList* list, std::vector<std::string>& out);
void DllListToWStringList(IDllList* list, std::vector<std::wstring>& out);
void DllListToStringSet(IDllList* list, std::set<std::string>& out);
void DllStringMapToSSMap(IDllStringMap* map, std::map<std::string, std::string>& out);

} // namespace Varnu::DllUtils
