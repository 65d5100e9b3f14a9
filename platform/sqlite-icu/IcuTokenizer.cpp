/*
 * Splits text into words for SQLite's full-text search at ICU's word boundaries, and folds them so
 * that upper case or a quote inside a word makes no difference. SQLite gets the callbacks from
 * RegisterIcuTokenizer: Create makes a tokenizer, and each text then takes Open, Next until
 * SQLITE_DONE, and Close. A break iterator wanders from the tokenizer to a cursor and back, which
 * saves clones. The SQL function "folded" shares the folding of case, but keeps the quotes.
 */
#include "platform/sqlite-icu/IcuTokenizer.h"
#include "platform/sqlite-icu/TokenizerModule.h"

#include <sqlite3.h>
#include <unicode/brkiter.h>
#include <unicode/bytestream.h>
#include <unicode/casemap.h>
#include <unicode/normalizer2.h>

#include <algorithm>
#include <memory>
#include <string>
#include <string_view>

namespace {

struct Tokenizer : sqlite3_tokenizer {
    // The pattern for clones: it gets no text itself.
    std::unique_ptr<icu::BreakIterator> words;
    std::unique_ptr<icu::BreakIterator> spare; // the last cursor's: a copy costs more than splitting a name
};

struct Cursor : sqlite3_tokenizer_cursor {
    ~Cursor() { utext_close(&source); }

