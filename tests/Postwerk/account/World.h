#pragma once

#include "Postwerk/account/EMailDomainInfo.h"
#include "platform/oauth/Settings.h"
#include "platform/viewkit/Window.h"
#include "tests/mailwire/servers/AuthServer.h"
#include "tests/mailwire/servers/Dovecot.h"
#include "tests/mailwire/servers/NameServer.h"
#include "tests/mailwire/servers/Postfix.h"

#include <gtest/gtest.h>

#include <filesystem>

// The servers that all tests of this program share. The provider database knows them as "home.example" (by
// its domain), as "gmail.com" and as "oauth2"; the name server says that "home.example" hosts "firm.example".
struct World {
    static World& Get();
    World();

    // For the OAuth component, with a browser in which the person does what `provider` is set to.
    static OAuth::Settings OAuthSettings();

    Dovecot imap;
    Postfix smtp{imap};
    AuthServer provider;
    NameServer names;
};

// Begins with that world and OAuth set up; ends without accounts and windows.
class InWorld : public testing::Test {
protected:
    InWorld();
    ~InWorld() override;

    World& world = World::Get();
};

std::filesystem::path DataPath(const std::string& name);
void LoadPlugIn(const std::string& name);
std::wstring Text(const char* id);
std::wstring ServerSays(const std::wstring& words);
// The open window whose layout has this id, or null.
ZQ::UI::INativeWindow* FindWindow(const std::string& id);
ZQ::UI::INativeWindow* WaitForWindow(const std::string& id);
// The next message box or toast.
std::wstring WaitForMessage();
