#pragma once

struct sqlite3;

// Gives the connection the full-text tokenizer "icu": it splits texts into words by the rules of the locale
// that the table names ("tokenize=icu zh_CN"), Chinese and Thai too, and folds their case. False when this
// SQLite takes no tokenizers.
bool RegisterIcuTokenizer(sqlite3* connection);

// Gives it the function folded(text), which writes the small and capital letters of all alphabets alike.
void RegisterFolded(sqlite3* connection);
