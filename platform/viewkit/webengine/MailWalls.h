#pragma once

#include <QByteArray>

#include <functional>

class QWebEnginePage;
class QWebEngineProfile;

// The program's own pages show mail, which anybody may have written. These keep it from reaching further than
// to its pictures, even where it has not been cleaned.
namespace Viewkit {

// From own pages nothing but pictures is fetched from the web, and that without cookies or referrer.
// Addresses of this computer and of the network around it are no web. `asked` is told of each picture.
void LimitRequestsOfOwnPages(QWebEngineProfile& profile, std::function<void()> asked);

// While a page is printed, as a mail's styles for paper could ask for a picture, which would tell its sender;
// when its view has ended; and when a picture has held it up.
void FetchNothing(QWebEnginePage& page, bool isOn);
bool FetchesNothing(const QWebEnginePage& page);

// The text of a page with a content policy before all that it says.
QByteArray WithContentPolicy(QByteArray html);

} // namespace Viewkit
