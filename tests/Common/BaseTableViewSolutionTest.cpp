#include "DllUIWrapper/controls/table/BaseTableViewSolution.h"
#include "DllUIWrapper/controls/Controls.h"
#include "DllUIWrapper/form/XmlForm.h"
#include "platform/viewkit/Testing.h"

#include <gtest/gtest.h>

#include <boost/make_shared.hpp>

using namespace Varnu::UI;
using ZQ::Testing::Settle;

namespace {

class CNumberCell : public CBaseControlCellT<CNumberCell> {
public:
    static int GetHeight() { return 20; }
    void DoInit() { Attach(CXmlUIHelper::CreateXmlViewFromFile("test/number.xml")); }
    void SetData(const boost::shared_ptr<int>& number) {
        GetControl()->SetText(std::to_wstring(*number).c_str());
    }
};

// Holds 70 numbers and shows 30 more with each page.
class CNumbers : public Varnu::CBaseTableViewSolution<CNumbers, int, CNumberCell> {
public:
    void OnAttach() { Load(); }
    void LoadNextPage() {
        ++s_requests;
        ++m_page;
        Load();
    }
    void Load() {
        const int count = std::min(70, (m_page + 1) * 30);
        ItemList numbers;
        for (int i = 0; i < count; ++i)
            numbers.push_back(boost::make_shared<int>(i));
        SetListData(std::move(numbers), count < 70);
    }
    void ScrollToEnd() {
        m_table.ScrollTo({0, GetRowCount(0) - 1});
        Settle();
    }
    std::wstring TextOf(int row) {
        auto* const view = m_table.GetVisibleCellByIndex({0, row});
        return view ? view->GetText() : L"not in sight";
    }

    static inline int s_requests = 0;
    int m_page = 0;
};

class BaseTableViewSolution : public testing::Test {
protected:
    void SetUp() override {
        ZQ::Testing::AddLayout("test/number.xml", "<text/>");
        ZQ::Testing::AddLayout(
            "test/numbers.xml",
            R"(<window width="300" height="200"><table name="table" weight="1"/></window>)");
        m_form = new CXmlForm("test/numbers.xml");
        m_form->BuildUI();
        m_form->Show();
        Settle();
    }
    void TearDown() override {
        m_form->Close();
        Settle();
    }

    std::unique_ptr<CNumbers> m_numbers = std::make_unique<CNumbers>();
    CXmlForm* m_form = nullptr;
};

TEST_F(BaseTableViewSolution, LoadingRowBringsOnePageEachTimeItIsSeenUntilAllIsThere) {
    m_numbers->Attach(m_form->FindControl("table"));
    Settle();
    EXPECT_EQ(m_numbers->m_page, 0);
    EXPECT_EQ(m_numbers->TextOf(0), L"0");

    m_numbers->ScrollToEnd();
    EXPECT_EQ(m_numbers->GetRowCount(0), 60);
    EXPECT_EQ(m_numbers->GetSectionCount(), 2);
    m_numbers->ScrollToEnd();
    EXPECT_EQ(m_numbers->GetSectionCount(), 1);
    m_numbers->ScrollToEnd();
    EXPECT_EQ(m_numbers->TextOf(69), L"69");
    EXPECT_EQ(m_numbers->m_page, 2);
}

// The table isn't needed for it: the row is asked for as it would.
TEST_F(BaseTableViewSolution, RequestOfAFormerListOrOfOneThatIsGoneDoesNothing) {
    CNumbers::s_requests = 0;
    m_numbers->Load();
    CMiniComPointerT<ZQ::UI::IUIObject> row = m_numbers->GetView({1, 0}, nullptr);
    m_numbers->Load();
    Settle();
    EXPECT_EQ(CNumbers::s_requests, 0);
    row = m_numbers->GetView({1, 0}, row.Get());
    m_numbers.reset();
    Settle();
    EXPECT_EQ(CNumbers::s_requests, 0);
}

} // namespace
