/*
 * Carries the journal's actions out on the server, one command at a time. __Next fetches a
 * command, __Identify checks its mails first where needed, and __Ask sends it; __OnAnswer then has
 * it concluded, repeated later or checked against a new folder list. Answers are posted back to
 * the write loop before they touch the members. m_isAtWork is set while an answer is awaited and
 * keeps __Next from starting a second command. A command leaves the journal's queue through
 * __Conclude, so whatever is set aside or divided comes up again in __Next.
 */
#include "Postwerk/email/sync/action/ActionDelivery.h"

#include "DllUIWrapper/helper/AnyFormatString.h"
#include "DllUIWrapper/helper/BindWeak.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/TimeHelper.h"
#include "Postwerk/context/PostToAccount.h"
#include "Postwerk/email/model/folder/EMailFolder.h"
#include "Postwerk/email/model/folder/EMailFolderManager.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/protocol/EMailErrorInfoWrapper.h"
#include "Postwerk/email/protocol/EMailRecords.h"
#include "Postwerk/email/store/EMailWriteDatabaseLoop.h"
#include "Postwerk/email/sync/action/ActionJournal.h"
#include "Postwerk/email/sync/action/ActionTexts.h"
#include "Postwerk/email/sync/connection/EMailNetworkSolution.h"
#include "Postwerk/email/sync/connection/EMailOneSolution.h"
#include "Postwerk/email/sync/folder/EMailFolderSyncManager.h"
#include "Postwerk/email/sync/folder/ServerFolderList.h"
#include "Postwerk/notify/AppActions.h"
#include "Postwerk/notify/EMailActionMessagePanel.h"
#include "platform/mailwire/record/Result.h"

#include <boost/algorithm/string/case_conv.hpp>
#include <boost/algorithm/string/predicate.hpp>

#include <algorithm>
#include <atomic>
#include <set>
#include <thread>

