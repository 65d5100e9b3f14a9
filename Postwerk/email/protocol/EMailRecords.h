/*
 * Gives named getters to the JSON records in which mails, parts, addresses, folders and flags
 * arrive. CRecordReader keeps the record and knows how to step into a nested record or a list; the
 * classes derived from it add mainly the key names. A content list leads to IEMailContent, which
 * leads to the header and to the tree of parts. Nested readers are created anew at each call, so
 * two calls give two objects.
 */
#pragma once

#include "platform/mailwire/Records.h"

#include <boost/shared_ptr.hpp>

#include <string>
#include <vector>

// Typed readers over the records of the mail servers. Each holds its record and reads it on demand, on any
// thread. What a record lacks reads as an empty text, 0, an empty list or a null reader.
namespace Varnu::PluginNS {

// The record's JSON text; empty for a null record.
std::string DumpJson(IDllJsonData* record);

class CRecordReader {
public:
    // The pointer is taken unchecked and the key getters dereference it, so a null record suits
    // only the list classes and IEMailContent's Dump.
    explicit CRecordReader(IDllJsonData* record) : m_record(record) {}

protected:
    // A text of a nested record.
    std::string ReadString(const char* nested, const char* key) const;
    CMiniComPointerT<IDllJsonData> ReadRecord(const char* key) const;

    // A missing key gives a null pointer and not a reader over a null record, so a reader that
    // exists can be asked at once.
    template <class Reader>
    boost::shared_ptr<Reader> ReadNested(const char* key) const {
        const auto record = ReadRecord(key);
        return record ? boost::shared_ptr<Reader>(new Reader(record.Get())) : nullptr;
    }
    template <class Reader>
    std::vector<boost::shared_ptr<Reader>> ReadList(const char* key) const {
        // The temporary record lives until ReadItems returns, and the readers keep their own
        // items.
        return ReadItems<Reader>(ReadRecord(key).Get());
    }
    // Takes the list itself instead of a key, as the list classes need. An item that cannot be
    // fetched is left out, so three items with one failure give two readers, and positions may
    // differ from those in the list.
    template <class Reader>
    static std::vector<boost::shared_ptr<Reader>> ReadItems(IDllJsonData* list) {
        std::vector<boost::shared_ptr<Reader>> readers;
        CMiniComPointerT<IDllList> items;
        if (!list || !list->GetList(items.Receive()))
            return readers;
        for (int i = 0; i < items->GetCount(); ++i) {
            CMiniComPointerT<IDllJsonData> item;
            if (items->GetItem(i, item.ReceiveVoid()))
                readers.emplace_back(new Reader(item.Get()));
        }
        return readers;
    }

    CMiniComPointerT<IDllJsonData> m_record;
};

class IEMailAddress : public CRecordReader {
public:
    using CRecordReader::CRecordReader;

    std::string GetAddress() const { return m_record->GetString("email"); }
    std::string GetTitle() const { return m_record->GetString("name"); }
};

class IEMailHeader : public CRecordReader {
public:
    using CRecordReader::CRecordReader;
    using address_list_t = std::vector<boost::shared_ptr<IEMailAddress>>;

    std::string GetMessageId() const { return m_record->GetString("message-id"); }
    int GetDate() const { return m_record->GetInt32("date"); }
    boost::shared_ptr<IEMailAddress> GetFrom() const { return ReadNested<IEMailAddress>("from"); }
    address_list_t GetTo() const { return ReadList<IEMailAddress>("to"); }
    address_list_t GetCc() const { return ReadList<IEMailAddress>("cc"); }
    address_list_t GetBcc() const { return ReadList<IEMailAddress>("bcc"); }
    address_list_t GetReplyTo() const { return ReadList<IEMailAddress>("replyto"); }
    std::string GetSubject() const { return m_record->GetString("subject"); }
    std::vector<std::string> GetRefAsList() const;
    std::string GetRefList() const; // joined by ";"
};

// One node of a mail's part tree. The descriptive fields come from the nested header record, the
// content and the children from the part's own record.
class IEMailContentPart : public CRecordReader {
public:
    explicit IEMailContentPart(IDllJsonData* part);

