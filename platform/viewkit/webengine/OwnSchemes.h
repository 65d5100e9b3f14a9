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
bool IsOwnScheme(const QUrl& url);

// The address as the program and its pages write it, without a fragment.
QString WrittenAddress(const QUrl& url);

} // namespace Viewkit
