#include "platform/viewkit/exchange/SharedFiles.h"

#include "platform/viewkit/app/Barrier.h"
#include "platform/viewkit/app/Registry.h"

#include <QFile>
#include <QFileInfo>
#include <QTemporaryDir>

#include <memory>

namespace Viewkit {
namespace {

std::vector<std::unique_ptr<QTemporaryDir>> s_folders;
const RunsIn s_end(Phase::AtEnd, [] { s_folders.clear(); });

constexpr int kLongestName = 240; // bytes; file systems take 255, and a number may be added

QString FreePath(const QString& folder, const QString& name) {
    const QString extension = name.contains('.') ? name.mid(name.lastIndexOf('.')) : QString();
    const QString stem = name.left(name.size() - extension.size());
    QString path = folder + '/' + name;
    for (int number = 2; QFileInfo::exists(path); ++number)
        path = QString("%1/%2 (%3)%4").arg(folder, stem, QString::number(number), extension);
    return path;
}

} // namespace

QString SafeFileName(QString name) {
    name.remove(QChar(0));
    name.removeIf([](QChar c) { // with signs that turn the direction, a program looks like a picture
        const char16_t sign = c.unicode();
        return sign == 0x200E || sign == 0x200F || (sign >= 0x202A && sign <= 0x202E) ||
               (sign >= 0x2066 && sign <= 0x2069);
    });
    name = name.mid(std::max(name.lastIndexOf('/'), name.lastIndexOf('\\')) + 1);
    while (name.startsWith('.')) // a shell or a desktop may run what such a name hides
        name.remove(0, 1);
    if (name.isEmpty())
        return "file";
    const QString extension = name.contains('.') ? name.mid(name.lastIndexOf('.')) : QString();
    QString stem = name.left(name.size() - extension.size());
    while (!stem.isEmpty() && (stem + extension).toUtf8().size() > kLongestName)
        stem.chop(stem.back().isLowSurrogate() ? 2 : 1);
    return stem + extension;
}

QList<QUrl> WriteSharedFiles(const std::vector<std::pair<QString, QByteArray>>& files) {
    // A new one each time: systems delete old ones, and then another user can make one of that name.
    const QTemporaryDir& folder = *s_folders.emplace_back(std::make_unique<QTemporaryDir>());
    QList<QUrl> urls;
    if (!folder.isValid())
        return urls;
    for (const auto& [name, bytes] : files) {
        QFile file(FreePath(folder.path(), SafeFileName(name)));
        if (file.open(QIODevice::WriteOnly) && file.write(bytes) == bytes.size() && file.flush())
            urls.append(QUrl::fromLocalFile(file.fileName()));
        else
            Log("file for another program", qPrintable(file.errorString()));
    }
    return urls;
}

} // namespace Viewkit
