#include <QApplication>
#include <QShortcut>
#include <QWebEngineView>

// A window with an empty browser view, and nothing else.
int main(int argc, char** argv) {
    QApplication application(argc, argv);
    QWebEngineView view;
    const QShortcut quit(QKeySequence("Ctrl+Q"), &view);
    QObject::connect(&quit, &QShortcut::activated, &application, &QCoreApplication::quit);
    view.resize(1180, 760);
    view.show();
    return application.exec();
}
