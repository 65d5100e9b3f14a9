#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace Varnu {

bool IsAscii(std::string_view text);

// Of a text in UTF-8, without the signs that turn its direction. With them "moc.knab" reads as a bank, and a
// program looks like a picture. In HTML, tags and sheets stay as they are: what a cleaned mail may hold there
// could become what it may not.
std::string WithoutTurns(std::string_view text, bool isHtml = false);

// Without the accents that no letter of any language has. Dozens of them lie over other lines in most fonts,
// and to compare a text with hundreds of thousands takes minutes. Nor does any sign have a number drawn from
// its end, or who copies it would get another one than they see.
std::string WithoutPiles(const std::string& text, bool isHtml = false);

// The name of a person, as strangers give it, on one line and without what nobody sees: with that it would be
// another name than the one that it looks like.
std::string PlainName(const std::string& name);
// With no more than so many blanks, or signs that nobody sees, side by side. What stands far behind the first
// words of a stranger's line would be out of sight.
std::string WithoutWideBlanks(const std::string& line, int most);

// "Pets" of "'Ann Lee' via Pets", as a list calls its own address when she writes there, in its language.
std::string WithoutMember(const std::string& name);

// In small letters, of whatever alphabet.
std::string SmallName(const std::string& name);
// By this, names stand as in a list of the person's language: "Ämter" and "eBay" before "Zoll".
std::string SortKeyOf(const std::string& name);
// What people see of a name: where it is the same, they take one for the other, as "AIice" for "Alice".
std::string LookOfName(const std::string& name);
// What the words of a name could be read as in which other signs or digits stand among Latin letters: the
// circle in "Dem○" as any letter, or as a speck.
std::vector<std::string> ReadingsOf(const std::string& name);
// Of a look, without the signs between and around them.
std::vector<std::string> WordsOf(const std::string& look);
// Of "Ann Lee (work)" and "Ann Lee | Paper Ltd" only "Ann Lee".
std::string BareName(const std::string& name);
// Of "Dr. Ann B. Lee (work)" only "ann" and "lee", by their look.
std::vector<std::string> NameWords(const std::string& name);
// The first and the last of these, where there are several: people overlook what stands between.
std::string EndsOfName(const std::string& name);
// In small letters, and without accents where the person has typed none: "Zoe" finds "Zoë".
std::string NameAsTyped(const std::string& name, const std::string& typed);
// Whether a person has typed the end of a name before its beginning, as lists have it: "Lee, A" or "Lee A"
// for Ann Lee, or "Ann L" for "Lee, Ann". The end must be whole, or two people typed in a row would be one.
bool IsTurnedName(const std::string& name, const std::string& typed);
// Whether a name holds what a person has typed to find it, in either order.
bool IsInName(const std::string& name, const std::string& typed);

} // namespace Varnu
