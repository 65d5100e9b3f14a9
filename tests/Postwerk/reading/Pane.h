#pragma once

#include "Postwerk/email/ui/reading/EMailRenderView.h"
#include "platform/viewkit/Browser.h"
#include "platform/viewkit/Testing.h"

#include <gmock/gmock.h>

#include <memory>

using namespace ZQ::Testing;

// Looks into the page of a browser control, and uses it with the real mouse. In the scripts, $(selector) and
// $$(selector) find elements of the page, and frames() gives the documents of its mails.
class PageProbe {
public:
    // Made before the page's bridge, it also sees the calls that the bridge takes.
    explicit PageProbe(ZQ::UI::IUIObject* control);

    // The value as a text.
    std::string Eval(const std::string& expression, int milliseconds = 60'000) const;
    testing::AssertionResult Becomes(const std::string& expression,
                                     const std::string& expected = "true") const;
    // Each brings the element into sight first.
    void Click(const std::string& element, Button button = Button::Left) const;
    ZQ::Types::ZQPoint PlaceOf(const std::string& element) const;
    const std::vector<std::string>& Calls() const { return m_heard->calls; }
    // Into the folder that the environment names as PICTURES, if it does.
    void SavePictures(const std::string& name) const;

private:
    struct Heard {
        std::vector<std::string> calls, values;
    };

    ZQ::UI::IUIObject* const m_control;
    IChromeViewAction* const m_view;
    const std::shared_ptr<Heard> m_heard = std::make_shared<Heard>();
};

// The open window with this id, or null.
CMiniComPointerT<ZQ::UI::INativeWindow> WindowWithId(const std::string& id);
int CountWindows(const std::string& id);

// A reading view in a window of its own, as the main window has it.
class Pane {
public:
    explicit Pane(const boost::shared_ptr<Varnu::CEMailContext>& context, int width = 664, int height = 760);
    ~Pane();

    // Returns when the conversation's cards are there.
    void ShowMail(int mailId, int folderId = 0, const std::vector<int>& targets = {}) const;

    const CMiniComPointerT<ZQ::UI::INativeWindow> window;
    const PageProbe page{window->FindControl("email_content")};
    boost::shared_ptr<Varnu::PluginNS::IEMailRenderViewAction> view;
};

// The window that shows a stored mail as it will be printed. It closes with this.
class Paper {
public:
    Paper(const boost::shared_ptr<Varnu::CEMailContext>& context, int mailId);
    ~Paper();

    const CMiniComPointerT<ZQ::UI::INativeWindow> window;
    const PageProbe page{window->FindControl("viewer")};
};

// Writes down what the desktop is asked to open, while it lives.
struct Opened {
    Opened();
    ~Opened();
    std::vector<std::string> all;
};
