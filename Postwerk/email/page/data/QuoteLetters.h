#pragma once

#include <bitset>
#include <string>
#include <string_view>
#include <vector>

namespace Varnu::UI::QuoteRemarks {

constexpr char kStruckOut = '\xFF'; // stands before such words

// A mail's letters and digits. All else changes on a mail's way through other programs.
struct letters_t {
    // What some programs lose or add, at a place between two letters.
    struct mark_t {
        std::size_t place = 0;
        std::bitset<100> numbers; // such as "12."
        std::string signs;        // such as a tick
        bool endsLine = false;    // as no number or sign of a list does
    };

    std::string all;
    std::size_t quoteBegin = 0, quoteEnd = 0;
    // Where the quoted words may begin. Above them stand lines such as "From: Ann", and they may have such.
    std::vector<std::size_t> quoteLines;
    std::vector<std::size_t> addresses;   // where one was left out
    std::vector<std::size_t> loneLetters; // that are words, such as an "x"
    std::vector<mark_t> marks;            // by place
    std::size_t quoteMarksBegin = 0, quoteMarksEnd = 0;
    std::string pictures; // what stands for them where they can't be shown
    // Such a mail may be laid out for what others will write within it. Whatever they add counts.
    bool isStrangers = false;
};

// False for most mails that quote nothing.
bool MayQuote(std::string_view storedText);

letters_t Read(std::string_view storedText);

} // namespace Varnu::UI::QuoteRemarks
