#include "DllUIWrapper/controls/table/TableViewWrapper.h"
#include "DllUIWrapper/form/XmlForm.h"
#include "DllUIWrapper/helper/DllUtils.h"
#include "DllUIWrapper/platform/DllApplication.h"
#include "kernel/Extcore.h"
#include "platform/viewkit/Controls.h"
#include "tests/CloudFile/NetDisk.h"

using ZQ::UI::IUIObject;

namespace {

struct Delegate : CBaseMiniComImplT<Delegate, ICloudFilePluginDelegate> {
    void OnGetCloudFiles(bool, IDllList* items) override {
        for (int i = 0; items && i < items->GetCount(); ++i) {
            CMiniComPointerT<INetDiskItemInfo> item;
            items->GetItem(i, item.ReceiveVoid());
            names.push_back(item->GetName());
            EXPECT_EQ(Fetch(item->GetUrl()).size(), item->GetSize());
        }
    }
    std::vector<std::string> names;
};

class WindowTest : public NetDiskTest {
protected:
    ~WindowTest() override {
        for (const auto& window : CDllApplication::GetWindows())
            window->Close(1);
        Settle();
    }

    std::wstring File(const std::string& name, std::size_t size) {
        MakeRandomFile(folder / name, size, std::hash<std::string>()(name));
        return Varnu::Wide(folder / name);
    }
    void Open(ICloudFilePluginDelegate* withDelegate) {
        plugin->PopForSelect(account.c_str(), nullptr, withDelegate);
    }
    // As a compose window does.
    void UploadOverAWindow(const std::vector<std::wstring>& paths) {
        AddLayout("parent.xml", R"(<window width="300" height="200"/>)");
        auto* const parent = new UI::CXmlForm("parent.xml");
        parent->Show();
        CMiniComPointerT<IDllList> files;
        DllUtils::WStringListToDllList(paths, files.Receive());
        plugin->ShowForUploading(account.c_str(), files.Get(), parent->GetNativeWindow(), delegate.Get());
    }

    static bool Reads(const char* control, const std::wstring& text) {
        return WaitFor([&] { return FindInWindows(control) && FindInWindows(control)->GetText() == text; });
    }
    static bool IsGone(const char* control) {
        return WaitFor([&] { return !FindInWindows(control); });
    }
    static IUIObject* FindRow(const std::wstring& name) {
        UI::CTableViewWrapper table;
        table.Attach(FindInWindows("cloudfile_list"));
        std::vector<ZQ::UI::index_path_t> paths;
        table.GetVisibleCells(paths);
        for (const auto& path : paths)
            if (auto* const row = table.GetVisibleCellByIndex(path);
                row && row->FindChild("file_name") && row->FindChild("file_name")->GetText() == name)
                return row;
        return nullptr;
    }
    // Waits until the row is there, and shows or hides that control.
    static IUIObject* Row(const std::wstring& name, const char* control = "file_name", bool visible = true) {
        if (!WaitFor([&] {
                return FindRow(name) && bool(FindRow(name)->FindChild(control)->GetVisible()) == visible;
            }))
            throw std::runtime_error("no such row");
        return FindRow(name);
    }
    static int PositionOf(IUIObject* bar) {
        return static_cast<ZQ::UI::IProgressBarAction*>(bar->GetAction("IProgressBarAction"))->GetPosition();
    }

