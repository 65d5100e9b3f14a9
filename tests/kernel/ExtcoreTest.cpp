/*
 * Drives the plug-in kernel through registration, loading of single files and of folders, and
 * creation of components. Two channels show what happened: Recorder collects the callbacks as
 * short strings, and LogOf captures what the kernel prints to standard output. GetExtcore returns
 * one kernel for the whole process, so registrations and loaded libraries outlast a test. The
 * fixture therefore installs its recorder before a test and removes it afterwards.
 */
#include "kernel/Extcore.h"
#include "tests/kernel/plugins/Probe.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

// Notes what the kernel tells its host, by file name.
class Recorder : public CBaseMiniComImplT<Recorder, IExtcoreCallback> {
public:
    void OnLoadFailed(const wchar_t* path, int code) override { Note("failed", path, code); }
    void OnBeforeLoad(const wchar_t* path) override { Note("before", path); }
    void OnAfterLoad(const wchar_t* path, bool loaded) override { Note("after", path, loaded); }

    std::vector<std::string> events;

private:
    // The path is cut to its file name, so that expectations don't depend on the folder. A
    // negative detail means none: OnBeforeLoad gives "before first.dylib", OnAfterLoad with true
    // gives "after first.dylib 1".
    void Note(std::string event, const fs::path& path, int detail = -1) {
        events.push_back(event + " " + path.filename().string() +
                         (detail < 0 ? "" : " " + std::to_string(detail)));
    }
};

class Extcore : public testing::Test {
protected:
    void SetUp() override {
        m_kernel->SetPluginLoadCallback(m_recorder.Get());
        fs::create_directories(m_folder);
    }
    void TearDown() override {
        // The kernel outlives the fixture, so without this it would go on reporting to the
        // recorder of a finished test.
        m_kernel->SetPluginLoadCallback(nullptr);
        fs::remove_all(m_folder);
    }

    // Runs the action while standard output is redirected and returns what was printed.
    // Expectations inside the action still count.
    template <class Action>
    static std::string LogOf(Action action) {
        testing::internal::CaptureStdout();
        action();
        return testing::internal::GetCapturedStdout();
    }

    IExtcore* const m_kernel = GetExtcore();
    const CMiniComPointerT<Recorder> m_recorder = new Recorder;
    // The process id keeps test runs at the same time out of each other's folder.
    const fs::path m_folder = fs::temp_directory_path() / ("kernel_test." + std::to_string(getpid()));
};

// Returns the same address on each call, so a test can recognize which creator was used.
void* CreateOne() {
    static int object;
    return &object;
}

// Returns null, so CreatePlugin would return null too if the second registration had replaced the
// first.
void* CreateOther() {
    return nullptr;
}

TEST_F(Extcore, FirstRegistrationOfAnIdStays) {
    EXPECT_THAT(LogOf([&] { EXPECT_TRUE(m_kernel->Register("test.id", &CreateOne)); }),
                HasSubstr("[Register] Register plugin named:test.id\n"));
    EXPECT_THAT(LogOf([&] { EXPECT_FALSE(m_kernel->Register("test.id", &CreateOther)); }),
                HasSubstr("[Register] already has the  plugin named:test.id\n"));
    EXPECT_EQ(m_kernel->CreatePlugin("test.id"), CreateOne());

    EXPECT_TRUE(m_kernel->Unregister("test.id"));
    // Removing an id that is no longer there still reports success.
    EXPECT_TRUE(m_kernel->Unregister("test.id"));
    EXPECT_FALSE(m_kernel->IsExists("test.id"));
    EXPECT_THAT(LogOf([&] { EXPECT_EQ(m_kernel->CreatePlugin("test.id"), nullptr); }),
                HasSubstr("[CreatePlugin] No such plugin creator:test.id\n"));
}

