#pragma once

#include "platform/viewkit/browser/Engine.h"

// The scripts that the view itself runs in the program's own pages.
namespace Viewkit::PageScripts {

// Makes callNative. Each message of the page is prompt(secret + kind + ':' + id, text). `heldUpBy` is what
// former pages were drawing, by callNative.drawing(what, letters), when they had to be ended; `wasWrittenIn`
// tells of the last one.
QString Calls(const QString& secret, const QStringList& heldUpBy, bool wasWrittenIn);
// Sends the message "ready" with the page's address.
QString Ready();
QString Answer(const QString& id, const QString& text);
// Runs the script when the page has met so many marks among its keys, as KeyOrder sends them.
QString BehindKeys(const QString& script, int marks);
// The page has met so many, whatever it thinks.
QString CountKeys(int marks);
// Yields whether the page has taken the address.
QString OfferAddress(const QString& address);
// Before the page's first element, or at any later time; the page then gets the event "lookchange".
QString ShowLook(const PageLook& look);

} // namespace Viewkit::PageScripts
