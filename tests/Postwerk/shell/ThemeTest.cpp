/*
 * Checks the themes: finding their packages, applying colours and images, remembering the choice,
 * previews, deletion and the shop interface for plug-ins. The fixture writes a usable theme
 * "night", a broken one and some names that are no themes, and counts the change notifications.
 * The manager is shared by the whole program, so the destructor returns it to the default look
 * before the packages are deleted.
 */
#include "MailForm.h"
#include "Packages.h"
#include "Postwerk/notify/GlobalNotificationManager.h"
#include "Postwerk/theme/ThemeManager.h"
#include "Postwerk/theme/ThemeShop.h"
#include "Python.h"
#include "TestAccounts.h"
#include "platform/viewkit/Application.h"
#include "platform/viewkit/Images.h"
#include "platform/viewkit/Services.h"
#include "platform/viewkit/Testing.h"

#include <gmock/gmock.h>

using namespace Varnu;
using namespace TestAccounts;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

namespace {

const auto choiceFile = [] { return Folder("theme_user.json"); };

ZQ::UI::INativeServiceContainer& Services() {
    return *ZQ::UI::GetApplication()->GetServiceContainer();
}

// Three parts, or none when the look has no such colour.
std::vector<int> Color(const char* name) {
    CMiniComPointerT<ZQ::UI::INativeColor> color;
    if (!Services().GetResourceService()->LoadColor(name, color.Receive()))
        return {};
    const auto value = color->GetColor();
    return {value.red, value.green, value.blue};
}

std::string PngOf(const char* image) {
    auto& images = *Services().GetImageService();
    const CMiniComPointerT<ZQ::Services::INativeImage> picture = images.GetImageByName(image);
    const CMiniComPointerT<ZQ::UI::INativeStream> png = images.EncodePng(picture.Get());
    // Gives room for 100000 bytes and is then cut to the number read, so that the package holds a
    // real picture.
    std::string bytes(100000, 0);
    bytes.resize(png->Read(bytes.data(), int(bytes.size())));
    return bytes;
}

class ThemeTest : public testing::Test {
protected:
    ThemeTest() {
        // The former test's ResetDefault has left a choice file behind.
        remove(choiceFile());
        WritePackage(Folder("theme/night.fs"), {{"theme.json", R"({"preview": "small@2x.png",
                          "colors": [{"colorid": "window", "color": "10,,20,30"}, {"colorid": "panel", "color": "1,2"},
                                     {"colorid": "line", "color": " 300x,0,0"}, {}],
                          "images": [{"imageid": "app_icon", "image": "small@2x.png"},
                                     {"imageid": "icon_error", "image": "none.png"}]})"},
                                                {"small@2x.png", PngOf("icon_error")}});
        WritePackage(Folder("theme/broken.fs"), {{"theme.json", "{"}});
        // These three must not be listed: a further ending, an ending in capitals, and a folder
        // named like a package.
        WriteFile(Folder("theme/old.fs.bak"), "");
        WriteFile(Folder("theme/OLD.FS"), "");
        create_directories(Folder("theme/folder.fs"));
        m_manager.AddTheme("");
    }
    ~ThemeTest() override {
        m_manager.ResetDefault();
        remove_all(Folder("theme"));
    }

    std::vector<std::string> List() {
        std::vector<std::string> ids;
        m_manager.GetThemeList(ids);
        return ids;
    }

    UI::CThemeManager& m_manager = *G::ThemeManager();
    // Stands before the subscription because the callback counts in it; members are destroyed in
    // reverse, so the counter outlives m_changed.
    int m_changes = 0;
    const UI::CTypedNotifyWrapper m_changed =
        G::GlobalNotificationManager()->onThemeChanged.Add([this] { ++m_changes; });
};

