#pragma once

#include <string>

namespace Varnu::PluginNS {

// Chinese and Japanese words of two signs that the index doesn't see by itself, each behind a line end:
// blanks don't part them, so "火车票" is split into "火" and "车票", and "有限公司" not at all. UTF-8; any
// thread.
std::string WordsWithin(const std::string& text);

} // namespace Varnu::PluginNS
