/*
 * Follows forms built from a layout through their life: building, showing, closing and being
 * freed, then placing them on the screen. CSampleFormT writes each step into a list of events, and
 * the tests compare that list to fix the order. Two kinds of ownership are covered: a plain form
 * is created with new and goes after its window has closed, while a shared one lives as long as
 * either its window or a shared pointer holds it. Since closing is completed by the event loop,
 * Settle comes before the checks for the end of a form.
 */
#include "DllUIWrapper/controls/Controls.h"
#include "DllUIWrapper/form/FormScreenUtils.h"
#include "DllUIWrapper/form/PopupBaseForm.h"
#include "DllUIWrapper/form/XmlUIHelper.h"
#include "DllUIWrapper/platform/DllApplication.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "platform/viewkit/Testing.h"

#include <boost/make_shared.hpp>
#include <gmock/gmock.h>

using namespace Varnu;
using namespace ZQ::Testing;
using testing::ElementsAre;
using ZQ::Types::ZQRect;

namespace {

constexpr const char* kLayout = "test/form.xml";

// Has to run before a form is created, because forms find the layout by the name in kLayout.
void AddFormLayout() {
    AddLayout(kLayout, R"(
        <window id="sample" text="Sample" width="300" height="200">
          <text name="caption_tex"/>
          <edit name="name"/>
          <button name="ok" text="OK"/>
        </window>)");
}

// Writes down what happens to it.
template <class Base>
class CSampleFormT : public Base {
public:
    // Only a reference to the list is kept, and the destructor still writes to it, so the list
    // must outlive the form.
    explicit CSampleFormT(std::vector<std::string>& events) : Base(kLayout), m_events(events) {}
    ~CSampleFormT() override { m_events.push_back("freed"); }

    void BuildUI() override {
        // Must come first, since the button is looked up among the controls that the base builds.
        Base::BuildUI();
        // The hardest case for the form's life: it closes itself in its own click handler and then
        // runs a nested event loop there. The handler goes on to use m_events, so the form must
        // not be freed inside that loop.
        m_ok.Attach(this->FindControl("ok"), [this] {
            this->Close();
            UILoop::Post([] {});
            CDllApplication::RunLoop(); // as a message box would
            m_events.push_back("clicked");
        });
    }
    void OnOpened() override { m_events.push_back("opened"); }
    // Setting cancel keeps the window open, and OnClosed is then not called.
    void Closing(bool& cancel) override {
        m_events.push_back("closing");
        cancel = m_keepOpen;
    }
    void OnClosed() override { m_events.push_back("closed"); }
    void KeyDown(const ZQ::Types::NativeWindowKeyInfo& info, bool&) override {
        m_events.push_back("key " + std::to_string(info.key));
    }

    bool m_keepOpen = false;
    UI::CButton m_ok;

private:
    std::vector<std::string>& m_events;
};

// Not deleted by the tests; it is freed after its window has closed.
class CPlainForm : public CSampleFormT<UI::CXmlForm> {
public:
    using CSampleFormT::CSampleFormT;
};

// Must be created with boost::make_shared, as BuildUI needs a shared pointer that already owns the
// form.
class CSharedForm : public CSampleFormT<UI::CXmlFormT<CSharedForm>> {
public:
    using CSampleFormT::CSampleFormT;
};

} // namespace

TEST(XmlForm, ClosesFromItsOwnButtonAndIsFreedOnceAfterwards) {
    AddFormLayout();
    std::vector<std::string> events;
    auto* form = new CPlainForm(events);
    form->BuildUI();
    form->Show();
    Settle();
    EXPECT_TRUE(form->IsVisible());
    // A refused attempt leaves only "closing" in the list, and the form can be closed again later.
    form->m_keepOpen = true;
    form->Close();
    EXPECT_THAT(events, ElementsAre("opened", "closing"));
    form->m_keepOpen = false;
    Click(form->m_ok.GetControl());
    Settle();
    // The second "closing" comes from the button. That "freed" follows "clicked" shows that the
    // form waits for its handler to return.
    EXPECT_THAT(events, ElementsAre("opened", "closing", "closing", "closed", "clicked", "freed"));
}

