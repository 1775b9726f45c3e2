#include "host/runtime/RSeTransactions.h"

#include "host/runtime/RSeDelivery.h"
#include "host/runtime/RSeSegment.h"
#include "host/utility/FirstFailure.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <set>
#include <vector>

namespace {

using Value = std::pair<RSeRef<RSeIDed>, const void*>;  // and its owner; null for what is no value

// One thing that follows a transaction: a bulletin, a function that goes to the other state, or one that tells of it.
struct Step {
  const RSeSegment* segment;  // in which it changed something; null outside of documents
  std::unique_ptr<RSeTxnBulletin> bulletin;
  Value value = {};
  std::function<void()> act = {};
  bool tells = false;
  bool isDecided = false;  // its transaction has been committed
  bool isUndone = false;
  bool isBlank = false;  // its document has ended

  void Commit() {
    if (bulletin && !isBlank && !std::exchange(isDecided, true)) bulletin->Commit();
  }
  // Aborts, undoes or redoes it, whichever is next.
  void TakeBack() {
    if (isBlank) return;
    isUndone = !isUndone;
    if (!bulletin && !tells && value.first.HasTarget()) act();
    else if (bulletin && !std::exchange(isDecided, true)) bulletin->Abort();
    else if (bulletin && isUndone) bulletin->Undo();
    else if (bulletin) bulletin->Redo();
  }
  bool IsChange() const { return !isBlank && !tells && (!bulletin || !bulletin->IsForCacheOnly()); }
};

struct Transaction {
  std::vector<Step> steps = {};
  std::int32_t depth = 0;  // see RSe::DeliveryDepth, for whoever has begun it
  bool isRest = false;     // what he still does after an observer has aborted it

  std::set<std::pair<Value, bool>> values = {};  // that have such a step, which tells or does not, or need none

  // Many changes of a value are one step, which goes back to what that was at first.
  void Add(Step step) {
    if (!step.value.second || values.emplace(step.value, step.tells).second) steps.push_back(std::move(step));
  }
  bool HasChanges() const { return std::ranges::any_of(steps, &Step::IsChange); }
  bool IsOver() const { return isRest && depth >= RSe::DeliveryDepth(); }
};
using Shared = std::shared_ptr<Transaction>;

struct History {
  std::vector<Shared> done, undone;
  std::vector<Shared> open;    // of those done; each was begun by an observer that heard of an edit in the one before
  std::vector<Shared> walked;  // see Walk; each within the one before
  Shared loose = std::make_shared<Transaction>();  // bulletins that were made outside of transactions
  std::mutex adding;                               // of bulletins, by several threads while no transaction ends
  std::uint32_t id = 1;
  std::uint64_t kept = 0;  // how often something was about to change
  RSeTransactedHolder* holders = nullptr;
  RSeTransactedHolder* nextHolder = nullptr;  // while their data is invalidated

  static History& Get() {
    static auto& history = *new History;
    return history;
  }

  void NextId() {
    constexpr std::uint32_t c_staleMarks = 0x7fffffff;  // 0 and 0x80000000
    while ((++id & c_staleMarks) == 0) {
    }
  }

  void Open(const Shared& transaction) {
    done.push_back(transaction);
    open.push_back(transaction);
  }

  // Makes what observers have answered to its steps until now a part of it, unless it is part of another itself. False
  // without answers.
  bool TakeAnswers(const Shared& transaction) {
    const auto found = std::ranges::find(done.rbegin(), done.rend(), transaction);
    if (found == done.rbegin() || found == done.rend()) return false;
    for (auto answer = found.base(); answer != done.end(); ++answer)
      for (Step& step : std::exchange((*answer)->steps, {})) transaction->Add(std::move(step));
    done.erase(found.base(), done.end());
    return true;
  }

  Transaction& Current() {  // to which steps are added
    if (open.empty()) return *loose;
    if (TakeAnswers(open.back())) open.back()->values.clear();  // what is changed after an answer goes back before it
    return *open.back();
  }
};

void LeaveOutBlanks(const Shared& transaction) {
  const std::vector<Shared>& walked = History::Get().walked;
  if (std::ranges::find(walked, transaction) == walked.end())
    std::erase_if(transaction->steps, [](const Step& step) { return step.isBlank; });
}

// Goes through the steps of a transaction. Whoever hears of one may do anything: begin and end other transactions, end
// documents, whose steps only go blank then, and fail, after which the others still have their turn.
class Walk {
 public:
  explicit Walk(const Shared& transaction) : m_transaction(transaction) {
    History::Get().walked.push_back(transaction);
  }
  ~Walk() {
    History::Get().walked.pop_back();
    LeaveOutBlanks(m_transaction);
  }
  Walk(const Walk&) = delete;
  Walk& operator=(const Walk&) = delete;