namespace Varnu::PluginNS {

namespace {

constexpr int kFirstPause = 2'000, kLongestPause = 300'000; // milliseconds
constexpr int kMostSingleRefusals = 50; // in a row; then they aren't the single mail's fault

void PostToWriteLoop(const std::function<void()>& task) {
    EMailNS::CEMailWriteDatabaseLoop::GetInstance()->SafePost(task,
                                                              EMailNS::CEMailWriteDatabaseLoop::kUrgent);
}

std::vector<unsigned> ReadUids(IDllJsonData& data, const char* name) {
    std::vector<unsigned> uids;
    CMiniComPointerT<IDllJsonData> member, uid;
    CMiniComPointerT<IDllList> list;
    if (!data.GetJsonData(name, member.Receive()) || !member->GetList(list.Receive()))
        return uids;
    for (int i = 0; i < list->GetCount(); ++i)
        if (list->GetItem(i, uid.ReceiveVoid()))
            uids.push_back(static_cast<unsigned>(uid->GetInt32(nullptr)));
    // Empty also when the member is missing or is no list, so callers can't tell that from an
    // empty list.
    return uids;
}

// What the server said of the mails' new UIDs; nothing where it doesn't tell.
CActionJournal::new_uids_t ReadNewUids(IEMailErrorInfoWrapper& result) {
    CActionJournal::new_uids_t uids;
    CMiniComPointerT<IDllJsonData> data;
    if (!result.GetData(data.Receive()))
        return uids;
    // The two lists belong together by position: from 5, 7 and to 101, 102 gives 5 to 101 and 7 to
    // 102. Without a partner a UID is left out, and __Conclude notices by the count that some are
    // missing.
    const auto from = ReadUids(*data.Get(), "from"), to = ReadUids(*data.Get(), "to");
    for (std::size_t i = 0; i < std::min(from.size(), to.size()); ++i)
        uids[from[i]] = to[i];
    return uids;
}

std::vector<unsigned> ReadGoneUids(IEMailErrorInfoWrapper& result) {
    CMiniComPointerT<IDllJsonData> data;
    return result.GetData(data.Receive()) ? ReadUids(*data.Get(), "gone") : std::vector<unsigned>();
}

// The server's own words only where ours don't say more.
std::wstring GetReason(IEMailErrorInfoWrapper& result) {
    static const std::map<std::string, const char*> kReasons{{"OVERQUOTA", "refused_full"},
                                                             {"TRYCREATE", "refused_no_folder"},
                                                             {"NONEXISTENT", "refused_no_folder"},
                                                             {"NOPERM", "refused_no_right"}};
    // Servers may write the code in either case, while the table has capitals.
    const auto reason = kReasons.find(boost::to_upper_copy(result.GetTextCode()));
    return reason != kReasons.end() ? LangUtils::GetMText(reason->second)
                                    : AnyFormatString(LangUtils::GetMText("refused_by_server"),
                                                      CCodecConvertHelper::Utf8ToUnicode(result.What()));
}

bool IsOfMissingFolder(IEMailErrorInfoWrapper& result) {
    static const std::set<std::string> kCodes{"TRYCREATE", "NONEXISTENT"};
    // A code that comes with a success doesn't count.
    return !result.IsSuccess() && kCodes.contains(boost::to_upper_copy(result.GetTextCode()));
}

// Not the folder's, whatever the mail.
bool MayBeOneMailsFault(IEMailErrorInfoWrapper& result) {
    // These refusals would meet each mail of the command alike, so dividing it would only cost
    // more requests. A full mailbox isn't among them: fewer mails may still fit.
    return result.GetResponseCode() != static_cast<int>(Mailwire::Refusal::Layer) &&
           !IsOfMissingFolder(result) && !boost::iequals(result.GetTextCode(), "NOPERM");
}

// The folders may not have been compared since.
bool IsRecent(int signInTime) {
    constexpr int kPatience = 60;
    // After a sign-in at 1000, 1059 is still recent and 1060 isn't.
    return TimeHelper::Now() - signInTime < kPatience;
}

} // namespace

void CActionDelivery::CarryOut() {
    // Holds the object only weakly, so a waiting task doesn't prolong its life. The callbacks of a
    // running request hold it firmly instead.
    PostToWriteLoop(BindWeak(weak_from_this(), &CActionDelivery::__Next));
}

void CActionDelivery::OnSignedIn() {
    // Must be set before __Next runs, which has the mails identified first when the sign-in is
    // recent.
    m_signInTime = TimeHelper::Now();
    CarryOut();
}

void CActionDelivery::__Next() {
    const auto services = GetContext()->AppRes();
    const auto network = GetContext()->NetworkSolution();
    // Until the account signs in again, what the server hasn't been asked can be taken back without a trace.
    if (m_isAtWork || !services || !network || network->GetLine().IsDown())
        return;
    const auto command = std::make_shared<server_command_t>();
    // If this throws, nothing below runs, and no command is sent that the journal hasn't given;
    // __Write has already arranged the repeat.
    __Write(services, [&](CActionJournal& journal) {
        *command = journal.GetNext(m_mostMails, m_lastFailedId, m_refusalsInARow);
    });
    // Only a command that hasn't waited, on a connection that has stood for a while, goes out
    // without the check of its UIDs.
    if (command->kind != server_command_t::None)
        return command->hasWaited || IsRecent(m_signInTime) ? __Identify(command) : __Ask(command);
    // The journal has nothing more to give: the next round starts with full commands again, and
    // the refusals gathered on the way are told now.
    m_mostMails = kMostMails;
    m_refusalsInARow = 0;
    __TellRefusals();
}

// A server that was restored from a backup meanwhile gives the UIDs of lost mails to new ones, which must not
// be deleted in their stead.
void CActionDelivery::__Identify(const command_ptr& command) {
    m_isAtWork = true;
    const auto onAnswer = [self = shared_from_this(), command](const mail_result_t& result) {
        PostToWriteLoop([=] { self->__OnIdentified(command, result); });
    };
    IEMailOneSolution::Of(GetContext())->AsyncIdentifyEMail(command->folder, command->uids, onAnswer);
}

void CActionDelivery::__OnIdentified(const command_ptr& command, const mail_result_t& result) {
    const auto services = GetContext()->AppRes();
    // A failed check is treated like a failed command, so that a lost connection or renumbered
    // mails take the same path. __OnAnswer also clears m_isAtWork.
    if (!result->IsSuccess() || !services)
        return __OnAnswer(command, result);
    // Has to come before __Write, which may throw: the repeat would then find the flag still set,
    // and __Next would return each time. __Ask sets it again.
    m_isAtWork = false;
    CMiniComPointerT<IDllJsonData> mails;
    result->GetData(mails.Receive());
    bool hasOther = false;
    __Write(services, [&](CActionJournal& journal) {
        hasOther = journal.HasOther(*command, IEMailContentList(mails.Get()).GetList());
    });
    // One UID that now stands for another mail holds the whole command back.
    hasOther ? __AwaitNewUids(*command) : __Ask(command);
}

void CActionDelivery::__Ask(const command_ptr& command) {
    m_isAtWork = true;
    const auto connection = IEMailOneSolution::Of(GetContext());
    const result_callback_t onAnswer = [self = shared_from_this(), command](const mail_result_t& result) {
        PostToWriteLoop([=] { self->__OnAnswer(command, result); });
    };
    switch (command->kind) {
    case server_command_t::Read:
    case server_command_t::Star:
        // The first number is 1 to set the mark and 2 to remove it; the second is 1 for the read
        // mark and 4 for the star.
        return connection->AsyncDoEMailFlag(command->folder, command->uids, command->isOn ? 1 : 2,
                                            command->kind == server_command_t::Read ? 1 : 4, onAnswer);
    case server_command_t::Move:
        return connection->AsyncMoveEMailTo(command->folder, command->target, command->uids, onAnswer);
    case server_command_t::Label:
        // A label is a copy in another folder; the mail stays where it is.
        return connection->AsyncCopyEMailTo(command->folder, command->target, command->uids, onAnswer);
    default:
        // Deletions come here. None doesn't, as __Next asks for nothing then.
        return connection->AsyncDeleteEMail(command->folder, command->uids, onAnswer);
    }
}

void CActionDelivery::__OnAnswer(const command_ptr& command, const mail_result_t& result) {
    m_isAtWork = false;
    const auto services = GetContext()->AppRes();
    if (!services)
        return;
    // Says nothing about the command itself, so the journal isn't touched and will give it again.
    if (result->IsNetworkError())
        return __SetAside(*command);
    if (!result->IsSuccess() && result->GetTextCode() == Mailwire::kRenumberedCode)
        return __AwaitNewUids(*command);
    // A missing folder isn't yet a refusal: it may only have another name now.
    IsOfMissingFolder(*result) ? __LookForFolders(command, result) : __Conclude(command, result);
}

// Once the mails have come under these, the server is asked again.
void CActionDelivery::__AwaitNewUids(const server_command_t& command) {
    PostToAccount(GetContext(), [id = command.folderId](CApplicationResource& services) {
        services.EMailFolderSyncManager()->FetchAnew(id);
    });
    // Counts as a failure like a lost connection, so the pause grows if the new UIDs are long in
    // coming.
    __SetAside(command);
}

// Another program may have renamed it since the folders were last listed.
void CActionDelivery::__LookForFolders(const command_ptr& command, const mail_result_t& result) {
    // Stays set while the folders are listed, or __Next could start another command in between.
    m_isAtWork = true;
    PostToAccount(GetContext(), [=, self = shared_from_this()](CApplicationResource&) {
        const auto list = std::make_shared<CServerFolderList>(self->GetContext());
        list->Sync([=](const auto& folders) { // which keeps the list until then
            // An empty list is taken to mean that the listing failed.
            PostToWriteLoop([=, held = list, isListed = !folders.empty()] {
                self->__OnFoldersListed(isListed, command, result);
            });
        });
    });
}

void CActionDelivery::__OnFoldersListed(bool isListed, const command_ptr& command,
                                        const mail_result_t& result) {
    m_isAtWork = false;
    const auto services = GetContext()->AppRes();
    if (!services)
        return;
    // Without a list nobody knows whether the folder is gone, so the command isn't refused yet.
    if (!isListed)
        return __SetAside(*command);
    const auto isRenamed = [&](int folderId, const std::string& name) {
        // Compares the name the command was made with to the one stored now, after the listing.
        const auto folder = services->EMailDatabaseWriteManager()->GetFolder(folderId);
        return folder.IsValid() && folder->m_folderName != name;
    };
    bool goesOn = false;
    __Write(services, [&](CActionJournal& journal) { goesOn = journal.GoesOnElsewhere(*command); });
    // The command still holds the old names, so it isn't sent again itself: __Next has the journal
    // make a new one. Without a target, targetId isn't above 0 and there is nothing to compare.
    if (goesOn || isRenamed(command->folderId, command->folder) ||
        (command->targetId > 0 && isRenamed(command->targetId, command->target)))
        return __Next();
    // The folder is where it was by all that is known, so the server's refusal stands.
    __Conclude(command, result);
}

void CActionDelivery::__Conclude(const command_ptr& command, const mail_result_t& result) {
    const auto services = GetContext()->AppRes();
    if (!services)
        return;
    // The server has given an answer, even if it is a refusal, so the next pause is a short one
    // again.
    m_failures = 0;
    // The journal hasn't been told anything, so it gives the same mails again, in a smaller
    // command.
    if (__Divide(*command, *result))
        return __Next();
    const auto newUids = ReadNewUids(*result);
    // All that follows from one answer is written in one commit. If that fails, neither the
    // message nor the next command follows.
    __Write(services, [&](CActionJournal& journal) {
        if (!result->IsSuccess())
            return journal.OnRefused(*command);
        journal.FollowMarked(*command, ReadGoneUids(*result));
        journal.OnDone(*command, newUids);
    });
    // Only a new UID for each mail counts as knowing them. Refusals are gathered instead of told
    // at once, and those like one already gathered are dropped, so that a divided command doesn't
    // bring a message per mail.
    if (result->IsSuccess())
        __Tell(*command, result, newUids.size() == command->uids.size());
    else if (std::ranges::none_of(m_untold, [&](const auto& told) { return told.first->IsLike(*command); }))
        m_untold.emplace_back(command, result);
    __Next();
}

// A server may say "not now", or hang up, at one and the same mail for ever. It keeps its turn, and the
// others have theirs.
void CActionDelivery::__SetAside(const server_command_t& command) {
    // Needs a command with at least one action. GetNext receives this id to let others go first,
    // and the smaller size: 9 mails make it 4, a single one leaves it at 1.
    m_lastFailedId = command.actionIds.back();
    m_mostMails = std::max(static_cast<int>(command.uids.size()) / 2, 1);
    // The queue won't be empty before the pause is over, so the refusals so far aren't kept back
    // until then.
    __TellRefusals();
    __Repeat();
}

// On a full disk all stays as it was, and the server is asked again.
void CActionDelivery::__Write(const boost::shared_ptr<CApplicationResource>& services,
                              const std::function<void(CActionJournal&)>& work) {
    write_task_t task(services);
    try {
        task.Commit([&] {
            CActionJournal journal(task);
            work(journal);
        });
    } catch (...) {
        // The pause is arranged first; throwing on then stops the calling step, which would
        // otherwise go on as if its work had been stored.
        __Repeat();
        throw;
    }
}

// A server refuses a command for the sake of a single mail, too. The others shall be done. After many
// refusals of mails from everywhere among them, the rest is asked for once more in one command.
bool CActionDelivery::__Divide(const server_command_t& command, IEMailErrorInfoWrapper& result) {
    const int count = static_cast<int>(command.uids.size());
    if (result.IsSuccess()) {
        // One success shows that the server doesn't refuse everything. The size doubles with each,
        // so after a division it soon reaches the full one again.
        m_refusalsInARow = 0;
        m_mostMails = std::min(2 * m_mostMails, kMostMails);
        return false;
    }
    // With 8 mails of which the first is at fault, the commands shrink to 4, 2 and 1; that single
    // refusal is final, and the others follow in growing commands. From the fiftieth final refusal
    // in a row on, nothing is divided.
    if (count > 1 && m_refusalsInARow < kMostSingleRefusals && MayBeOneMailsFault(result)) {
        m_mostMails = count / 2;
        return true;
    }
    // Counts commands that are given up, whether for one mail or for many. At 50 the next one is
    // as large as possible, and if it is refused too, all its mails are.
    if (++m_refusalsInARow >= kMostSingleRefusals)
        m_mostMails = kMostMails;
    return false;
}

void CActionDelivery::__Repeat() {
    // The pauses are 2, 4, 8 seconds and so on up to 256, then 300. The shift stops at 10, as more
    // would in time overflow an int.
    const int pause = std::min(kFirstPause << std::min(m_failures++, 10), kLongestPause);
    // Each pause takes a new number, so of several that run at once only the last has an effect.
    // The UI loop merely serves as a clock; the work goes back to the write loop.
    const auto goOn = [self = weak_from_this(), number = ++m_pauses] {
        PostToWriteLoop(BindWeak(self, &CActionDelivery::__OnPauseOver, number));
    };
    UILoop::DelayPost(goOn, pause);
}

void CActionDelivery::__OnPauseOver(int number) {
    if (number == m_pauses) // otherwise a later one has begun
        __Next();
}

void CActionDelivery::__TellRefusals() {
    // The list is emptied before the first message, so none is told twice. The last argument plays
    // no part for a refusal.
    for (const auto& [refused, result] : std::exchange(m_untold, {}))
        __Tell(*refused, result, false);
}

void CActionDelivery::__Tell(const server_command_t& command, const mail_result_t& result, bool hasNewUids) {
    const bool isMark = command.kind == server_command_t::Star;
    const bool isSuccess = result->IsSuccess();
    // Whoever opens a mail hasn't asked for the mark that it was read.
    if (command.kind == server_command_t::Read || (isMark && isSuccess))
        return;
    // Runs later and elsewhere, so the command is copied into the task instead of referred to.
    PostToAccount(GetContext(), [=](CApplicationResource& services) {
        const auto target = services.EMailFolderManager()->GetFolderByRecordId(command.targetId);
        // Moving to the trash has words of its own, chosen by the target's type and not by the
        // kind of command. A target that can't be found counts as an ordinary move.
        const action_texts_t& texts = command.kind == server_command_t::Delete            ? kDeleteTexts
                                      : target && target->GetFolderType() == folder_trash ? kTrashTexts
                                                                                          : kMoveTexts;
        const std::wstring text = LangUtils::GetMText(isMark      ? "refused_mark"
                                                      : isSuccess ? texts.success
                                                                  : texts.failure);
        // A label that was set is not announced, while one that was refused is.
        if (command.kind != server_command_t::Label || !isSuccess)
            UI::EMailActionMessagePanel::DisplayEMailActionError(text);
        const auto syncs = services.EMailFolderSyncManager();
        if (!isSuccess) {
            CAppActions::Table().showError(text + L"\n" + GetReason(*result));
            if (!isMark) // which is off again already
                syncs->RepairFolder(command.folderId);
        } else if (target) {
            // The source is only marked for its next synchronisation. The same does for the target
            // if all new UIDs are known or if it isn't fully synchronised anyway.
            syncs->SetNeedResync({command.folderId});
            // Until a synchronisation has brought the mails' new UIDs, nothing more can be done with them.
            if (!hasNewUids && command.kind == server_command_t::Label) // it may have been there all the time
                syncs->RepairFolder(command.targetId);
            else if (!hasNewUids && target->IsAllSynced())
                syncs->ReSyncFolder(command.targetId);
            else
                syncs->SetNeedResync({command.targetId});
        }
    });
}

// Blocks the caller until nothing is at work or the deadline has passed. It must not be called on
// the write loop, which has to stay free to handle the answers meanwhile.
void CActionDelivery::Finish(std::chrono::steady_clock::time_point deadline) {
    using namespace std::chrono_literals;
    const auto network = GetContext()->NetworkSolution();
    if (!network || network->GetLine().IsDown())
        return;
    // Shared, because a posted look may run after this method has returned at the deadline.
    const auto isOver = std::make_shared<std::atomic<bool>>(false);
    // On that loop, as an answer's task also asks for what comes next. Behind what the person has just done.
    const auto look = [self = shared_from_this(), isOver] {
        if (!self->m_isAtWork)
            *isOver = true;
    };
    // Both in one task, so that the first look already sees the command that __Next may have
    // started.
    PostToWriteLoop([self = shared_from_this(), look] {
        self->__Next();
        look();
    });
    // After a failure that leads to a pause nothing is at work, so the wait ends there and doesn't
    // last until the repeat.
    while (!*isOver && std::chrono::steady_clock::now() < deadline) {
        std::this_thread::sleep_for(10ms);
        PostToWriteLoop(look);
    }
}

} // namespace Varnu::PluginNS
