/*
 * Brings a new connection to the point where folders can be opened. The constructor secures the
 * line if configured so, reads the greeting, tries STARTTLS on a line still in the clear, signs in
 * and queues an ID command. What the server can do steers the choices on the way, so
 * m_capabilities is filled before Has is asked, and emptied and filled anew after STARTTLS and
 * after the sign-in.
 */
#include "platform/mailwire/imap/Session.h"

#include "platform/mailwire/mime/Gmime.h"

// How a session begins.

namespace Mailwire {

namespace {

std::string Base64(const std::string& bytes) {
    // The size goes along because the bytes may hold a NUL, as those for AUTHENTICATE PLAIN do.
    return GlibText(g_base64_encode(reinterpret_cast<const guchar*>(bytes.data()), bytes.size())).get();
}

std::string Announce(const std::string& literal) {
    return " {" + std::to_string(literal.size()) + "}";
}

} // namespace

Session::Session(const ServerConfig& config, const Wake& wake)
    : Session(config, std::make_unique<Stream>(config.host, config.port, wake)) {}

Session::Session(const ServerConfig& config, std::unique_ptr<Stream> stream) : m_stream(std::move(stream)) {
    if (config.tls)
        m_stream->StartTls();
    m_isSecure = config.tls;
    const bool isSignedIn = Greet();
    // A session greeted with PREAUTH is past the state in which IMAP allows STARTTLS.
    if (!m_isSecure && !isSignedIn && Has("STARTTLS"))
        Secure();
    // Stands before SignIn, so that no password goes out on a line that has to be secure and
    // isn't.
    if (!m_isSecure && (MustBeSecure(config) || (Has("LOGINDISABLED") && !isSignedIn)))
        Break(Fault::Certificate, "The mail server offers no secure connection");
    if (m_isSecure)
        NoteSecureLine(GetAddress(config));
    if (!isSignedIn)
        SignIn(config);
    m_reader.OnSignedIn();
    m_lastUse = BootClock::now();
    if (Has("ID")) { // some open no folder without it; the answer is read with the next one
        // A refusal of ID is no reason to give up a session that has just signed in.
        Queue(R"(ID ("name" "Zorvan"))").mayFail = true;
        Flush();
    }
}

bool Session::Greet() {
    const Response greeting = Receive();
    // Comes before the check of the greeting's kind, which would call a farewell unreadable.
    if (m_isDismissed)
        Break(Fault::Lost, "The mail server closed the connection");
    const bool isSignedIn = greeting.kind.Is("PREAUTH");
    if (!greeting.IsData() || !(isSignedIn || greeting.kind.Is("OK")))
        Break(Fault::Unreadable, "The mail server's reply is unreadable");
    RequireCapabilities();
    return isSignedIn;
}

// Anybody on the line could speak to the person in the server's name, so its words are not told.
void Session::RunInClear(const std::string& command) {
    try {
        Run(command);
    } catch (const Failure& failure) {
        // Code 0 is taken for the server's refusal and gets a fixed text; any other failure goes
        // on unchanged.
        if (failure.GetResult().code == 0)
            Break(Fault::Certificate, "The mail server refuses a secure connection");
        throw;
    }
}

void Session::Secure() {
    RunInClear("STARTTLS");
    // What was read along with the answer to STARTTLS would otherwise pass for something that came
    // encrypted.
    if (m_reader.HasUnread()) // sent by somebody between us and the server
        Break(Fault::Certificate, "The mail server spoke before the connection was secure");
    m_stream->StartTls();
    m_isSecure = true;
    // What was told in the clear is dropped. NoteCapabilities also ignores a new list while an old
    // one is there.
    m_capabilities.clear();
    RequireCapabilities();
}

void Session::SignIn(const ServerConfig& config) {
    // The length 3 keeps the NUL among the signs looked for; without it the literal would end
    // there.
    if ((config.email + config.password).find_first_of(std::string("\r\n\0", 3)) != std::string::npos)
        throw Failure(Refused(Refusal::Layer, "The name or password holds a line break"));
    // Made before the capabilities are cleared, as MakeSignIn chooses by them.
    const std::vector<std::string> command = MakeSignIn(config);
    m_capabilities.clear(); // a server tells its guests less
    RunInPieces(command);
    RequireCapabilities();
}

// The first piece is the command; each further one waits until the server asks for it.
std::vector<std::string> Session::MakeSignIn(const ServerConfig& config) const {
    const std::string &name = config.email, &password = config.password;
    // A server that refuses a token tells why, and waits for an empty line.
    if (config.oauth)
        return {"AUTHENTICATE XOAUTH2 " + Base64("user=" + name + "\1auth=Bearer " + password + "\1\1"), ""};
    const bool mayLogIn = !Has("LOGINDISABLED");
    // A quoted string carries ASCII alone, so other names and passwords take one of the ways
    // below.
    if (mayLogIn && g_str_is_ascii((name + password).c_str()))
        return {"LOGIN " + Quote(name) + " " + Quote(password)};
    if (Has("AUTH=PLAIN"))
        return {"AUTHENTICATE PLAIN", Base64('\0' + name + '\0' + password)};
    // As literals, whose sizes count bytes: "ann" with "pw" gives "LOGIN {3}", "ann {2}" and "pw".
    if (mayLogIn)
        return {"LOGIN" + Announce(name), name + Announce(password), password};
    if (Has("AUTH=LOGIN"))
        return {"AUTHENTICATE LOGIN", Base64(name), Base64(password)};
    throw Failure(Refused(Refusal::Layer, "The mail server takes no password"));
}

// Most servers tell them unasked.
void Session::RequireCapabilities() {
    if (m_capabilities.empty())
        m_isSecure ? Run("CAPABILITY") : RunInClear("CAPABILITY");
    if (m_capabilities.empty())
        Break(Fault::Unreadable, "The mail server does not tell what it can do");
}

void Session::NoteCapabilities(const Response& response) {
    if (!m_capabilities.empty())
        return;
    // The list comes as data of its own, or in a status as in "OK [CAPABILITY IMAP4rev1 ID]",
    // where the leading word must first be taken off.
    std::string_view names = response.IsStatus() ? response.GetCode() : response.rest;
    if (!(response.IsStatus() ? Value::Take(names) : response.kind).Is("CAPABILITY"))
        return;
    // Stored in capitals, since Has compares exactly.
    while (const Value name = Value::Take(names))
        m_capabilities.insert(GlibText(g_ascii_strup(name.GetText().c_str(), -1)).get());
}

} // namespace Mailwire
