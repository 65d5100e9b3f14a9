#pragma once

// Reads the lines of vCard and iCalendar texts, NAME;PARAM=VALUE:VALUE, as their bytes come in. Each property
// is reported to two handlers: its name and parameters first, then its decoded value. One thread at a time.

struct CARD_ParserState;
using CARD_Parser = CARD_ParserState*;

// `params` holds a name and a value for each parameter, the value null when the parameter has none; a pair of
// nulls ends it.
using CARD_PropHandler = void (*)(void* userData, const char* name, const char** params);
// Gets the value, unless it is empty, and then (null, 0) as its end.
using CARD_DataHandler = void (*)(void* userData, const char* data, int length);

CARD_Parser CARD_ParserCreate(); // null when there is no memory
void CARD_ParserFree(CARD_Parser parser);

void CARD_SetUserData(CARD_Parser parser, void* userData);
void* CARD_GetUserData(CARD_Parser parser);
void CARD_SetPropHandler(CARD_Parser parser, CARD_PropHandler handler);
void CARD_SetDataHandler(CARD_Parser parser, CARD_DataHandler handler);

// 0 when a line can't be read; the rest is then left unread. `isFinal` closes the last line.
int CARD_Parse(CARD_Parser parser, const char* bytes, int length, int isFinal);

const char* CARD_ParserVersion();
