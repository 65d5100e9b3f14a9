#include "platform/mailwire/account/sync/FolderReport.h"

#include "DllUIWrapper/helper/AsciiText.h"

#include <algorithm>
#include <set>

namespace Mailwire {

namespace {

using json11::Json;

// An open folder seems to be there when it is gone.
bool IsThere(Session& session, const std::string& rawName) {
    if (session.WasOpenedLast(rawName))
        session.Reopen("INBOX");
    try {
        ReadStatus(session, rawName);
        return true;
    } catch (const Failure& failure) {
        if (session.IsBroken())
            throw;
        return failure.GetResult().isTemporaryRefusal;
    }
}

// False when one of them is gone. It may have got another name.
bool HasStoredFolders(Account& account, Session& session, const Json::array& records) {
    bool hasAll = true;
    std::set<std::string> names;
    for (const Json& record : records)
        names.insert(Varnu::AsciiText::Lower(record["name"].string_value()));
    for (const std::string& name : account.GetFolders().GetStoredNames()) {
        if (names.contains(Varnu::AsciiText::Lower(name)))
            continue;
        if (IsThere(session, account.GetFolderNames().GetRawName(session, name)))
            throw Failure(Fault::Unreadable, "The mail server's list of folders lacks " + name);
        account.GetFolders().Forget(name);
        hasAll = false;
    }
    return hasAll;
}

bool HasMail(Account& account, const std::string& name) {
    return account.GetFolders().GetUidValidity(name) != 0 && !account.GetFolders().IsDeleted(name);
}

bool HasOthersBelow(const Json& record, const Json::array& records) {
    const std::string& delimiter = record["delimiter"].string_value();
    return !delimiter.empty() && std::ranges::any_of(records, [&](const Json& other) {
        return other["name"].string_value().starts_with(record["name"].string_value() + delimiter);
    });
}

} // namespace

Json::array ReportFolders(Account& account, Session& session) {
    FolderNames& names = account.GetFolderNames();
    const bool isFirst = !names.HasListed();
    Json::array records = names.List(session);
    if (records.empty())
        return records;
    if (HasStoredFolders(account, session, records) && isFirst) // it is wanted soon
        return records;
    std::vector<std::string> rawNames;
    for (const Json& record : records) {
        if (!Varnu::AsciiText::ContainsNoCase(record["tag"].string_value(), "\\Noselect"))
            rawNames.push_back(names.GetRawName(session, record["name"].string_value()));
    }
    const auto statuses = ReadStatuses(session, rawNames);
    for (Json& record : records) {
        const std::string rawName = names.GetRawName(session, record["name"].string_value());
        const auto status = statuses.find(rawName);
        Json::object told = record.object_items();
        if (status == statuses.end()) {
            // Some servers go on listing a deleted folder as if it were there, while others lie below it. One
            // whose mail the program has may only be damaged, and stays in sight.
            if (std::ranges::find(rawNames, rawName) != rawNames.end() &&
                !HasMail(account, record["name"].string_value()) && HasOthersBelow(record, records) &&
                !IsThere(session, rawName)) {
                told["tag"] = record["tag"].string_value() + " \\Noselect";
                record = std::move(told);
            }
            continue;
        }
        account.GetFolders().SetStatus(rawName, status->second);
        told["uidvalidity"] = static_cast<int>(status->second.state.uidValidity);
        // The program fetches a small folder unasked. What another user puts into his no server has checked.
        if (record["isofothers"].is_null())
            told["count"] = static_cast<int>(status->second.state.exists);
        record = std::move(told);
    }
    return records;
}

} // namespace Mailwire
