#include "platform/viewkit/dialog/FilePanel.h"

#include "platform/viewkit/Application.h"
#include "platform/viewkit/app/Barrier.h"
#include "platform/viewkit/dialog/Answers.h"
#include "platform/viewkit/layout/LayoutFile.h"

#include <QAction>
#include <QFileDialog>
#include <QFileIconProvider>
#include <QFileSystemModel>
#include <QHeaderView>
#include <QMenu>
#include <QMimeDatabase>
#include <QSplitter>
#include <QStandardPaths>
#include <QStyledItemDelegate>
#include <QTreeView>

namespace Viewkit {
namespace {

void Report(ZQ::UI::INativeFileDialogCallback& callback, const std::vector<std::wstring>& paths) {
    CMiniComPointerT<IDllList> list;
    if (!paths.empty())
        list.Adopt(static_cast<IDllList*>(CreateCommonData("IDllList")));
    for (const std::wstring& path : paths) {
        CMiniComPointerT<IDllStringW> item;
        item.Adopt(static_cast<IDllStringW*>(CreateCommonData("IDllStringW")));
        item->Set(path.data(), static_cast<int>(path.size()));
        list->Add(item.Get());
    }
    Guarded("file panel", [&] { callback.OnFileSelected(!paths.empty(), list.Get()); });
}

void SetLabels(QFileDialog& panel, FilePanel kind, const QString& button) {
    const char* const action = kind == FilePanel::Save     ? "Save"
                               : kind == FilePanel::Folder ? "Choose"
                                                           : "Open";
    panel.setLabelText(QFileDialog::Accept, button.isEmpty() ? TextOfId(action) : button);
    panel.setLabelText(QFileDialog::Reject, TextOfId("Cancel"));
    panel.setLabelText(QFileDialog::LookIn, TextOfId("Folder"));
    panel.setLabelText(QFileDialog::FileName, TextOfId("File name"));
    panel.setLabelText(QFileDialog::FileType, TextOfId("File type"));
}

QString TitleOf(FilePanel kind, const FilePanelTexts& texts) {
    if (kind != FilePanel::Save)
        return texts.title;
    return TextOfId("Save as") + (texts.title.isEmpty() ? QString() : " - " + texts.title);
}

// Qt's own opens files to tell their kind. Where another user has put a pipe meanwhile, it waits for good.
class KindsByName : public QFileIconProvider {
public:
    QIcon icon(const QFileInfo& file) const override {
        if (file.isDir())
            return QFileIconProvider::icon(file);
        const QMimeType kind = KindOf(file);
        return QIcon::fromTheme(kind.iconName(),
                                QIcon::fromTheme(kind.genericIconName(), QFileIconProvider::icon(File)));
    }
    QString type(const QFileInfo& file) const override {
        return file.isDir() ? QFileIconProvider::type(file) : KindOf(file).comment();
    }

private:
    static QMimeType KindOf(const QFileInfo& file) {
        return QMimeDatabase().mimeTypeForFile(file, QMimeDatabase::MatchExtension);
    }
};

// Qt writes them in the system's language, which need not be the program's.
class FileDates : public QStyledItemDelegate {
    using QStyledItemDelegate::QStyledItemDelegate;
    void initStyleOption(QStyleOptionViewItem* option, const QModelIndex& index) const override {
        QStyledItemDelegate::initStyleOption(option, index);
        if (const auto* const files = qobject_cast<const QFileSystemModel*>(index.model()))
            option->text = files->lastModified(index).toString("yyyy-MM-dd HH:mm");
    }
};

// For Qt's own panel, where the desktop has none: it would cut the names of the places and the dates.
void MakeRoom(QFileDialog& panel) {
    constexpr int kWidth = 780, kHeight = 480, kPlaces = 160;
    if (auto* const splitter = panel.findChild<QSplitter*>()) {
        panel.resize(kWidth, kHeight);
        splitter->setSizes({kPlaces, kWidth - kPlaces});
    }
    if (auto* const files = panel.findChild<QTreeView*>()) {
        constexpr int kDate = 3; // of the columns
        files->setItemDelegateForColumn(kDate, new FileDates(files));
        files->header()->setStretchLastSection(false);
        files->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
        files->header()->setSectionResizeMode(0, QHeaderView::Stretch);
    }
}

// Qt shows the menus of its panel and drags files in loops of their own, and crashes if the panel closes
// meanwhile. Nothing is dragged here. The menus of the places and of the columns go, that of the files is
// shown without such a loop.
void AvoidLoops(QFileDialog& panel) {
    for (auto* const list : panel.findChildren<QAbstractItemView*>()) {
        list->setDragEnabled(false);
        list->setContextMenuPolicy(Qt::NoContextMenu);
        if (list->objectName() != "treeView" && list->objectName() != "listView")
            continue;
        list->disconnect(SIGNAL(customContextMenuRequested(QPoint)));
        list->setContextMenuPolicy(Qt::CustomContextMenu);
        QObject::connect(list, &QWidget::customContextMenuRequested, &panel, [&panel, list](QPoint place) {
            auto* const menu = new QMenu(list);
            menu->setAttribute(Qt::WA_DeleteOnClose);
            const auto add = [&](const char* name, bool isEnabled) {
                auto* const action = panel.findChild<QAction*>(name);
                action->setEnabled(isEnabled);
                menu->addAction(action);
            };
            const bool isFile = list->indexAt(place).isValid();
            add("qt_rename_action", isFile);
            add("qt_delete_action", isFile);
            add("qt_show_hidden_action", true);
            add("qt_new_folder_action", true);
            menu->popup(list->viewport()->mapToGlobal(place));
        });
    }
}

// What a name gets that is typed without an ending: the proposed name's, or else that of the only file type.
QString EndingOf(const FilePanelTexts& texts) {
    const QString proposed = QFileInfo(texts.name).suffix(), patterns = texts.filter.section('|', 1);
    const bool isOneType = patterns.startsWith("*.") && patterns.count('*') == 1;
    return proposed.isEmpty() && isOneType ? patterns.mid(2) : proposed;
}

void Prepare(QFileDialog& panel, FilePanel kind, const FilePanelTexts& texts) {
    panel.setAcceptMode(kind == FilePanel::Save ? QFileDialog::AcceptSave : QFileDialog::AcceptOpen);
    panel.setFileMode(kind == FilePanel::Save          ? QFileDialog::AnyFile
                      : kind == FilePanel::Folder      ? QFileDialog::Directory
                      : kind == FilePanel::OpenSeveral ? QFileDialog::ExistingFiles
                                                       : QFileDialog::ExistingFile);
    panel.setOption(QFileDialog::ShowDirsOnly, kind == FilePanel::Folder);
    static auto* const kinds = new KindsByName; // a thread of Qt's uses it, perhaps to the end
    panel.setIconProvider(kinds);
    SetLabels(panel, kind, texts.button);
    MakeRoom(panel);
    AvoidLoops(panel);
    if (const QStringList filters = NameFilters(texts.filter); !filters.isEmpty())
        panel.setNameFilters(filters);
    if (kind == FilePanel::Save) {
        // Qt's panel takes what stands between quotation marks for the whole name.
        panel.selectFile(QString(texts.name).replace('"', '\''));
        panel.setDefaultSuffix(EndingOf(texts));
    }
}

bool IsHiddenIn(const QString& home, const QString& folder) {
    return folder.startsWith(home + '/') && folder.indexOf("/.", home.size()) >= 0;
}

// Desktops and shells run what lies in some hidden folders. A link there may be called "Photos", and have
// come with a stranger's archive.
bool MaySaveTo(const QString& folder) {
    const QString real = QFileInfo(folder).canonicalFilePath();
    if (!IsHiddenIn(QDir::home().canonicalPath(), real) || IsHiddenIn(QDir::homePath(), folder))
        return true;
    const QString question = TextOfId("%1 leads to the hidden folder %2, where files may start by "
                                      "themselves. Do you want to save there?")
                                 .arg(QFileInfo(folder).fileName(), real);
    return ZQ::UI::GetApplication()->GetServiceContainer()->GetDialogService()->MessageBox(
               nullptr, question.toStdWString().c_str(), L"", ZQ::UI::ButtonsOKCancel, 0, 0, 0) ==
           ZQ::UI::AnswerOK;
}

void ReportIfMeant(FilePanel kind, ZQ::UI::INativeFileDialogCallback& callback,
                   const std::vector<std::wstring>& paths) {
    const QString path = paths.empty() ? QString() : QString::fromStdWString(paths.front());
    const bool isSaved = kind == FilePanel::Save || kind == FilePanel::Folder;
    const bool isMeant =
        path.isEmpty() || !isSaved || MaySaveTo(kind == FilePanel::Folder ? path : QFileInfo(path).path());
    Report(callback, isMeant ? paths : std::vector<std::wstring>());
}

} // namespace

void ShowFilePanel(FilePanel kind, QWidget* owner, const FilePanelTexts& texts,
                   ZQ::UI::INativeFileDialogCallback* callback) {
    const CMiniComPointerT<ZQ::UI::INativeFileDialogCallback> held(callback);
    if (!held)
        return;
    if (const auto answer = Answers::NextFilePanel())
        return ReportIfMeant(kind, *held, *answer);

    static QString lastFolder = QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation);
    // Qt would take a folder that isn't there for the name of a file.
    const QString wanted = texts.folder.isEmpty() ? lastFolder : texts.folder;
    auto* const panel =
        new QFileDialog(owner, TitleOf(kind, texts), QFileInfo::exists(wanted) ? wanted : QDir::homePath());
    Prepare(*panel, kind, texts);
    panel->setAttribute(Qt::WA_DeleteOnClose);
    QObject::connect(panel, &QDialog::finished, [kind, panel, held](int result) {
        std::vector<std::wstring> paths;
        if (result == QDialog::Accepted) {
            lastFolder = panel->directory().path();
            for (const QString& path : panel->selectedFiles())
                paths.push_back(path.toStdWString());
        }
        ReportIfMeant(kind, *held, paths);
    });
    panel->open();
}

QStringList NameFilters(const QString& filter) {
    QStringList filters;
    const QStringList parts = filter.split('|');
    for (qsizetype i = 0; i < parts.size(); i += 2) {
        const bool labelled = i + 1 < parts.size();
        QStringList patterns = parts[labelled ? i + 1 : i].split(';', Qt::SkipEmptyParts);
        patterns.replaceInStrings(QStringLiteral("*.*"), QStringLiteral("*"));
        if (!patterns.isEmpty())
            filters << (labelled ? parts[i] : patterns.join(' ')) + " (" + patterns.join(' ') + ")";
    }
    return filters;
}

} // namespace Viewkit
