/*
 * Checks the reference counting behind the smart pointer with an object that has two interfaces
 * and reports its destruction. Probe increments a counter owned by the test, so a test sees
 * exactly when the last reference went away. Both interfaces must share one count, or releasing
 * one would destroy an object still used through the other.
 */
#include "kernel/MiniCom.h"
#include "kernel/MiniStream.h"

#include <gtest/gtest.h>

#include <cstring>

namespace {

// A stream with a second interface that tells when it dies.
class Probe : public CBaseMiniComImplT<Probe, IMiniStream>,
              public CBaseMiniComActionImplT<Probe, IMemoryContent> {
public:
    explicit Probe(int& deaths) : m_deaths(deaths) {}
    ~Probe() override { ++m_deaths; }

    using CBaseMiniComImplT<Probe, IMiniStream>::AddRef;
    using CBaseMiniComImplT<Probe, IMiniStream>::Release;
    // The cast matters: the second base lies at another address than the object's start, and a
    // void pointer can't be adjusted later. The added reference belongs to the caller.
    bool InternalQueryInterface(const char* name, void** out) {
        if (std::strcmp(name, "IMemoryContent") != 0)
            return false;
        *out = static_cast<IMemoryContent*>(this);
        AddRef();
        return true;
    }

    int Read(void*, int) override { return 0; }
    int Write(void*, int) override { return 0; }
    void SetSize(int) override {}
    int Seek(int, int) override { return 0; }
    int TellPos() override { return 0; }
    void SetState(int) override {}
    int GetFileSize() override { return 7; }
    const void* GetData() override { return nullptr; }

private:
    int& m_deaths;
};

TEST(MiniComPointer, TakesTheFirstReferenceAndTheObjectDiesWithTheLast) {
    int deaths = 0;
    CMiniComPointerT<IMiniStream> first = new Probe(deaths);
    CMiniComPointerT<IMiniStream> second = first;
    // Assigning the pointer its own object must not release the last reference on the way.
    first = first.Get();
    first.Reset();
    EXPECT_EQ(deaths, 0);
    second = nullptr;
    EXPECT_EQ(deaths, 1);
}

TEST(MiniComPointer, SecondInterfaceKeepsTheWholeObjectAlive) {
    int deaths = 0;
    CMiniComPointerT<IMiniStream> stream = new Probe(deaths);
    CMiniComPointerT<IMemoryContent> content;
    ASSERT_TRUE(stream->QueryInterface("IMemoryContent", content.ReceiveVoid()));
    stream.Reset();
    EXPECT_EQ(content->GetFileSize(), 7);
    EXPECT_EQ(deaths, 0);

    void* untouched = &deaths;
    // A refused name leaves the output as it was.
    EXPECT_FALSE(content->QueryInterface("IMiniComBase", &untouched));
    EXPECT_EQ(untouched, &deaths);
    content.Reset();
    EXPECT_EQ(deaths, 1);
}

} // namespace