    std::string GetPartId() const { return m_header.Get().GetString("partid"); }
    std::string GetMIMEType() const { return m_header.ReadString("content-type", "mime"); }
    std::string GetCharset() const { return m_header.ReadString("content-type", "charset"); }
    // A calendar part can name its method beside the type, as in text/calendar; method=REQUEST. An
    // empty value counts as none.
    bool HasMethod() const { return !m_header.ReadString("content-type", "method").empty(); }
    int GetEncoding() const; // an index into kEncodingArray
    std::string GetContentId() const { return m_header.Get().GetString("content-id"); }
    bool IsInline() const;
    bool IsAttachment() const; // the sender says so
    std::string GetFileName() const;
    int GetLength() const;
    // Counts the content that came with the record, whereas GetLength prefers the number in the
    // header.
    int GetDataLength() const { return m_record->GetStringLen("content"); }
    const char* GetData() const; // null when the record came without the part's content
    std::vector<boost::shared_ptr<IEMailContentPart>> GetChildren() const;
    std::string Dump() const { return DumpJson(m_record.Get()); }

private:
    // Opens ReadString to the part and keeps m_record non-null, which the constructor ensures and
    // Get relies on.
    class CHeader : public CRecordReader {
    public:
        explicit CHeader(CMiniComPointerT<IDllJsonData> header);
        using CRecordReader::ReadString;
        IDllJsonData& Get() const { return *m_record; }
    };

    // Read from m_record in the constructor, which works because the base class is initialised
    // first.
    CHeader m_header;
};

class IGMailInfo : public CRecordReader {
public:
    using CRecordReader::CRecordReader;

    // Gmail's thread and message ids are 64 bits wide and would not fit GetInt32, so both are read
    // as texts.
    std::string GetMessageThreadId() const { return m_record->GetString("x-gm-thrid"); }
    std::string GetMessageUniqueId() const { return m_record->GetString("x-gm-msgid"); }
};

class IEMailContent : public CRecordReader {
public:
    using CRecordReader::CRecordReader;

    int GetUID() const { return m_record->GetInt32("uid"); }
    int GetInternalDate() const { return m_record->GetInt32("serverdate"); }
    int GetFlags() const { return m_record->GetInt32("flag"); }
    boost::shared_ptr<IEMailHeader> GetHeader() const { return ReadNested<IEMailHeader>("header"); }
    boost::shared_ptr<IEMailContentPart> GetPart() const { return ReadNested<IEMailContentPart>("body"); }
    bool HasGMailInfo() const { return m_record->HasItem("gmail"); }
    boost::shared_ptr<IGMailInfo> GetGMailInfo() const { return ReadNested<IGMailInfo>("gmail"); }
    // Reads the header record directly, without an IEMailHeader; empty when the header or the key
    // is missing.
    std::string GetZorvanInfo() const { return ReadString("header", "x-zorvan-guid"); }
    std::string Dump() const { return DumpJson(m_record.Get()); }
};

class IEMailContentList : public CRecordReader {
public:
    using CRecordReader::CRecordReader;

    // The record itself is the list, so no key is involved, and a null record gives an empty list.
    std::vector<boost::shared_ptr<IEMailContent>> GetList() const {
        return ReadItems<IEMailContent>(m_record.Get());
    }
};

class IEMailFolder : public CRecordReader {
public:
    using CRecordReader::CRecordReader;

    std::string GetName() const { return m_record->GetString("name"); }
    std::string GetTag() const { return m_record->GetString("tag"); }
    std::string GetDelimiter() const { return m_record->GetString("delimiter"); }
    bool IsOfOthers() const { return m_record->GetInt32("isofothers") != 0; } // who can fill it, too
    // These two are not told each time.
    unsigned GetUidValidity() const { return static_cast<unsigned>(m_record->GetInt32("uidvalidity")); }
    // 0 may therefore mean an empty folder or a count that was not sent.
    int GetMailCount() const { return m_record->GetInt32("count"); }
};

class IEMailFolderList : public CRecordReader {
public:
    using CRecordReader::CRecordReader;

    std::vector<boost::shared_ptr<IEMailFolder>> GetList() const {
        return ReadItems<IEMailFolder>(m_record.Get());
    }
};

// Pairs a UID with its flag value alone, under the same two keys that IEMailContent reads beside
// the header and the body.
class IEMailFlagMap : public CRecordReader {
public:
    using CRecordReader::CRecordReader;

    int GetUID() const { return m_record->GetInt32("uid"); }
    int GetFlag() const { return m_record->GetInt32("flag"); }
};

} // namespace Varnu::PluginNS
