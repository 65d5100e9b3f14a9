/*
 * ExchangeData gathers text and files to be given away and turns them into Qt's mime data.
 * ReceivedData goes the other way: it reads mime data, which may be null, and tells local files
 * from web addresses by the URLs in it.
 */
#include "platform/viewkit/exchange/ExchangeData.h"

#include "platform/viewkit/exchange/SharedFiles.h"

#include <algorithm>

namespace Viewkit {

void ExchangeData::SetFiles(IDllList* names, IDllList* contents) {
    std::vector<std::pair<QString, QByteArray>> files;
    // Names and contents are paired by position, and the shorter list decides: three names with
    // two contents make two files. A missing list makes none.
    const int count = names && contents ? std::min(names->GetCount(), contents->GetCount()) : 0;
    for (int i = 0; i < count; ++i) {
        CMiniComPointerT<IDllStringW> name;
        CMiniComPointerT<IDllBuffer> content;
        names->GetItem(i, name.ReceiveVoid());
        contents->GetItem(i, content.ReceiveVoid());
        // A pair that lacks either half is skipped. QByteArray copies the bytes, so they outlast
        // the buffer.
        if (name && content)
            files.emplace_back(
                QString::fromWCharArray(name->GetCString()),
                QByteArray(static_cast<const char*>(content->GetData()), content->GetLength()));
    }
    m_files = WriteSharedFiles(files);
}

std::unique_ptr<QMimeData> ExchangeData::ToMime() const {
    auto data = std::make_unique<QMimeData>();
    // An empty part is left out, so that its format isn't offered to the receiver.
    if (!m_text.isEmpty())
        data->setText(m_text);
    if (!m_files.isEmpty())
        data->setUrls(m_files);
    return data;
}

bool ReceivedData::HasFiles() const {
    // One local file among the links is enough.
    return m_data && m_mayHoldFiles && std::ranges::any_of(m_data->urls(), &QUrl::isLocalFile);
}

// True as well for local files where m_mayHoldFiles forbids them.
bool ReceivedData::HasUnfitLink() const {
    return m_data && m_data->hasUrls() && !HasFiles() && WebAddress().isEmpty();
}

bool ReceivedData::GetFiles(IDllList** out) const {
    if (!HasFiles())
        return false;
    CMiniComPointerT<IDllList> files;
    files.Adopt(static_cast<IDllList*>(CreateCommonData("IDllList")));
    // Other links are passed over: two files and a web link give two entries.
    for (const QUrl& url : m_data->urls())
        if (url.isLocalFile())
            files->Add(ToDllString(url.toLocalFile()).Get());
    *out = files.Detach();
    return true;
}

QUrl ReceivedData::WebAddress() const {
    // The first link alone decides, so a local file in front hides a web address behind it.
    const QList<QUrl> urls = m_data ? m_data->urls() : QList<QUrl>();
    return urls.isEmpty() || urls.front().isLocalFile() ? QUrl() : urls.front();
}

const wchar_t* DropParam::GetText() {
    // Kept in a member because the caller gets a bare pointer, which is good until the next call.
    m_text = m_data.Text().toStdWString();
    return m_text.c_str();
}

CMiniComPointerT<IDllStringW> ToDllString(const QString& text) {
    CMiniComPointerT<IDllStringW> string;
    string.Adopt(static_cast<IDllStringW*>(CreateCommonData("IDllStringW")));
    const std::wstring wide = text.toStdWString();
    // The length is that of the wide text: where wchar_t has 32 bits, an emoji counts as one, but
    // as two in a QString.
    string->Set(wide.c_str(), static_cast<int>(wide.size()));
    return string;
}

} // namespace Viewkit
