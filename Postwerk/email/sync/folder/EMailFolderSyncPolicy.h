#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "platform/mailwire/Callbacks.h"

#include <atomic>
#include <functional>
#include <memory>

namespace Varnu::PluginNS {

class COutcome;
class CWritesInTurn;
class IEMailSyncToDbLoopAction;

// Answers the mail layer during one synchronisation of a folder, and hands what it brings to the writer.
// Called on a thread of the layer; what it learns from the writer comes on the write loop.
class EMailFolderSyncPolicyImpl : public CBaseMiniComImplT<EMailFolderSyncPolicyImpl, IFolderSyncPolicy>,
                                  public CBaseContextObject {
public:
    enum class Extent {
        Whole,
        Known,   // the folder was here before and may have changed anywhere
        NewMail, // and no flags
    };

    EMailFolderSyncPolicyImpl(const boost::shared_ptr<CEMailContext>& context, int folderId, Extent extent);

    // The whole folder has been here once. Any thread.
    bool IsFinished() const { return m_isFinished; }
    // What was asked for has been here once. Any thread.
    bool HasEnded() const { return m_hasEnded; }
    // The person waits for the next end, and hears of it if that is all they wait for. Any thread.
    void AwaitEnd(bool isToldOf) {
        m_isAwaited = true;
        m_tellsEnd = m_tellsEnd || isToldOf;
    }

    void DoFilter(const unsigned* uids, int count, IFolderSyncResponse* response) override;
    void OnSyncFinished(int) override;
    void DoWithHeaderList(IDllJsonData* mails) override;
    void DoWithFlagList(IDllJsonData* flags) override;
    bool IsContinue(IDllJsonData* progress) override;
    void DoWhenError(IDllErrorCode* error) override;

private:
    using self_t = CMiniComPointerT<EMailFolderSyncPolicyImpl>;

    boost::shared_ptr<IEMailSyncToDbLoopAction> GetWriter() const;
    void OnValidity(unsigned validity, unsigned uidNext);
    void OnGone(IDllJsonData& record);
    void HandOverFlags(IDllList& flags);
    CMiniComPointerT<IDllList> TakeProbe(IDllList& mails);
    void Probe(const CMiniComPointerT<IDllJsonData>& mail);
    void TellUnfound(int count);
    void OnFailedWrite();
    std::shared_ptr<COutcome> WatchWrite();
    void ReportEnd(int code, bool isFirstEnd);

    const int m_folderId;
    const Extent m_extent;
    const std::shared_ptr<CWritesInTurn> m_changes;
    bool m_isAtTop = true;    // the next batch is the newest
    unsigned m_windowEnd = 0; // the next batch tells of all mails below this UID, or of all for 0
    bool m_hasNetworkError = false;
    std::atomic<bool> m_isFinished;
    std::atomic<bool> m_hasEnded = false;
    std::atomic<bool> m_tellsEnd = false;
    std::atomic<bool> m_isAwaited = false;
    std::atomic<bool> m_isValidityPending = false; // the store may still hold UIDs of another numbering
    std::atomic<bool> m_hasFailedWrite = false;
    std::atomic<unsigned> m_probe = 0; // a stored mail that is fetched again: is it still the same?
};

} // namespace Varnu::PluginNS
