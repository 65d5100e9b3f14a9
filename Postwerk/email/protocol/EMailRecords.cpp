/*
 * Implements the lookups that take more than one key: nested texts, the list of references, and
 * the fields of a mail part that depend on its header. Part getters go through m_header, which the
 * constructor takes from the part's own record, while the content and the children are read from
 * the part itself.
 */
#include "Postwerk/email/protocol/EMailRecords.h"

#include "Postwerk/email/protocol/EMailUtils.h"
#include "platform/mailwire/record/DllJsonData.h"

#include <boost/algorithm/string/join.hpp>

namespace Varnu::PluginNS {

std::string DumpJson(IDllJsonData* record) {
    CMiniComPointerT<IDllStringA> text;
    if (!record || !record->Dump(text.Receive()))
        return {};
    // The stated length is used, so a null character inside the text does not cut it short.
    return {text->GetCString(), static_cast<std::size_t>(text->GetLength())};
}

std::string CRecordReader::ReadString(const char* nested, const char* key) const {
    const auto record = ReadRecord(nested);
    return record ? record->GetString(key) : "";
}

CMiniComPointerT<IDllJsonData> CRecordReader::ReadRecord(const char* key) const {
    CMiniComPointerT<IDllJsonData> record;
    m_record->GetJsonData(key, record.Receive());
    return record;
}

std::vector<std::string> IEMailHeader::GetRefAsList() const {
    std::vector<std::string> references;
    CMiniComPointerT<IDllList> items;
    if (const auto list = ReadRecord("references"); list && list->GetList(items.Receive())) {
        for (int i = 0; i < items->GetCount(); ++i) {
            CMiniComPointerT<IDllJsonData> item;
            // Each item is a bare text and not an object, so there is no key to ask for.
            if (items->GetItem(i, item.ReceiveVoid()))
                references.emplace_back(item->GetString(nullptr));
        }
    }
    return references;
}

std::string IEMailHeader::GetRefList() const {
    return boost::join(GetRefAsList(), ";");
}

IEMailContentPart::CHeader::CHeader(CMiniComPointerT<IDllJsonData> header) : CRecordReader(header.Get()) {
    // A part without a header gets an empty object, so that Get can return a reference and the
    // getters need no null check.
    if (!m_record)
        m_record = new DllJsonData(json11::Json::object{});
}

IEMailContentPart::IEMailContentPart(IDllJsonData* part)
    : CRecordReader(part)
    , m_header(ReadRecord("header")) {}

int IEMailContentPart::GetEncoding() const {
    // BASE64 gives 3; a missing or unknown name gives 0, the index of 7bit.
    return EncodingUtils::StrConvert(m_header.ReadString("content-transfer-encoding", "encoding"));
}

// This one key holds its dot itself.
bool IEMailContentPart::IsInline() const {
    return m_header.Get().GetInt32("content-disposition.inline") == 1;
}

bool IEMailContentPart::IsAttachment() const {
    // A part without the disposition is neither inline nor an attachment.
    return m_header.Get().HasItem("content-disposition") && !IsInline();
}

std::string IEMailContentPart::GetFileName() const {
    const std::string name = m_header.ReadString("content-disposition", "filename");
    return name.empty() ? m_header.ReadString("content-type", "name") : name;
}

int IEMailContentPart::GetLength() const {
    // The header's number comes first, as the content may be absent and its data length would then
    // be 0.
    return m_header.Get().HasItem("length") ? m_header.Get().GetInt32("length") : GetDataLength();
}

const char* IEMailContentPart::GetData() const {
    return m_record->HasItem("content") ? m_record->GetStringData("content") : nullptr;
}

std::vector<boost::shared_ptr<IEMailContentPart>> IEMailContentPart::GetChildren() const {
    return ReadList<IEMailContentPart>("children");
}

} // namespace Varnu::PluginNS