TEST_F(ThemeTest, ChangesTheLookAndRemembersTheChoice) {
    const auto former = Color("window");
    m_manager.ChangeTheme("night");
    // The empty part in "10,,20,30" is skipped.
    EXPECT_EQ(Color("window"), (std::vector{10, 20, 30}));
    // Two numbers are too few for a colour, which becomes black.
    EXPECT_EQ(Color("panel"), (std::vector{0, 0, 0}));
    // The blank and the "x" are ignored. 300 doesn't fit into red's 8 bits: 300 - 256 = 44 stays
    // there and the 1 is carried into green.
    EXPECT_EQ(Color("line"), (std::vector{300 - 256, 1, 0}));
    // The theme names a picture that its package lacks, so the image is gone; the program's own
    // doesn't show through.
    EXPECT_EQ(Services().GetImageService()->GetImageByName("icon_error"), nullptr);
    EXPECT_EQ(RunPython("import json, sys; print(json.load(open(sys.argv[1])))", choiceFile()),
              "{'theme': 'night'}\n");

    // With the file removed, choosing the current theme again shows that nothing is written and
    // nobody is notified.
    remove(choiceFile());
    m_manager.ChangeTheme("night");
    EXPECT_FALSE(exists(choiceFile()));
    EXPECT_EQ(m_changes, 1);

    m_manager.ChangeTheme("gone"); // is remembered, but shows nothing
    EXPECT_EQ(Color("window"), (std::vector{10, 20, 30}));
    EXPECT_EQ(ReadFile(choiceFile()), R"({"theme": "gone"})");
    // Unlike a missing package, which left the colours of "night" in place, an unreadable one
    // brings back the default look.
    m_manager.ChangeTheme("broken");
    EXPECT_EQ(Color("window"), former);
    m_manager.ResetDefault();
    EXPECT_EQ(ReadFile(choiceFile()), R"({"theme": ""})");
    // One change each for "night", "gone", "broken" and the reset; the repeated "night" didn't
    // count.
    EXPECT_EQ(m_changes, 4);
}

TEST_F(ThemeTest, ShowsInAnOpenWindow) {
    auto* const form = new MailForm;
    form->Show();
    // Goes through a file because the pictures are compared byte by byte. The form stays open
    // throughout, so a difference shows that it was drawn anew.
    const auto picture = [form] {
        ZQ::Testing::SavePicture(form->GetNativeWindow(), "theme.png");
        return ReadFile("theme.png");
    };
    const std::string former = picture();
    m_manager.ChangeTheme("night");
    EXPECT_NE(picture(), former);
    m_manager.ResetDefault();
    EXPECT_EQ(picture(), former);
    form->Close();
}

TEST_F(ThemeTest, StartsWithTheChosenOne) {
    WriteFile(choiceFile(), "{\"theme\": \"night\"}");
    // Init reads the choice and applies it without a notification, which is why the counter stays
    // at 0.
    m_manager.Init();
    EXPECT_EQ(m_manager.GetCurrent(), "night");
    EXPECT_EQ(Color("window"), (std::vector{10, 20, 30}));
    EXPECT_EQ(m_changes, 0);
}

TEST_F(ThemeTest, ListsPackagesAndDeletesThem) {
    EXPECT_THAT(List(), UnorderedElementsAre("night", "broken"));
    m_manager.ChangeTheme("night");
    // Deleting another theme leaves the current one in use, while deleting the current one falls
    // back to the default, whose name is empty.
    m_manager.DeleteTheme("broken");
    EXPECT_EQ(m_manager.GetCurrent(), "night");
    m_manager.DeleteTheme("night");
    EXPECT_EQ(m_manager.GetCurrent(), "");
    EXPECT_THAT(List(), IsEmpty());
    // Init must also cope with a folder that doesn't exist.
    remove_all(Folder("theme"));
    m_manager.Init();
    EXPECT_THAT(List(), IsEmpty());
    EXPECT_EQ(m_manager.GetPreviewImg("night"), nullptr);
}

TEST_F(ThemeTest, HasAPreview) {
    const CMiniComPointerT<ZQ::Services::INativeImage> preview = m_manager.GetPreviewImg("night");
    // Stops here when there is no preview, as the next line uses the pointer.
    ASSERT_TRUE(preview);
    EXPECT_GT(preview->GetWidth(), 0);
    EXPECT_EQ(m_manager.GetPreviewImg("broken"), nullptr);
}

TEST_F(ThemeTest, OtherPlugInsUseTheShop) {
    const CMiniComPointerT<IThemeShop> shop = UI::ThemeShopImpl::CreateInstance();
    // Leaves "night" as the sole theme, so that item 0 of the list below is certain.
    m_manager.DeleteTheme("broken");
    shop->ApplyTheme("night");
    // ApplyTheme doesn't act at once: the former theme is still current until Settle() has let the
    // pending work run.
    EXPECT_STREQ(shop->GetCurrentTheme(), "");
    ZQ::Testing::Settle();
    EXPECT_STREQ(shop->GetCurrentTheme(), "night");
    CMiniComPointerT<IDllList> list;
    shop->GetInstalledThemeList(list.Receive());
    CMiniComPointerT<IDllStringA> id;
    ASSERT_TRUE(list->GetItem(0, id.ReceiveVoid()));
    EXPECT_STREQ(id->GetCString(), "night");
    void* none = nullptr;
    EXPECT_FALSE(shop->QueryInterface("IThemeShop", &none));
}

} // namespace
