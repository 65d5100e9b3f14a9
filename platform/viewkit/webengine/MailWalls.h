#pragma once

#include <QByteArray>

class QWebEngineProfile;

// The program's own pages show mail, which anybody may have written. These keep it from reaching further than
// to its pictures, even where it has not been cleaned.
namespace Viewkit {

// From own pages nothing but pictures is fetched from the web, and that without cookies or referrer.
void LimitRequestsOfOwnPages(QWebEngineProfile& profile);

// The text of a page with a content policy before all that it says.
QByteArray WithContentPolicy(QByteArray html);

} // namespace Viewkit
