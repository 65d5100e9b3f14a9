// A mail account from the command line, through the same interfaces as the program:
//
//   mail_tool HOST:PORT USER list
//   mail_tool HOST:PORT USER sync FOLDER
//   mail_tool HOST:PORT USER download FOLDER UID PART
//   mail_tool HOST:PORT USER send RECIPIENT SUBJECT [FILE...]   (reads the mail's HTML from the input)
//
// The password stands in MAIL_PASSWORD, a token in MAIL_TOKEN; MAIL_TRUST names a file with certificates to
// trust instead of the system's. The ports 143, 25 and 587 speak plainly until the server offers TLS.

#include "kernel/Extcore.h"
#include "platform/mailwire/account/Config.h"
#include "tests/mailwire/client/FolderStore.h"

#include <cstdlib>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <iostream>

namespace {

std::string Environment(const char* name) {
    const char* value = std::getenv(name);
    return value ? value : "";
}

int Report(const Outcome& outcome) {
    if (outcome.IsSuccess())
        return 0;
    std::cerr << "failed: " << outcome.code << "/" << outcome.response << " " << Dump(outcome.detail.Get())
              << "\n";
    return 1;
}

int List(MailClient& client) {
    const Outcome outcome = client.Ask([](auto& lib, auto* cb) { lib.ListFolder(cb); });
    if (outcome.IsSuccess())
        std::cout << Dump(outcome.detail.Get()) << "\n";
    return Report(outcome);
}

int Sync(MailClient& client, const char* folder) {
    const auto store = FolderStore::Create();
    CMiniComPointerT<IEMailFolderSync> sync;
    client.GetLib().CreateSyncFolder(folder, store->MakePolicy().Get(), sync.Receive());
    sync->Start();
    const bool finished = store->WaitForFinish();
    for (const auto& [uid, mail] : store->GetMails())
        std::cout << uid << "\t" << mail.flags << "\t" << mail.subject << "\n";
    for (const Outcome& error : store->GetErrors())
        Report(error);
    return finished ? 0 : 1;
}

int Download(MailClient& client, const char* folder, const char* uid, const char* part) {
    const Outcome outcome = client.Download(folder, static_cast<unsigned>(std::stoul(uid)), part);
    std::cout << outcome.bytes;
    return Report(outcome);
}

std::string ReadAll(std::istream& input) {
    return {std::istreambuf_iterator<char>(input), {}};
}

int Send(MailClient& client, const std::string& sender, const char* recipient, const char* subject,
         const std::vector<std::string>& files) {
    const auto mail = client.CreateMail();
    mail->SetFrom("", sender.c_str());
    mail->AddTo("", recipient);
    mail->SetSubject(subject);
    mail->SetDate(static_cast<int>(std::time(nullptr)));
    mail->SetBody(ReadAll(std::cin).c_str());
    for (const std::string& file : files) {
        std::ifstream input(file, std::ios::binary);
        const std::string content = ReadAll(input);
        mail->AddAttachment("application/octet-stream", std::filesystem::path(file).filename().c_str(),
                            content.data(), static_cast<int>(content.size()));
    }
    return Report(client.StartSend(*mail).get());
}

} // namespace

int main(int argc, char** argv) {
    const std::string command = argc > 3 ? argv[3] : "";
    Settings settings;
    const std::string address = argc > 1 ? argv[1] : "";
    (command == "send" ? settings.smtpAddress : settings.imapAddress) = address;
    for (const char* port : {":143", ":25", ":587"})
        settings.tls &= !address.ends_with(port);
    settings.user = argc > 2 ? argv[2] : "";
    settings.oauth = !Environment("MAIL_TOKEN").empty();
    settings.password = Environment(settings.oauth ? "MAIL_TOKEN" : "MAIL_PASSWORD");
    Mailwire::SetTrustFile(Environment("MAIL_TRUST"));

    MailClient client(ExtcoreNS::CreateComponent<IEMailSolution>("com.zorvan.email.solution"));
    client.SetConfig(settings);
    if (command == "list")
        return List(client);
    if (command == "sync" && argc == 5)
        return Sync(client, argv[4]);
    if (command == "download" && argc == 7)
        return Download(client, argv[4], argv[5], argv[6]);
    if (command == "send" && argc >= 6)
        return Send(client, settings.user, argv[4], argv[5], {argv + 6, argv + argc});
    std::cerr << "usage: mail_tool HOST:PORT USER list | sync FOLDER | download FOLDER UID PART | "
                 "send RECIPIENT SUBJECT [FILE...]\n";
    return 2;
}
