#pragma once

#include "Postwerk/email/store/EMailAddressMetaInfo.h"

#include <functional>
#include <string>
#include <vector>

// The texts of the rows of mail lists. They are made of what strangers wrote. UI thread.
namespace Varnu::PluginNS::RowText {

// One line, no longer than the widest row could show.
std::wstring OneLine(const std::wstring& text);
std::wstring OneLine(const std::string& utf8);

std::wstring Subject(const std::string& topic);
// An empty summary is that of a mail whose text is still to come, a single blank that of a mail without any.
std::wstring Summary(const std::string& summary);
std::wstring Time(int time, int rowWidth);

using short_name_t = std::function<std::string(const std::string& name, const std::string& address)>;
// One person by the whole name, several by their first names. An address counts once. Where a row has no room
// for all, those come first whom `isKnown` picks, and a long name is cut before others. `taken`: letters that
// stand beside them. Without `shortName`, all go by their first names.
std::wstring Names(std::vector<EMailAddressMetaInfo> people, const std::string& ownAddress,
                   const std::function<bool(const std::string& address)>& isKnown = {},
                   const short_name_t& shortName = {}, std::size_t taken = 0);

} // namespace Varnu::PluginNS::RowText
