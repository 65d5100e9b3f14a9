#pragma once

#include "Postwerk/email/page/data/QuoteLetters.h"

// Finds what somebody has written within the earlier mail that an answer quotes, by comparing the two. Any
// thread.
namespace Varnu::UI::QuoteRemarks {

// Whether the quote says something that the mail it quotes doesn't. False if none of the earlier mails is
// that one, but whoever has changed the one that is `answered` may have left nothing of it.
bool AreIn(const letters_t& answer, const std::vector<const letters_t*>& earlier,
           const letters_t* answered = nullptr);

// Whether the quote begins with one of these mails, below no more letters than tell who has written it.
bool BeginsWithOneOf(const letters_t& answer, const std::vector<const letters_t*>& earlier,
                     std::size_t longestHead);

} // namespace Varnu::UI::QuoteRemarks
