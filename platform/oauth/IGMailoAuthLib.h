#pragma once

#include "platform/mailwire/Records.h"

// Told how a sign-in ended: once for each start, on a thread of the component.
struct ZORVAN_API IGMailoAuthCallback : IMiniComBase {
    virtual void OnoAuthSuccess() = 0;
    virtual void OnoAuthFailed(IDllErrorCode* error) = 0;
};

// Where the component keeps its tokens between runs. Any thread.
struct ZORVAN_API ISerialization : IMiniComBase {
    virtual bool Load(IDllBuffer** out) = 0;
    virtual bool Save(const char* name, void* data, int length) = 0; // the name is the signed-in address
};

inline constexpr char kOAuthComponentId[] = "com.zorvan.plugin.oauth.gmail";

// Gets the access token of one person. Called from one thread; no call waits for the network. Releasing it
// ends a sign-in without an outcome.
struct ZORVAN_API IGMailoAuthLib : IMiniComBase {
    virtual bool HasValidToken() = 0;
    virtual void GetTokenInfo(IDllJsonData** out) = 0; // "name", "token" and "uid"; nothing without a token
    // Renews the stored token, or asks the person in the browser. The address may be empty.
    virtual void StartOAuth(const char* address) = 0;
    virtual void SetCallback(IGMailoAuthCallback* callback) = 0;
    virtual void SetSerialization(ISerialization* storage) = 0;
    virtual void SetProxy(const char* hostPort) = 0; // empty: none
    virtual bool HasAskedPerson() = 0;               // in the browser, as no renewal was possible
};
