#pragma once

#include "DllUIWrapper/helper/NotifyItem.h"
#include "Postwerk/email/model/Forward.h"
#include "tests/Postwerk/support/SyncedAccount.h"

#include <filesystem>

// The server that the tests of this program share, unless they stop it.
Dovecot& SharedServer();

struct File {
    std::string name; // as it stands in the header, without quotes
    std::string bytes;
    std::string type = "application/octet-stream";
};

// Its text is part 1, the files are the parts 2, 3 and so on.
std::string MailWith(const std::string& subject, const std::vector<File>& files);
std::vector<File> NumberedFiles(int count);
std::string Base64(const std::string& bytes);
std::string EveryByte(std::size_t length);

boost::shared_ptr<Varnu::PluginNS::CEMailInfo> MailOf(const SyncedAccount& account, int mailId);
std::string WaitForText(const SyncedAccount& account, int mailId);

// The ids of the parts that were announced as downloaded, in their order.
struct Arrivals {
    explicit Arrivals(const SyncedAccount& account);
    bool WaitFor(std::size_t count) const;

    std::vector<std::string> parts;
    Varnu::UI::CTypedNotifyWrapper subscription;
};
