#pragma once

#include <bitset>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

// Finds what somebody has written within the earlier mail that an answer quotes, by comparing the two. Any
// thread.
namespace Varnu::UI::QuoteRemarks {

// A mail's letters and digits. All else changes on a mail's way through other programs.
struct letters_t {
    using number_t = std::pair<std::size_t, std::bitset<100>>;

    std::string all;
    std::size_t quoteBegin = 0, quoteEnd = 0;
    std::vector<std::size_t> addresses; // where one was left out
    std::vector<number_t> numbers;      // such as "12.", which lists get and lose; by place
    std::string pictures;               // what stands for them where they can't be shown
    // Such a mail may be laid out for what others will write within it. Whatever they add counts.
    bool isStrangers = false;
};

// False for most mails that quote nothing.
bool MayQuote(std::string_view storedText);

letters_t Read(std::string_view storedText);

// Whether the quote says something that the mail it quotes doesn't. False if none of the earlier mails is
// that one.
bool AreIn(const letters_t& answer, const std::vector<const letters_t*>& earlier);

// Whether the quote begins with one of these mails, below no more letters than tell who has written it.
bool BeginsWithOneOf(const letters_t& answer, const std::vector<const letters_t*>& earlier,
                     std::size_t longestHead);

} // namespace Varnu::UI::QuoteRemarks
