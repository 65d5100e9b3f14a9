#pragma once

// An object that is made on first use and lives until the process exits. Each deliverable has its own.
template <class T>
class CSingletonSupportT {
public:
    static T* GetInstance() {
        static T s;
        return &s;
    }
};
