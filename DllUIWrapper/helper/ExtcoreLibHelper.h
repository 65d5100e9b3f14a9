#pragma once

#include "kernel/DataObjects.h"

// Makes the kernel's data objects with typed owning pointers. Any thread.
class ExtcoreLibHelper {
public:
    // Empty when the kernel knows no such interface, or when the object isn't a T.
    template <class T>
    static CMiniComPointerT<T> CreateDataT(const char* interfaceName) {
        CMiniComPointerT<IMiniComBase> object;
        object.Adopt(CreateCommonData(interfaceName));
        return dynamic_cast<T*>(object.Get());
    }

    static CMiniComPointerT<IDllList> CreateIDllList() { return CreateDataT<IDllList>("IDllList"); }
    static CMiniComPointerT<IDllStringA> CreateIDllStringA() {
        return CreateDataT<IDllStringA>("IDllStringA");
    }
    static CMiniComPointerT<IDllStringW> CreateIDllStringW() {
        return CreateDataT<IDllStringW>("IDllStringW");
    }
    static CMiniComPointerT<IDllBuffer> CreateIDllBuffer() { return CreateDataT<IDllBuffer>("IDllBuffer"); }
    static CMiniComPointerT<IDllStringMap> CreateIDllStringMap() {
        return CreateDataT<IDllStringMap>("IDllStringMap");
    }
};