// One test for all of it, because a library registers its components only once in a process.
TEST_F(Extcore, LoadsTheLibrariesOfAFolder) {
    // The relative path is resolved against the bundle's resource folder, not the working
    // directory: "./../tests/plugins" ends up beside that folder, as the next line computes it.
    const std::string flat = LogOf([&] { m_kernel->LoadPluginInFolder(L"./../tests/plugins", false); });
    const std::string folder = fs::path(ExtcoreNS::BundleResourceFolder()).parent_path() / "tests/plugins";
    EXPECT_THAT(flat, HasSubstr("[LoadPluginInFolder] handle the folder:" + folder + "\n"));
    EXPECT_THAT(flat, HasSubstr("[__InnerLoadPlugin] Start load:" + folder + "/first.dylib\n"));
    EXPECT_THAT(flat, HasSubstr("[CDllLoader] load dll ok:\"" + folder + "/first.dylib\"\n"));
    // The plug-ins register this id in common. The library that comes later is refused the id but
    // still counts as loaded.
    EXPECT_THAT(flat, HasSubstr("[Register] already has the  plugin named:test.shared\n"));
    EXPECT_THAT(flat, Not(HasSubstr("load dll ok:\"" + folder + "/broken.dylib")));
    // Unordered, because a directory listing has no fixed order. Code 2 stands for a file that
    // exists but can't be loaded.
    EXPECT_THAT(m_recorder->events, testing::UnorderedElementsAre(
                                        "before first.dylib", "after first.dylib 1", "before second.dylib",
                                        "after second.dylib 1", "before broken.dylib",
                                        "failed broken.dylib 2", "after broken.dylib 0"));

    // The first pass didn't descend into subfolders. The second does, and it must skip the
    // libraries loaded before without reporting them as loaded again.
    EXPECT_FALSE(m_kernel->IsExists("test.nested"));
    m_recorder->events.clear();
    const std::string deep = LogOf([&] { m_kernel->LoadPluginInFolder(L"./../tests/plugins", true); });
    EXPECT_THAT(deep, HasSubstr("[__InnerLoadPlugin] Dll already loaded:" + folder + "/first.dylib\n"));
    EXPECT_THAT(m_recorder->events, testing::Contains("after nested.dylib 1"));
    EXPECT_THAT(m_recorder->events, Not(testing::Contains("after first.dylib 1")));

    const auto first = ExtcoreNS::CreateComponent<IProbe>("test.first");
    const auto second = ExtcoreNS::CreateComponent<IProbe>("test.second");
    ASSERT_TRUE(first && second && ExtcoreNS::CreateComponent<IProbe>("test.nested"));
    CMiniComPointerT<IDllStringA> name;
    first->GetPluginName(name.Receive());
    EXPECT_STREQ(name->GetCString(), "first");
    second->GetPluginName(name.Receive());
    EXPECT_STREQ(name->GetCString(), "second");
    EXPECT_EQ(first->CountUp(), 1);
    EXPECT_EQ(first->CountUp(), 2);
    // The first counter already stands at 2. A singleton shared between the libraries would give 3
    // here.
    EXPECT_EQ(second->CountUp(), 1) << "each library has singletons of its own";
}

TEST_F(Extcore, TellsWhyAFileIsNotLoaded) {
    // An empty list of events means that the file was passed over by its extension, which is
    // compared with regard to case. Code 1 is for a missing file, code 2 for one that is no
    // library.
    struct {
        const char* name;
        bool exists;
        std::vector<std::string> events;
    } cases[] = {
        {"no extension", true, {}},
        {"other.txt", true, {}},
        {"capitals.DYLIB", true, {}},
        {"missing.dylib", false, {"before missing.dylib", "failed missing.dylib 1", "after missing.dylib 0"}},
        {"no library.dylib",
         true,
         {"before no library.dylib", "failed no library.dylib 2", "after no library.dylib 0"}},
    };
    for (const auto& [name, exists, events] : cases) {
        if (exists)
            std::ofstream(m_folder / name) << "text";
        // The recorder is shared by the cases, so what the previous one left has to go first.
        m_recorder->events.clear();
        EXPECT_FALSE(m_kernel->LoadPlugin((m_folder / name).wstring().c_str())) << name;
        EXPECT_EQ(m_recorder->events, events) << name;
    }
}

TEST_F(Extcore, LogsFoldersWithNothingToLoad) {
    std::ofstream(m_folder / "file");
    // The name isn't ASCII, so the log must also survive the conversion from the wide path to the
    // bytes the file system uses.
    fs::create_directory(m_folder / "\u90AE\u4EF6");
    const std::pair<std::wstring, std::string> cases[] = {
        {L"missing", "Folder not exists:"}, {L"file", "Not folder:"}, {L"\u90AE\u4EF6", "Empty Folder:"}};
    for (const auto& [name, message] : cases) {
        const std::wstring path = m_folder.wstring() + L"/" + name;
        EXPECT_THAT(LogOf([&] { m_kernel->LoadPluginInFolder(path.c_str(), true); }),
                    HasSubstr("] " + message + m_folder.native()));
    }
    EXPECT_THAT(m_recorder->events, ElementsAre());
}

TEST_F(Extcore, HostMayDropItsCallbackWhileItIsCalled) {
    class Dropping : public CBaseMiniComImplT<Dropping, IExtcoreCallback> {
    public:
        void OnLoadFailed(const wchar_t*, int) override {}
        void OnBeforeLoad(const wchar_t*) override {
            GetExtcore()->SetPluginLoadCallback(nullptr);
            // Touches the object after the kernel was told to forget it. The test keeps no pointer
            // of its own, so the kernel must hold a reference for as long as the call lasts.
            ++m_calls;
        }
        // Once the callback is dropped, the same load must not report its end to it.
        void OnAfterLoad(const wchar_t*, bool) override { FAIL(); }

    private:
        int m_calls = 0;
    };
    // The kernel's reference is the only one.
    m_kernel->SetPluginLoadCallback(new Dropping);
    EXPECT_FALSE(m_kernel->LoadPlugin(L"/missing.dylib"));
}

} // namespace
