#pragma once

#include "tests/mailwire/servers/ServerFolder.h"

#include <string>
#include <vector>

class Dovecot;
class Postfix;

// A home folder that is signed in to the tests' servers, and a copy of the program that trusts their
// certificates. Both go with this object.
class SampleHome {
public:
    // The first user's is the current account; without users there is none.
    SampleHome(const Dovecot& imap, const Postfix* smtp, const std::vector<std::string>& users,
               const std::string& language = "en");

    // Makes it the home of every program that this process starts from now on.
    void Enter() const;
    std::string GetProgram() const { return m_folder / "bundle/zorvan"; }
    std::string GetDataFolder() const { return m_folder / ".local/share/Zorvan"; }

private:
    void CopyProgram() const;

    ServerFolder m_folder;
};
