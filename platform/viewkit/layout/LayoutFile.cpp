/*
 * Reads XML files into trees of LayoutNode and keeps each tree by its name, so that later requests
 * share it. Parse builds the tree by recursion and gives null, with a line in the log, for text
 * that isn't well formed. Texts for ids are looked up separately, through a provider installed
 * from outside.
 */
#include "platform/viewkit/layout/LayoutFile.h"

#include "platform/viewkit/app/Barrier.h"
#include "platform/viewkit/app/Registry.h"
#include "platform/viewkit/app/Services.h"
#include "platform/viewkit/app/Text.h"

#include <QFile>
#include <QHash>
#include <QXmlStreamReader>

namespace Viewkit {
namespace {

using Tree = std::shared_ptr<const LayoutNode>;

// The table is never deleted, so it can still be used while other static objects are destroyed.
QHash<QString, Tree>& Known() {
    static auto& files = *new QHash<QString, Tree>;
    return files;
}

// Expects the reader on a start tag and leaves it on the matching end tag. Each child consumes its
// own end tag, so the first one seen here closes this element; an error ends the loop through
// atEnd.
LayoutNode ReadElement(QXmlStreamReader& reader) {
    LayoutNode node;
    node.tag = reader.name().toString();
    for (const QXmlStreamAttribute& attribute : reader.attributes())
        node.attributes.emplace_back(attribute.name().toString(), attribute.value().toString());
    while (!reader.atEnd()) {
        reader.readNext();
        if (reader.isEndElement())
            break;
        if (reader.isStartElement())
            node.children.push_back(ReadElement(reader));
        else if (reader.isCharacters())
            node.content += reader.text();
    }
    return node;
}

Tree Parse(const QString& name, const QByteArray& text) {
    QXmlStreamReader reader(text);
    auto root = std::make_shared<LayoutNode>();
    if (reader.readNextStartElement())
        *root = ReadElement(reader);
    if (!reader.hasError())
        return root;
    Log(qPrintable(name),
        qPrintable(QString("line %1: %2").arg(reader.lineNumber()).arg(reader.errorString())));
    return nullptr;
}

class MultiLangService : public ZQ::Services::INativeMultiLangService {
public:
    void SetMultiLang(ZQ::Services::INativeMultiLang* provider) override { m_provider = provider; }

    QString Text(const QString& id) {
        // The id stays as the text without a provider; an empty id isn't looked up.
        QString text = id;
        if (m_provider && !id.isEmpty())
            Guarded("language texts", [&] { text = FromWide(m_provider->GetText(id.toUtf8().constData())); });
        return text;
    }

private:
    CMiniComPointerT<ZQ::Services::INativeMultiLang> m_provider;
};

const ProvidesService<ZQ::Services::INativeMultiLangService, MultiLangService> provider;

} // namespace

// The first attribute of that name wins if there are several.
QString LayoutNode::Attribute(const char* name) const {
    for (const auto& [known, value] : attributes)
        if (known == name)
            return value;
    return {};
}

QString ResourceFile(const QString& name) {
    return FromWide(Services()->GetPathService()->GetResourceFolder()) + "/ui/" + name;
}

Tree ReadLayoutFile(const QString& name) {
    const auto known = Known().constFind(name);
    if (known != Known().cend())
        return *known;
    QFile file(ResourceFile(name));
    if (!file.open(QIODevice::ReadOnly)) {
        Log(qPrintable(name), "no such file");
        return nullptr;
    }
    // A null from Parse is kept as well, so a malformed file is read and logged once. A missing
    // file isn't kept and is tried again next time.
    return *Known().insert(name, Parse(name, file.readAll()));
}

// Replaces a tree already known by this name; whoever holds the old one keeps it.
void AddLayoutText(const QString& name, const QByteArray& text) {
    Known().insert(name, Parse(name, text));
}

QString TextOfId(const QString& id) {
    return Eternal<MultiLangService>()->Text(id);
}

} // namespace Viewkit
