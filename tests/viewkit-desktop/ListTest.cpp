#include "tests/viewkit-desktop/Desktop.h"
#include "tests/viewkit/TableFixture.h"

#include <gtest/gtest.h>

#include <numeric>

using namespace ZQ::UI;

TEST(List, TheRowThatIsScrolledUnderThePointerKnowsIt) {
    ZQ::Testing::AddLayout("row.xml", R"(<panel height="60"/>)");
    Lists lists;
    lists.rowHeight = 60;
    lists.sections = {{1, std::vector<item_id_t>(50)}};
    std::iota(lists.sections[0].rows.begin(), lists.sections[0].rows.end(), 100);
    int entered = -1;
    lists.dress = [&](IUIObject* view, index_path_t path) {
        view->SetEvent(GuiEvent::MouseEntered, new FunctionEvent([&entered, path] { entered = path.row; }));
    };
    const TestWindow window(R"(<window width="200" height="300"><table name="list" weight="1"/></window>)");
    auto* const table = window.As<ITableViewAction>("list", "ITableViewAction");
    table->SetAdapter(&lists);
    table->NotifyDataSetChanged();
    window->MoveTo(100, 100);
    TheDesktop().Activate(window.Get());
    TheDesktop().Start({"xdotool", "mousemove", "150", "155"});
    EXPECT_TRUE(ZQ::Testing::WaitFor([&] { return entered == 0; }));
    TheDesktop().Start({"xdotool", "click", "5"});
    EXPECT_TRUE(ZQ::Testing::WaitFor([&] { return entered == 1; })) << entered;
    table->SetAdapter(nullptr);
}