  template <class Visit>
  void Forwards(Visit visit) {
    FirstFailure failure;
    for (std::size_t i = 0; i < m_transaction->steps.size(); ++i)
      failure.Catch([&] { visit(m_transaction->steps[i]); });
    failure.Throw();
  }
  template <class Visit>
  void Backwards(Visit visit) {
    FirstFailure failure;
    for (std::size_t i = m_transaction->steps.size(); i-- > 0;) failure.Catch([&] { visit(m_transaction->steps[i]); });
    failure.Throw();
  }

 private:
  const Shared m_transaction;
};

void CommitInnermost(History& history) {
  const Shared transaction = history.open.back();
  history.open.pop_back();
  if (history.open.empty()) history.NextId();  // others may have asked for it amid the changes
  if (transaction->isRest && !transaction->HasChanges()) std::erase(history.done, transaction);
  Walk(transaction).Forwards([](Step& step) { step.Commit(); });
}

// Takes all steps back, and then tells of that. What observers answer meanwhile goes to `turned`, and so do the steps
// if they may have another turn.
FirstFailure TakeBack(const Shared& transaction, const Shared& turned, bool isForGood, void (*invalidateCaches)()) {
  History& history = History::Get();
  const std::size_t open = history.open.size();
  history.done.push_back(turned);
  const Walk stays(turned);  // though it is empty at first
  FirstFailure failure;
  const auto takeAnswers = [&] {
    while (history.open.size() > open) failure.Catch([&] { CommitInnermost(history); });  // what observers have left
    history.TakeAnswers(turned);
  };

  using Act = std::function<void()>;
  std::map<Value, Act> swaps;  // the last of each value, before its turn
  std::vector<std::pair<Value, Act>> news;
  Walk steps(transaction);
  steps.Backwards([&](Step& step) {
    if (step.tells) news.emplace_back(step.value, step.act);
    else if (step.value.second) swaps[step.value] = step.act;
    failure.Catch([&] { step.TakeBack(); });
    if (!isForGood && !step.isBlank) turned->Add(std::move(step));
    takeAnswers();
  });
  failure.Catch(invalidateCaches);  // before anybody looks
  takeAnswers();
  if (isForGood) turned->values.clear();  // from here on nothing is on its way back

  // A drag that is followed has a step for each move. Its values are told of once, where the last of their steps was.
  std::set<Value> told;
  const auto isToldLater = [&](const auto& each) { return each.first.second && !told.insert(each.first).second; };
  news.erase(news.begin(), std::remove_if(news.rbegin(), news.rend(), isToldLater).base());

  // Whoever has heard of one value may have changed the next. What follows from values comes last.
  const std::uint64_t kept = history.kept;
  std::ranges::stable_partition(news, [&](const auto& each) { return swaps.contains(each.first); });
  for (const auto& [value, tell] : news) {
    if (!value.first.HasTarget()) continue;
    if (const auto swap = swaps.find(value); history.kept != kept && swap != swaps.end())
      failure.Catch([&, again = swap->second] {
        again();
        RSeTxnMgr::KeepValue(value.first, again, value.second, tell);  // in a transaction around this one
      });
    failure.Catch(tell);
    takeAnswers();
  }
  if (!news.empty()) failure.Catch(invalidateCaches);  // which were made while only some had been told
  takeAnswers();
  return failure;
}

// Once it has ended. True when that leaves nothing to undo.
bool DropStepsOf(const RSeSegment* segment, const Shared& transaction) {
  bool hadAny = false;
  for (Step& step : transaction->steps)
    if (step.segment == segment && !step.isBlank) step.isBlank = hadAny = true;
  if (hadAny) LeaveOutBlanks(transaction);
  return hadAny && !transaction->HasChanges();
}

}  // namespace

std::uint32_t RSeTxnMgr::GetTxnId(std::int32_t) { return History::Get().id; }

void RSeTxnMgr::Begin() {
  History& history = History::Get();
  const auto begun = std::make_shared<Transaction>(Transaction{.depth = RSe::DeliveryDepth()});
  if (!history.loose->steps.empty())
    Walk(std::exchange(history.loose, std::make_shared<Transaction>())).Forwards([](Step& step) { step.Commit(); });
  while (!history.open.empty() && history.open.back()->depth >= begun->depth) CommitInnermost(history);
  if (history.walked.empty()) history.undone.clear();
  history.Open(begun);
  history.NextId();
}

void RSeTxnMgr::Commit() {
  History& history = History::Get();
  const std::int32_t depth = RSe::DeliveryDepth();
  while (history.open.size() > 1 && history.open.back()->depth > depth) CommitInnermost(history);
  if (!history.open.empty()) CommitInnermost(history);
}

