#pragma once

#include "platform/viewkit/Exchange.h"

#include <QMimeData>
#include <QString>
#include <QUrl>

#include <memory>
#include <string>

namespace Viewkit {

// What the program gives away. Files are written at once and stay until the program ends: nobody tells when
// the receiver has read them.
class ExchangeData : public CBaseMiniComImplT<ExchangeData, ZQ::UI::IWriteExchangeData> {
public:
    void SetText(const wchar_t* text) override { m_text = QString::fromWCharArray(text); }
    void SetFiles(IDllList* names, IDllList* contents) override;

    bool HasFiles() const { return !m_files.isEmpty(); }
    bool IsEmpty() const { return m_text.isEmpty() && m_files.isEmpty(); }
    std::unique_ptr<QMimeData> ToMime() const;

private:
    QString m_text;
    QList<QUrl> m_files;
};

// What was dragged or copied, as the program reads it.
class ReceivedData {
public:
    explicit ReceivedData(const QMimeData* data, bool mayHoldFiles = true)
        : m_data(data)
        , m_mayHoldFiles(mayHoldFiles) {}

    bool HasText() const { return m_data && m_data->hasFormat("text/plain"); }
    QString Text() const { return HasText() ? m_data->text() : QString(); }
    bool HasFiles() const;
    bool GetFiles(IDllList** out) const;
    QUrl WebAddress() const; // empty when there is none
    // To a file that isn't offered as such, or to nothing.
    bool HasUnfitLink() const;

private:
    const QMimeData* m_data;
    bool m_mayHoldFiles;
};

// What a drag brings, for the length of one call to the program.
class DropParam : public CBaseMiniComImplT<DropParam, ZQ::UI::IDragDropParam> {
public:
    explicit DropParam(const ReceivedData& data) : m_data(data) {}
    void Expire() { m_data = ReceivedData(nullptr); }

    bool HasText() override { return m_data.HasText(); }
    const wchar_t* GetText() override;
    bool HasFiles() override { return m_data.HasFiles(); }
    bool GetFiles(IDllList** out) override { return m_data.GetFiles(out); }

private:
    ReceivedData m_data;
    std::wstring m_text;
};

CMiniComPointerT<IDllStringW> ToDllString(const QString& text);

} // namespace Viewkit
