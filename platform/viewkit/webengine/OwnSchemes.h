#pragma once

#include <QUrl>

class QWebEngineProfile;
class QWebEngineUrlSchemeHandler;

// The URL schemes that the program itself serves.
namespace Viewkit {

// The scheme of pages that the program hands over as text.
inline constexpr char kTextScheme[] = "editor";

// Once, before the first profile exists.
void RegisterOwnSchemes();
void ServeOwnSchemes(QWebEngineProfile& profile, QWebEngineUrlSchemeHandler* handler);
// Whether the program itself wrote the page: the other own schemes hold parts of mails and files.
bool IsOwnPage(const QUrl& url);
// Whether it is such a part, or a file of this computer.
bool IsLocalContent(const QUrl& url);

// The address as pages and the program write it. Of the program's own schemes it tells no fragment.
QString WrittenAddress(const QUrl& url);

} // namespace Viewkit