    const CMiniComPointerT<ICloudFilePlugin> plugin =
        ExtcoreNS::CreateComponent<ICloudFilePlugin>(kCloudFilePluginId);
    const CMiniComPointerT<Delegate> delegate = new Delegate;
};

TEST_F(WindowTest, AStoredFileIsHandedOverAtOnceAndAResumedOneWhenItIsWhole) {
    const std::vector paths{File("resumed", 10 * MiB), File("stored", 10)};
    disk.Upload(folder / "stored");
    store.SetFault("part2 refuse");
    disk.Upload(folder / "resumed");
    store.SetFault("part2 stall");
    UploadOverAWindow(paths);
    ASSERT_TRUE(Reads("progress_text", L"0/1 , 50%"));
    EXPECT_THAT(delegate->names, ElementsAre("stored"));
    store.SetFault("");
    EXPECT_TRUE(IsGone("progress_text"));
    EXPECT_THAT(delegate->names, ElementsAre("stored", "resumed"));
}

TEST_F(WindowTest, WhoClosesTheProgressToGoOnWritingGetsTheFileAllTheSame) {
    store.SetFault("part2 stall");
    UploadOverAWindow({File("large", 10 * MiB)});
    ASSERT_TRUE(Reads("progress_text", L"0/1 , 50%"));
    FindInWindows("progress_text")->GetWindow()->Close(1);
    ASSERT_TRUE(IsGone("progress_text"));
    store.SetFault("");
    EXPECT_TRUE(WaitFor([&] { return !delegate->names.empty(); }));
    EXPECT_THAT(delegate->names, ElementsAre("large"));
}

TEST_F(WindowTest, WhoClosesTheWindowWhileTheFileIsStillReadGetsItAllTheSame) {
    UploadOverAWindow({File("large", 10 * MiB)});
    CDllApplication::GetWindows().at(0)->Close(1);
    EXPECT_TRUE(WaitFor([&] { return !delegate->names.empty(); }));
    EXPECT_THAT(delegate->names, ElementsAre("large"));
    EXPECT_TRUE(IsGone("progress_text"));
}

TEST_F(WindowTest, OneContentIsHandedOverByEachNameThatWasPicked) {
    for (const char* name : {"first", "second"})
        MakeRandomFile(folder / name, 10);
    UploadOverAWindow({Varnu::Wide(folder / "first"), Varnu::Wide(folder / "second")});
    EXPECT_TRUE(WaitFor([&] { return !delegate->names.empty(); }));
    EXPECT_THAT(delegate->names, ElementsAre("first", "second"));
}

TEST_F(WindowTest, NeitherAFailedNorACancelledUploadIsHandedOver) {
    store.SetFault("complete login");
    UploadOverAWindow({File("failed", 10)});
    EXPECT_THAT(Messages(), SizeIs(1));
    disk.Finish("failed");
    ASSERT_TRUE(IsGone("progress_text"));

    store.SetFault("part2 stall");
    UploadOverAWindow({File("small", 10), File("large", 10 * MiB)});
    ASSERT_TRUE(Reads("progress_text", L"1/2 , 75%"));
    Click(FindInWindows("cancel"));
    store.Reset();
    EXPECT_TRUE(IsGone("progress_text"));
    EXPECT_FALSE(disk.Record("large"));
    EXPECT_THAT(delegate->names, ElementsAre("small"));
    File("later", 12 * MiB);
    disk.Upload(folder / "later");
    EXPECT_EQ(store.Count("complete"), 1);
}

TEST_F(WindowTest, AFileIsUploadedAgainAndInsertedOnlyWhenItIsWhole) {
    Open(nullptr);
    EXPECT_TRUE(Reads("cloudfile_total", L"(0)"));
    EXPECT_FALSE(FindInWindows("btn_panel")->GetVisible());
    Open(delegate.Get());
    EXPECT_EQ(CDllApplication::GetWindows().size(), 1u);

    store.SetFault("part2 cut");
    AnswerFilePanel({File("talk.webm", 10 * MiB)});
    Click(FindInWindows("btn_upload"));
    DoubleClick(Row(L"talk.webm", "btn_reupload")->FindChild("file_name"));
    store.SetFault("part2 stall");
    Click(Row(L"talk.webm")->FindChild("btn_reupload"));
    EXPECT_TRUE(WaitFor([&] { return PositionOf(Row(L"talk.webm")->FindChild("progress_bar")) == 50; }));
    Click(FindInWindows("btn_insert"));
    EXPECT_THAT(delegate->names, IsEmpty());
    EXPECT_THAT(Messages(), Contains(HasSubstr(L"Only files that are uploaded")));

    store.SetFault("");
    Row(L"talk.webm", "progress_bar", false);
    EXPECT_TRUE(Reads("used_space", L"10.0 M"));
    Click(FindInWindows("btn_insert")); // it has stayed selected
    EXPECT_THAT(delegate->names, ElementsAre("talk.webm"));
    EXPECT_TRUE(IsGone("cloudfile_list"));
}

TEST_F(WindowTest, WhatWasUploadedLastIsWhatIsInserted) {
    File("former", 10);
    disk.Upload(folder / "former");
    Open(delegate.Get());
    Click(Row(L"former")->FindChild("file_name"));
    AnswerFilePanel({File("one", 10), File("two", 10), Varnu::Wide(folder / "former")});
    Click(FindInWindows("btn_upload"));
    for (const char* name : {"one", "two"}) {
        Row(Varnu::Wide(std::filesystem::path(name)));
        disk.Finish(name);
    }
    Row(L"one", "progress_bar", false);
    Row(L"two", "progress_bar", false);
    Click(FindInWindows("btn_insert"));
    EXPECT_THAT(delegate->names, UnorderedElementsAre("one", "two", "former"));
}

TEST_F(WindowTest, WhatWasUploadedAgainIsWhatIsInserted) {
    const std::pair<const char*, std::function<void(IUIObject*)>> ways[] = {
        {"button", [](auto* row) { Click(row->FindChild("btn_reupload")); }},
        {"menu", [](auto* row) {
             Click(row->FindChild("file_name"), Button::Right);
             PickFromMenu(L"Upload again");
         }}};
    for (const auto& [name, uploadAgain] : ways) {
        File(name, 10);
        store.SetFault("initiate refuse");
        disk.Upload(folder / name);
        store.SetFault("");
        Open(delegate.Get());
        const std::wstring shown = Varnu::Wide(std::filesystem::path(name));
        uploadAgain(Row(shown, "btn_reupload"));
        Row(shown, "progress_bar", false);
        Click(FindInWindows("btn_insert"));
        EXPECT_TRUE(IsGone("cloudfile_list")) << name;
        EXPECT_THAT(delegate->names, Contains(name));
    }
}

TEST_F(WindowTest, TheMenuOffersWhatCanBeDoneWithTheFile) {
    File("whole", 10);
    File("failed", 10);
    disk.Upload(folder / "whole");
    store.SetFault("initiate refuse");
    disk.Upload(folder / "failed");
    Open(delegate.Get());
    Click(Row(L"failed")->FindChild("file_name"), Button::Right);
    ASSERT_TRUE(WaitFor([] { return !MenuTitles().empty(); }));
    EXPECT_THAT(MenuTitles(), ElementsAre(L"Upload again", L"Cancel and remove"));
    PickFromMenu(L"Cancel and remove");
    EXPECT_TRUE(WaitFor([] { return !FindRow(L"failed"); }));
    EXPECT_TRUE(Reads("cloudfile_total", L"(1)"));
    Click(Row(L"whole")->FindChild("file_name"), Button::Right);
    ASSERT_TRUE(WaitFor([] { return !MenuTitles().empty(); }));
    EXPECT_THAT(MenuTitles(), ElementsAre(L"Insert"));
    PickFromMenu(L"Insert");
    EXPECT_TRUE(IsGone("cloudfile_list"));
    EXPECT_THAT(delegate->names, ElementsAre("whole"));
}

TEST_F(WindowTest, ARowTellsHowLongItsLinkIsValid) {
    const std::pair<int, const wchar_t*> cases[] = {
        {0, L"30 days"}, {695, L"2 days"}, {696, L"24 hours"}, {800, L"0 hours"}};
    for (const auto& [hours, text] : cases) {
        const record_ptr record = Bean::CCloudFileInfoBean::CreateNew(std::to_string(hours), "");
        record->m_fileName = record->m_guid;
        record->m_createDate -= hours * 3600;
        record->m_len = 5ull << 30;
        disk.context->CloudFileInfoManager()->AddNewBeans({record});
    }
    Open(nullptr);
    for (const auto& [hours, text] : cases)
        EXPECT_STREQ(Row(std::to_wstring(hours))->FindChild("create_date")->GetText(), text);
    EXPECT_STREQ(Row(L"0")->FindChild("file_size")->GetText(), L"5120.0 M");
}

} // namespace
