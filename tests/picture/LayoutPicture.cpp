/*
 * Draws one layout into a picture file, without a screen. The layout is opened as a window or put
 * into a frame, then the words of the command line are followed: first those about the look, the
 * size and what goes into which place, then those that show or fill controls. Only then is the
 * window shown and saved.
 */
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/PlatformMLanguage.h"
#include "DllUIWrapper/helper/SingletonSupport.h"
#include "LinguaPack/DllMultiLang.h"
#include "platform/viewkit/Application.h"
#include "platform/viewkit/Controls.h"
#include "platform/viewkit/Table.h"
#include "platform/viewkit/Testing.h"

#include <boost/algorithm/string.hpp>

#include <cstdio>
#include <cstdlib>
#include <iostream>
#include <list>

// The words that it takes are described in platform/viewkit/LAYOUT.md.
namespace {

using namespace ZQ::UI;

// Takes the name to ask for and the type to cast to from one word, so that they can't differ. The
// callers take null to mean that the control doesn't offer the interface.
#define ACTION(Interface, control) static_cast<Interface*>((control)->GetAction(#Interface))

INativeXmlUIService& Layouts() {
    return *GetApplication()->GetServiceContainer()->GetXmlUIService();
}

// The window of the layout, or one around the view that it describes.
INativeWindow* Open(const char* name) {
    if (auto* const window = Layouts().CreateNativeWindow(name))
        return window;
    IUIObject* const view = Layouts().CreateView(name);
    if (!view)
        return nullptr;
    ZQ::Testing::AddLayout("frame.xml", "<window><panel name=\"place\" weight=\"1\"/></window>");
    auto* const window = Layouts().CreateNativeWindow("frame.xml");
    int width = 0, height = 0;
    Layouts().GetLayoutSize(name, &width, &height);
    // Width and height fall back one by one, so a layout with only a width of 320 becomes 320 by
    // 300.
    window->SetRect({0, 0, width ? width : 400, height ? height : 300});
    ACTION(IContainerAction, window->FindControl("place"))->AddChild(view);
    return window;
}

void ShowAll(IUIObject* control) {
    control->SetVisible(1);
    if (auto* const panel = ACTION(IContainerAction, control))
        for (int i = 0; i < panel->GetChildCount(); ++i)
            ShowAll(panel->GetChildAt(i));
}

void ShowWithWhatIsAround(IUIObject* control) {
    control->SetVisible(1);
    IUIObject* const around = control->GetParent();
    if (!around)
        return;
    // Being visible is not enough for a page that isn't the current one. The walk goes up one
    // parent at a time, so the control is the direct child that the container knows as a page.
    if (auto* const pages = ACTION(IPageContainer, around))
        pages->ShowPage(control);
    ShowWithWhatIsAround(around);
}

// `texts` may be several, with "|" between them: one for each row. An empty one leaves the control as it is.
void Fill(IUIObject* control, const std::string& texts, int row) {
    std::vector<std::string> parts;
    boost::split(parts, texts, boost::is_any_of("|"));
    // With "Ann|Bob" the even rows get Ann and the odd ones Bob. Splitting gives at least one part
    // even for an empty text, so the division is never by zero.
    const std::wstring text = Varnu::CCodecConvertHelper::Utf8ToUnicode(parts[row % parts.size()]);
    if (text.empty())
        return;
    if (auto* const image = ACTION(IImageViewAction, control))
        image->SetLetter(text.c_str(), ("avatar_" + std::to_string(row % 6 + 1)).c_str());
    else
        control->SetText(text.c_str());
    control->SetVisible(1);
}

// Acts on the words that name one of the controls within this one.
void Dress(IUIObject* root, const std::vector<std::string>& words, int row = 0) {
    for (const std::string& word : words) {
        // Only the first sign splits, so "title=a=b" sets the text "a=b". Without one, substr
        // takes the whole word as a name.
        const std::size_t sign = word.find('=');
        IUIObject* const control = root->FindChild(word.substr(0, sign).c_str());
        if (word == "all")
            ShowAll(root);
        else if (control && sign == std::string::npos)
            ShowWithWhatIsAround(control);
        else if (control)
            Fill(control, word.substr(sign + 1), row);
    }
}

class SampleRows : public ITableViewAdapter {
public:
    SampleRows(std::string layout, std::vector<std::string> words)
        : m_layout(std::move(layout))
        , m_words(std::move(words)) {}