TEST(XmlForm, HearsKeysFromAnEditField) {
    AddFormLayout();
    std::vector<std::string> events;
    auto* form = new CPlainForm(events);
    form->BuildUI();
    form->Show();
    Settle();
    form->FindControl("name")->SetFocus();
    // Drops "opened", so that only the key remains to compare.
    events.clear();
    // The edit field has the focus, yet the form hears the key too, and only once. 27 is the value
    // of KeyEscape.
    PressKey(ZQ::Types::KeyEscape);
    EXPECT_THAT(events, ElementsAre("key 27"));
    form->Close();
    Settle();
}

TEST(XmlForm, SharedOneLivesAsLongAsItsWindowOrItsHolder) {
    AddFormLayout();
    std::vector<std::string> events;
    auto form = boost::make_shared<CSharedForm>(events);
    form->BuildUI();
    // Taken beforehand, because after the reset the test has no other way to reach the window.
    ZQ::UI::INativeWindow* const window = form->GetNativeWindow();
    form.reset();
    // The window alone now keeps the form alive; closing it is what frees the form.
    EXPECT_THAT(events, ElementsAre());
    window->Close(1);
    Settle();
    EXPECT_THAT(events, ElementsAre("closing", "closed", "freed"));

    events.clear();
    form = boost::make_shared<CSharedForm>(events);
    form->BuildUI();
    form->Close();
    Settle();
    // The other way round: the window has ended while the test still holds the form. A further
    // Close then does nothing, so no second "closing" is written.
    EXPECT_EQ(form->GetNativeWindow(), nullptr);
    form->Close();
    EXPECT_THAT(events, ElementsAre("closing", "closed"));
}

TEST(XmlForm, LateTasksMayUseAFormAndItsControlsAfterTheEndOfItsWindow) {
    AddFormLayout();
    std::vector<std::string> events;
    const auto form = boost::make_shared<CSharedForm>(events);
    form->BuildUI();
    UI::CEditView name;
    name.Attach(form->FindControl("name"));
    UI::CControlPanel panel;
    // The parent has to be fetched while the window still exists.
    panel.Attach(name.GetControl()->GetParent());
    form->Close();
    Settle();

    // These stand for work that was posted earlier and arrives too late. The wrappers must notice
    // that their controls are gone, ignore the calls and return empty values.
    name.SetText(L"late");
    name.SetReadOnly(true);
    name.SetOnClick([] {});
    name.RemoveFromParent();
    panel.RemoveAndFreeAll();
    EXPECT_EQ(name.GetText(), L"");
    EXPECT_EQ(name.GetControl(), nullptr);
    form->Show();
    form->MoveTo(10, 10);
    form->SetWindowsText(L"late", true);
    EXPECT_EQ(form->FindControl("name"), nullptr);
    EXPECT_FALSE(form->IsVisible());
    EXPECT_FALSE(form->IsIconic());
}

TEST(XmlForm, SharedOneRefusesToBuildWithoutASharedPointer) {
    AddFormLayout();
    std::vector<std::string> events;
    auto form = std::make_unique<CSharedForm>(events);
    // The exception is what boost throws when an object asks for a shared pointer to itself and
    // none owns it. The form is left intact and can still be deleted, which happens once.
    EXPECT_THROW(form->BuildUI(), boost::bad_weak_ptr);
    form.reset();
    Settle();
    EXPECT_THAT(events, ElementsAre("freed"));
}

TEST(XmlForm, ShowsItsTitleInTheCaptionToo) {
    AddFormLayout();
    auto* form = new UI::CXmlForm(nullptr, kLayout);
    // With true the text goes to the window title and also to the control named caption_tex. Both
    // must show the markup characters as they are.
    form->SetWindowsText(L"Inbox & <b>more</b>", true);
    EXPECT_STREQ(form->GetNativeWindow()->GetTitle(), L"Inbox & <b>more</b>");
    EXPECT_STREQ(form->FindControl("caption_tex")->GetText(), L"Inbox & <b>more</b>");
    EXPECT_EQ(form->FindControl("missing"), nullptr);
    EXPECT_EQ(form->GetId(), "sample");
    form->Close();
    Settle();
}