    std::unique_ptr<icu::BreakIterator> words;
    UText source = UTEXT_INITIALIZER;
    const char* text = nullptr;
    int begin = 0, end = 0; // what is left of the current word
    int position = 0;
    std::string token;
};

// SQLite is written in C and can't pass on an exception, so in these callbacks one ends the
// program.
int Create(int argc, const char* const* argv, sqlite3_tokenizer** out) noexcept {
    UErrorCode error = U_ZERO_ERROR;
    auto tokenizer = std::make_unique<Tokenizer>();
    tokenizer->words.reset(
        icu::BreakIterator::createWordInstance(icu::Locale(argc > 0 ? argv[0] : ""), error));
    if (U_FAILURE(error))
        return SQLITE_ERROR;
    *out = tokenizer.release();
    return SQLITE_OK;
}

int Destroy(sqlite3_tokenizer* tokenizer) noexcept {
    delete static_cast<Tokenizer*>(tokenizer);
    return SQLITE_OK;
}

int Open(sqlite3_tokenizer* tokenizer, const char* text, int length,
         sqlite3_tokenizer_cursor** out) noexcept {
    UErrorCode error = U_ZERO_ERROR;
    auto cursor = std::make_unique<Cursor>();
    cursor->text = text ? text : "";
    auto& owner = *static_cast<Tokenizer*>(tokenizer);
    cursor->words.reset(owner.spare ? owner.spare.release() : owner.words->clone());
    // The text isn't copied, so it has to stay in place until Close. ICU counts the boundaries in
    // bytes of this UTF-8, which is why Next can cut words out of `text` by them.
    utext_openUTF8(&cursor->source, cursor->text, length, &error);
    cursor->words->setText(&cursor->source, error);
    if (U_FAILURE(error))
        return SQLITE_ERROR;
    cursor->tokenizer = tokenizer;
    *out = cursor.release();
    return SQLITE_OK;
}

int Close(sqlite3_tokenizer_cursor* cursor) noexcept {
    const std::unique_ptr<Cursor> closed(static_cast<Cursor*>(cursor));
    // The spare may still refer to the closed text, so nothing may be asked of it before Open sets
    // the next one. Of two cursors open at once, the one that closes last leaves its iterator
    // here.
    static_cast<Tokenizer*>(closed->tokenizer)->spare = std::move(closed->words);
    return SQLITE_OK;
}

bool NextWord(Cursor& cursor) {
    // The rule status tells what kind of piece ends at the boundary. Numbers lie above the limit
    // like letters do, and so are words too.
    do {
        cursor.begin = cursor.words->current();
        cursor.end = cursor.words->next();
        if (cursor.end == icu::BreakIterator::DONE)
            return false;
    } while (cursor.words->getRuleStatus() < UBRK_WORD_NONE_LIMIT); // blanks and punctuation
    return true;
}

// Works in place, as `kept` never overtakes `at`. The first byte stays, so no token becomes empty,
// and a ’ at the beginning keeps its three bytes. `part` must not be empty, or the loop would not
// end.
void EraseBehindFirst(std::string& token, std::string_view part) {
    std::size_t kept = std::min<std::size_t>(token.size(), 1);
    for (std::size_t at = kept; at < token.size();) {
        if (token.compare(at, part.size(), part) == 0)
            at += part.size();
        else
            token[kept++] = token[at++];
    }
    token.resize(kept);
}

// Letters and accents may stand apart, as in the names of a Mac's files.
bool FoldCase(std::string_view text, std::string& folded) {
    UErrorCode error = U_ZERO_ERROR;
    // The sinks only append. `text` must not lie in `folded`, which is emptied before it is read.
    folded.clear();
    std::string composed;
    // Plain ASCII is composed already and skips this step.
    if (std::ranges::any_of(text, [](char c) { return c & 0x80; })) {
        icu::StringByteSink<std::string> sink(&composed);
        icu::Normalizer2::getNFCInstance(error)->normalizeUTF8(
            0, {text.data(), static_cast<int>(text.size())}, sink, nullptr, error);
        text = composed;
    }
    icu::StringByteSink<std::string> sink(&folded);
    icu::CaseMap::utf8Fold(0, {text.data(), static_cast<int>(text.size())}, sink, nullptr, error);
    return U_SUCCESS(error);
}

// A name with an apostrophe is found however that is written, and without it.
bool Fold(std::string_view word, std::string& token) {
    // "O’Neil" and "O'Neil" both become "oneil".
    const bool isFolded = FoldCase(word, token);
    for (const std::string_view quote : {"'", "\"", "’"})
        EraseBehindFirst(token, quote);
    return isFolded;
}

// For null, or when folding fails, no result is set, and SQLite answers null.
void AnswerFolded(sqlite3_context* question, int, sqlite3_value** values) noexcept {
    const auto* const text = reinterpret_cast<const char*>(sqlite3_value_text(values[0]));
    std::string folded;
    if (text && FoldCase({text, static_cast<std::size_t>(sqlite3_value_bytes(values[0]))}, folded))
        sqlite3_result_text(question, folded.data(), static_cast<int>(folded.size()), SQLITE_TRANSIENT);
}

int Next(sqlite3_tokenizer_cursor* base, const char** token, int* length, int* begin, int* end,
         int* position) noexcept {
    auto& cursor = *static_cast<Cursor*>(base);
    std::string_view part;
    while (part.empty()) {
        if (cursor.begin == cursor.end && !NextWord(cursor))
            return SQLITE_DONE;
        // ICU takes a mail address for one word, but people look for its domain too.
        const std::string_view word(cursor.text + cursor.begin, cursor.end - cursor.begin);
        part = word.substr(0, word.find('@'));
        *begin = cursor.begin;
        *end = *begin + static_cast<int>(part.size());
        cursor.begin = std::min(*end + 1, cursor.end);
    }
    // The token lies in the cursor and lasts until the next call, while `begin` and `end` refer to
    // the text as it was written.
    if (!Fold(part, cursor.token))
        return SQLITE_ERROR;
    *token = cursor.token.data();
    *length = static_cast<int>(cursor.token.size());
    *position = cursor.position++;
    return SQLITE_OK;
}

} // namespace

bool RegisterIcuTokenizer(sqlite3* connection) {
    // SQLite keeps the pointer to the module, so it has to outlive the connection. What is bound
    // is the pointer's own bytes, not the struct.
    static constexpr sqlite3_tokenizer_module module{0, Create, Destroy, Open, Close, Next};
    static constexpr const sqlite3_tokenizer_module* address = &module;
    sqlite3_stmt* statement = nullptr;
    // Bound, because SQLite may refuse an address that stands in the text.
    sqlite3_prepare_v2(connection, "select fts3_tokenizer('icu', ?)", -1, &statement, nullptr);
    sqlite3_bind_blob(statement, 1, &address, sizeof address, SQLITE_STATIC);
    // If the statement couldn't be prepared, it is null here: the step then returns an error, and
    // the result is false.
    const int result = sqlite3_step(statement);
    sqlite3_finalize(statement);
    return result == SQLITE_ROW;
}

void RegisterFolded(sqlite3* connection) {
    sqlite3_create_function(connection, "folded", 1, SQLITE_UTF8 | SQLITE_DETERMINISTIC, nullptr,
                            AnswerFolded, nullptr, nullptr);
}
