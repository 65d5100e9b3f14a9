#include "platform/viewkit/Application.h"
#include "platform/viewkit/Controls.h"
#include "platform/viewkit/Services.h"
#include "platform/viewkit/Testing.h"

#include <cstdlib>
#include <cstring>
#include <iostream>

namespace {

// The window of the layout, or one around the view that it describes.
ZQ::UI::INativeWindow* Open(ZQ::UI::INativeXmlUIService& layouts, const char* name) {
    if (auto* const window = layouts.CreateNativeWindow(name))
        return window;
    ZQ::UI::IUIObject* const view = layouts.CreateView(name);
    if (!view)
        return nullptr;
    ZQ::Testing::AddLayout("frame.xml", "<window><panel name=\"place\" weight=\"1\"/></window>");
    auto* const window = layouts.CreateNativeWindow("frame.xml");
    int width = 0, height = 0;
    layouts.GetLayoutSize(name, &width, &height);
    window->SetRect({0, 0, width ? width : 400, height ? height : 300});
    static_cast<ZQ::UI::IContainerAction*>(window->FindControl("place")->GetAction("IContainerAction"))
        ->AddChild(view);
    return window;
}

} // namespace

int main(int count, char** arguments) {
    if (count < 3) {
        std::cerr << "layout_picture LAYOUT PNG [dark]\n";
        return 2;
    }
    setenv("QT_QPA_PLATFORM", "offscreen", 0);
    auto& services = *ZQ::UI::CreateApplication()->GetServiceContainer();
    ZQ::Testing::SetDarkLook(count > 3 && std::strcmp(arguments[3], "dark") == 0);
    auto* const window = Open(*services.GetXmlUIService(), arguments[1]);
    if (window)
        window->Show();
    const bool saved = window && ZQ::Testing::SavePicture(window, arguments[2]);
    ZQ::Testing::End();
    return saved ? 0 : 1;
}
