/*
 * Walks the ui folder below the program's resources and builds each XML file in it but look.xml,
 * as a menu, a window or a plain view, whichever its text suggests. A file that fails is reported
 * by name and the walk goes on.
 */
#include "tests/support/Files.h"
#include "tests/viewkit/Helpers.h"

#include <gtest/gtest.h>

#include <filesystem>

namespace {

namespace fs = std::filesystem;

} // namespace

// A wrong word in one of them would be found only by whoever opens that window.
TEST(LayoutFiles, AllOfTheProgramLoad) {
    const fs::path folder = fs::path(Services().GetPathService()->GetResourceFolder()) / "ui";
    auto& layouts = *Services().GetXmlUIService();
    int count = 0;
    for (const auto& entry : fs::recursive_directory_iterator(folder)) {
        const std::string name = fs::relative(entry.path(), folder).generic_string();
        if (entry.path().extension() != ".xml" || name == "look.xml")
            continue;
        ++count;
        const std::string text = ReadFile(entry.path());
        if (text.find("<menu") != std::string::npos) {
            const CMiniComPointerT<ZQ::UI::IQueryObject> menu = layouts.LoadMenu(name.c_str());
            EXPECT_TRUE(menu) << name;
        } else if (text.find("<window") != std::string::npos) {
            const CMiniComPointerT<ZQ::UI::INativeWindow> window = layouts.CreateNativeWindow(name.c_str());
            EXPECT_TRUE(window) << name;
            // A failed load must not end the walk, so nothing is called on a null window.
            if (window)
                window->Close(1);
        } else {
            const CMiniComPointerT<ZQ::UI::IUIObject> view = layouts.CreateView(name.c_str());
            EXPECT_TRUE(view) << name;
        }
    }
    // With no files the loop would check nothing and pass.
    EXPECT_GT(count, 0);
    ZQ::Testing::Settle();
}