    int GetSectionCount() override { return 1; }
    int GetRowCount(int) override { return 6; }
    item_id_t GetItemId(index_path_t path) override { return path.row + 1; }
    int GetViewType(index_path_t) override { return 0; }
    int GetSectionItemHeight(int) override { return 0; }
    int GetItemHeight(index_path_t) override {
        int width = 0, height = 0;
        Layouts().GetLayoutSize(m_layout.c_str(), &width, &height);
        return height;
    }
    // Builds a new view each time and leaves the offered one unused, so no row shows what was
    // filled in for another.
    IUIObject* GetView(index_path_t path, IUIObject*) override {
        IUIObject* const view = Layouts().CreateView(m_layout.c_str());
        if (view)
            Dress(view, m_words, path.row);
        return view;
    }

private:
    const std::string m_layout;
    const std::vector<std::string> m_words;
};

void PutInto(IUIObject* place, const std::string& layout, const std::vector<std::string>& words) {
    // The tables hold pointers to these adapters. A list doesn't move its elements when it grows,
    // and being static it outlives the windows.
    static std::list<SampleRows> adapters;
    if (auto* const table = ACTION(ITableViewAction, place)) {
        table->SetAdapter(&adapters.emplace_back(layout, words));
        table->NotifyDataSetChanged();
        // Selects the second row, so that the picture shows a selected row beside plain ones.
        ACTION(ITableViewSelectModel, place)->SelectItem({0, 1});
    } else if (auto* const panel = ACTION(IContainerAction, place)) {
        panel->AddChild(Layouts().CreateView(layout.c_str()));
    }
    ShowWithWhatIsAround(place);
}

void Follow(INativeWindow& window, const std::vector<std::string>& words) {
    // Sizes such as "390x844" are recognised before names. All words go on to the rows as well,
    // and each row picks those that name its own controls.
    for (const std::string& word : words) {
        const std::size_t plus = word.find('+');
        int width = 0, height = 0;
        if (word == "dark")
            ZQ::Testing::SetDarkLook(true);
        else if (std::sscanf(word.c_str(), "%dx%d", &width, &height) == 2)
            window.SetRect({0, 0, width, height});
        else if (IUIObject* const place = window.FindControl(word.substr(0, plus).c_str());
                 place && plus != word.npos)
            PutInto(place, word.substr(plus + 1), words);
    }
    // Comes after the loop, so that a word can also name a control in a layout that a later word
    // has put in.
    Dress(ZQ::Testing::RootOf(&window), words);
}

} // namespace

int main(int count, char** arguments) {
    if (count < 3) {
        std::cerr << "layout_picture LAYOUT PNG [dark] [cn] [WxH] [all] [NAME] [NAME=TEXT] [NAME+LAYOUT]\n";
        return 2;
    }
    // The 0 leaves a platform that is already set as it is. Qt reads the variable when the
    // application is created, so this has to come first.
    setenv("QT_QPA_PLATFORM", "offscreen", 0);
    CreateApplication();
    const std::vector<std::string> words(arguments + 3, arguments + count);
    Varnu::LangNS::EnableDllMultiLangSupport();
    CSingletonSupportT<PlatformMLanguage>::GetInstance()->SetLanguage(std::ranges::count(words, "cn") ? "cn"
                                                                                                      : "en");
    auto* const window = Open(arguments[1]);
    if (window) {
        Follow(*window, words);
        window->Show();
    }
    // A layout that can't be opened ends with 1, as a picture that can't be saved does. A wrong
    // call has ended with 2 before.
    const bool saved = window && ZQ::Testing::SavePicture(window, arguments[2]);
    ZQ::Testing::End();
    return saved ? 0 : 1;
}