TEST(XmlForm, KeepsItsPlaceWhenResizedOrLimited) {
    AddFormLayout();
    auto* form = new UI::CXmlForm(kLayout);
    form->Show();
    Settle();
    form->MoveTo(100, 120);
    form->Resize(400, 250);
    EXPECT_EQ(form->GetWindowRect(), (ZQRect{100, 120, 400, 250}));
    // Called twice because a form that already lies inside must stay where it is, however often it
    // is limited.
    UI::CFormScreenUtils::LimitInScreen(form);
    UI::CFormScreenUtils::LimitInScreen(form);
    EXPECT_EQ(form->GetWindowRect(), (ZQRect{100, 120, 400, 250}));
    // Lies outside on the left and far below; x is brought back to 0.
    form->MoveTo(-50, 100000);
    UI::CFormScreenUtils::LimitInWorkSpace(form);
    const ZQRect limited = form->GetWindowRect();
    EXPECT_EQ(limited.x, 0);
    // A second call must not shift the form any further.
    UI::CFormScreenUtils::LimitInWorkSpace(form);
    EXPECT_EQ(form->GetWindowRect(), limited);
    form->Close();
    Settle();
}

TEST(PopupForm, ClosesWhenTheUserClicksOnAnotherWindow) {
    AddFormLayout();
    std::vector<std::string> events;
    auto* below = new UI::CXmlForm(kLayout);
    below->Show();
    class CPopup : public CSampleFormT<UI::CPopupBaseFormT<CPopup>> {
    public:
        using CSampleFormT::CSampleFormT;
    };
    // Declared after events, so it is destroyed first and can still write "freed".
    const auto popup = boost::make_shared<CPopup>(events);
    popup->BuildUI();
    popup->ShowNoActive();
    Settle();
    EXPECT_TRUE(popup->IsVisible());
    Click(below->FindControl("name"));
    Settle();
    // The click ends the window of the popup, while the form itself remains until its pointer
    // goes.
    EXPECT_EQ(popup->GetNativeWindow(), nullptr);
    below->Close();
    Settle();
}

TEST(FormScreenUtils, LimitsARectangleToItsBound) {
    // The bound of the first five cases reaches from 100 to 900. A rectangle at 850 that is 200
    // wide moves to 900 - 200 = 700. One of 850 is too wide and is put against the right edge, at
    // 900 - 850 = 50. For one of 1000 that would give -100, but it stops at 0. In the last case 0
    // - 2000 stops at -1920, the left edge of the bound.
    const struct {
        ZQRect bound, rect;
        int x;
    } cases[] = {
        {{100, 0, 800, 600}, {50, 10, 200, 100}, 100},
        {{100, 0, 800, 600}, {850, 10, 200, 100}, 700},
        {{100, 0, 800, 600}, {300, 10, 200, 100}, 300},
        {{100, 0, 800, 600}, {300, 10, 850, 100}, 50},
        {{100, 0, 800, 600}, {300, 10, 1000, 100}, 0},
        {{-1920, 0, 1920, 600}, {-100, 10, 200, 100}, -200}, // a screen on the left of the main one
        {{-1920, 0, 1920, 600}, {-100, 10, 2000, 100}, -1920},
    };
    for (const auto& [bound, rect, x] : cases) {
        ZQRect limited = rect;
        EXPECT_TRUE(UI::CFormScreenUtils::LimitInRect(bound, limited));
        // Only x may change here; the size is kept even where the rectangle does not fit.
        EXPECT_EQ(limited, (ZQRect{x, rect.y, rect.width, rect.height}));
    }
}

TEST(FormScreenUtils, SpreadsFormsAroundTheMiddle) {
    AddFormLayout();
    std::vector<UI::CXmlForm*> forms;
    for (int i = 0; i < 3; ++i)
        forms.push_back(new UI::CXmlForm(kLayout));
    UI::CFormCascadeUtils::ArrageForm(forms);
    ZQ::Types::ZQPoint center;
    UI::CFormScreenUtils::GetScreenCenterPt(center);
    // The middle form has its top left corner on the centre. The first and the third both lie 32
    // to the left and above, at the same place.
    const int shifts[] = {32, 0, 32};
    for (int i = 0; i < 3; ++i) {
        EXPECT_EQ(forms[i]->GetWindowRect().x, center.x - shifts[i]);
        EXPECT_EQ(forms[i]->GetWindowRect().y, center.y - shifts[i]);
        forms[i]->Close();
    }
    Settle();
}

TEST(XmlUIHelper, ReadsTheHeightOfALayout) {
    AddFormLayout();
    // The height is that of the outermost element; a missing layout gives 0, or null when a view
    // is wanted.
    EXPECT_EQ(UIHelper::ReadXmlHeight(kLayout), 200);
    EXPECT_EQ(UIHelper::ReadXmlHeight("test/missing.xml"), 0);
    EXPECT_EQ(UI::CXmlUIHelper::CreateXmlViewFromFile("test/missing.xml"), nullptr);
}
