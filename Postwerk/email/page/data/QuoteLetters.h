#pragma once

#include <bitset>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace Varnu::UI::QuoteRemarks {

constexpr char kStruckOut = '\xFF'; // stands before such words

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

} // namespace Varnu::UI::QuoteRemarks
