#pragma once

#include <QByteArray>

class QWebEnginePage;
class QWebEngineProfile;

// The program's own pages show mail, which anybody may have written. These keep it from reaching further than
// to its pictures, even where it has not been cleaned.
namespace Viewkit {

// From own pages nothing but pictures is fetched from the web, and that without cookies or referrer.
// Addresses of this computer and of the network around it are no web.
void LimitRequestsOfOwnPages(QWebEngineProfile& profile);

// While a page is printed, as a mail's styles for paper could ask for a picture, which would tell its sender;
// and when its view has ended.
void FetchNothing(QWebEnginePage& page, bool isOn);

// The text of a page with a content policy before all that it says.
QByteArray WithContentPolicy(QByteArray html);

} // namespace Viewkit
