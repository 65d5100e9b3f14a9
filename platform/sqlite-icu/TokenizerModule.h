#pragma once

// The table of functions through which SQLite's full-text index (FTS3 and FTS4) calls a tokenizer. SQLite
// documents it but installs no header for it.

struct sqlite3_tokenizer_module;

struct sqlite3_tokenizer {
    const sqlite3_tokenizer_module* module; // SQLite sets it
};

struct sqlite3_tokenizer_cursor {
    sqlite3_tokenizer* tokenizer; // SQLite sets it
};

struct sqlite3_tokenizer_module {
    int version;
    int (*create)(int argc, const char* const* argv, sqlite3_tokenizer** out);
    int (*destroy)(sqlite3_tokenizer* tokenizer);
    // The text stays alive until the cursor is closed; a negative length means up to the NUL.
    int (*open)(sqlite3_tokenizer* tokenizer, const char* text, int length, sqlite3_tokenizer_cursor** out);
    int (*close)(sqlite3_tokenizer_cursor* cursor);
    // The token stays alive until the next call; begin and end are its place in the text.
    int (*next)(sqlite3_tokenizer_cursor* cursor, const char** token, int* length, int* begin, int* end,
                int* position);
};
