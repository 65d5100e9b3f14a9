#pragma once

#include "kernel/Export.h"

#include <atomic>
#include <cstdint>
#include <utility>

// Base of every interface that crosses a library boundary. The order of the operations is the contract
// between libraries: an interface derives singly from this one and appends its own.
struct ZORVAN_API IMiniComBase {
    virtual ~IMiniComBase() = default;
    virtual long AddRef() = 0;
    virtual long Release() = 0;
    virtual bool QueryInterface(const char* interfaceName, void** out) = 0;
};

// Reference counting for the class Impl, which implements Interface. A new object has no reference; the first
// owning pointer takes it. Impl declares its own InternalQueryInterface when it answers interface names.
template <class Impl, class Interface>
class CBaseMiniComImplT : public Interface {
public:
    CBaseMiniComImplT() = default;
    CBaseMiniComImplT(const CBaseMiniComImplT&) = delete;
    CBaseMiniComImplT& operator=(const CBaseMiniComImplT&) = delete;

    long AddRef() override { return ++m_count; }

    long Release() override {
        const std::int32_t left = --m_count;
        if (left == 0)
            delete this;
        return left;
    }

    bool QueryInterface(const char* interfaceName, void** out) override {
        return static_cast<Impl*>(this)->InternalQueryInterface(interfaceName, out);
    }

    bool InternalQueryInterface(const char*, void**) { return false; }

private:
    std::atomic<std::int32_t> m_count{0};
};

// A second interface of Impl, beside the one of CBaseMiniComImplT and sharing its reference count.
template <class Impl, class Interface>
class CBaseMiniComActionImplT : public Interface {
public:
    long AddRef() override { return static_cast<Impl*>(this)->Impl::AddRef(); }
    long Release() override { return static_cast<Impl*>(this)->Impl::Release(); }
    bool QueryInterface(const char* interfaceName, void** out) override {
        return static_cast<Impl*>(this)->InternalQueryInterface(interfaceName, out);
    }
};

// Owns one reference to an object, or is empty. The only place where references are counted.
template <class T>
class CMiniComPointerT {
public:
    CMiniComPointerT() = default;
    CMiniComPointerT(T* object) : m_object(object) {
        if (m_object)
            m_object->AddRef();
    }
    CMiniComPointerT(const CMiniComPointerT& other) : CMiniComPointerT(other.m_object) {}
    CMiniComPointerT(CMiniComPointerT&& other) noexcept : m_object(other.Detach()) {}
    ~CMiniComPointerT() { Reset(); }

    CMiniComPointerT& operator=(T* object) {
        if (object)
            object->AddRef();
        if (T* former = std::exchange(m_object, object))
            former->Release();
        return *this;
    }
    CMiniComPointerT& operator=(const CMiniComPointerT& other) { return *this = other.m_object; }
    CMiniComPointerT& operator=(CMiniComPointerT&& other) noexcept {
        if (this != &other)
            Adopt(other.Detach());
        return *this;
    }

    T* Get() const { return m_object; }
    T* operator->() const { return m_object; }
    T& operator*() const { return *m_object; }
    explicit operator bool() const { return m_object != nullptr; }
    bool operator==(const CMiniComPointerT&) const = default;

    // Takes over a reference that the caller already owns.
    void Adopt(T* object) {
        if (T* former = std::exchange(m_object, object))
            former->Release();
    }
    // Hands the object over together with the reference, for example to an out-parameter.
    [[nodiscard]] T* Detach() { return std::exchange(m_object, nullptr); }
    void Reset() { Adopt(nullptr); }

    // Empties the pointer and lets an out-parameter fill it: the reference that comes with the result is
    // adopted.
    T** Receive() {
        Reset();
        return &m_object;
    }
    void** ReceiveVoid() { return reinterpret_cast<void**>(Receive()); }

private:
    T* m_object = nullptr;
};