void RSeTxnMgr::Abort() {
  History& history = History::Get();
  if (history.open.empty()) return;
  const std::int32_t depth = RSe::DeliveryDepth();
  while (history.open.size() > 1 && history.open.back()->depth > depth) history.open.pop_back();
  const Shared transaction = history.open.back();
  history.TakeAnswers(transaction);
  history.open.pop_back();
  history.done.pop_back();
  if (transaction->depth < depth)  // he who has begun it knows nothing of that yet
    history.Open(std::make_shared<Transaction>(Transaction{.depth = transaction->depth, .isRest = true}));
  std::set<std::pair<Value, bool>> putBack;
  for (const Step& step : transaction->steps) putBack.emplace(step.value, step.tells);
  const auto answers = std::make_shared<Transaction>(Transaction{.values = putBack});
  FirstFailure failure = TakeBack(transaction, answers, true, Changed);
  // Who has followed an aborted drag follows it back, though all is there already. That is nothing to undo, and is
  // taken back itself, since what follows may have stood elsewhere before. Amid another walk it becomes a part of that.
  const auto isOther = [&](const Step& step) {
    return step.IsChange() && !(step.value.second && putBack.contains({step.value, false}));
  };
  if (answers->steps.empty()) {
    std::erase(history.done, answers);
  } else if (history.walked.empty() && std::ranges::none_of(answers->steps, isOther)) {
    std::erase(history.done, answers);
    const auto forgotten = std::make_shared<Transaction>();
    failure.Catch([&] { TakeBack(answers, forgotten, true, Changed).Throw(); });
    std::erase(history.done, forgotten);
  }
  failure.Throw();
}

bool RSeTxnMgr::IsOpen() {
  return !std::ranges::all_of(History::Get().open, [](const Shared& transaction) { return transaction->IsOver(); });
}

bool RSeTxnMgr::Undo() { return TakeBackLast(true); }
bool RSeTxnMgr::Redo() { return TakeBackLast(false); }

// To redo is to take back what an undo has done, with all that observers have answered to it, and the other way round.
bool RSeTxnMgr::TakeBackLast(bool isUndo) {
  History& history = History::Get();
  if (IsOpen() || !history.walked.empty()) return false;
  Commit();  // what is left of an aborted one
  std::vector<Shared>& from = isUndo ? history.done : history.undone;
  if (from.empty()) return false;
  const Shared last = from.back(), turned = std::make_shared<Transaction>();
  from.pop_back();
  const bool hadChanges = last->HasChanges();
  FirstFailure failure = TakeBack(last, turned, false, Changed);
  const bool isGone = hadChanges && !turned->HasChanges();  // with its document
  if (isUndo || isGone) std::erase(history.done, turned);
  if (isUndo && !isGone) history.undone.push_back(turned);
  failure.Throw();
  return true;
}

// What changed in a document goes with it, so that undoing meets what is still there. A viewer never begins a
// transaction.
void RSeTxnMgr::SegmentEnded(const RSeSegment* segment) {
  History& history = History::Get();
  std::vector<Shared> underWay{history.loose};
  for (const std::vector<Shared>* some : {&history.open, &history.walked})
    underWay.insert(underWay.end(), some->begin(), some->end());
  for (const Shared& transaction : underWay)
    Walk(transaction).Forwards([segment](Step& step) {
      if (step.segment == segment) step.Commit();
    });

  const auto drop = [segment](const Shared& transaction) { return DropStepsOf(segment, transaction); };
  std::ranges::for_each(underWay, drop);  // they stay, though they may be empty
  std::erase_if(history.done, drop);
  std::erase_if(history.undone, drop);
}

void RSeTxnMgr::KeepValue(RSeRef<RSeIDed> owner, std::function<void()> swap, const void* value,
                          std::function<void()> tell) {
  History& history = History::Get();
  ++history.kept;
  if (history.open.empty()) return;
  Transaction& current = history.Current();
  const RSeSegment* segment = RSe::SegmentOf(owner);
  if (swap) current.Add({segment, nullptr, {owner, value}, std::move(swap)});
  if (tell) current.Add({segment, nullptr, {owner, value}, std::move(tell), true});
}

// Objects are no longer what they were: neither is what was made of them.
void RSeTxnMgr::Changed() {
  History& history = History::Get();
  history.NextId();
  FirstFailure failure;
  for (RSeTransactedHolder* holder = history.holders; holder; holder = history.nextHolder) {
    history.nextHolder = holder->m_next;
    if (RSeTransactedData* data = holder->Held()) failure.Catch([&] { data->InvalidateData(); });
  }
  failure.Throw();
}

RSeTxnBulletin::RSeTxnBulletin(RSeDatabase*, RSeSegment* segment, std::int32_t, std::int32_t, bool) {
  History& history = History::Get();
  const std::lock_guard lock(history.adding);
  std::vector<Step>& steps = history.Current().steps;
  steps.push_back({segment, nullptr});
  steps.back().bulletin.reset(this);  // from here on nothing that a derived class makes may fail
}

RSeTransactedHolder::RSeTransactedHolder() : m_previous(nullptr), m_next(History::Get().holders) {
  if (m_next) m_next->m_previous = this;
  History::Get().holders = this;
}

RSeTransactedHolder::~RSeTransactedHolder() {
  History& history = History::Get();
  if (history.nextHolder == this) history.nextHolder = m_next;
  (m_previous ? m_previous->m_next : history.holders) = m_next;
  if (m_next) m_next->m_previous = m_previous;
}
