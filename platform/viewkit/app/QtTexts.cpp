#include "platform/viewkit/app/Registry.h"
#include "platform/viewkit/layout/LayoutFile.h"

#include <QCoreApplication>
#include <QTranslator>

namespace Viewkit {
namespace {

// Qt's own texts, such as those of a field's menu, come from the program's language texts too: the id is the
// English text without its key marks.
class QtTexts : public QTranslator {
public:
    using QTranslator::QTranslator;
    bool isEmpty() const override { return false; }
    QString translate(const char*, const char* source, const char*, int) const override {
        const QString id = QString::fromUtf8(source).remove('&');
        const QString text = TextOfId(id);
        return text == id ? QString() : text;
    }
};

const RunsIn begin(Phase::WithQt, [] { QCoreApplication::installTranslator(new QtTexts(qApp)); });

} // namespace
} // namespace Viewkit
