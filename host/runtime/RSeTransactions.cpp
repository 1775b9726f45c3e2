#include "host/runtime/RSeTransactions.h"

#include "host/runtime/RSeSegment.h"

#include <algorithm>
#include <mutex>
#include <vector>

namespace {

// One thing that follows a transaction: a bulletin, or a field whose other value the function swaps in.
struct Step {
  const RSeSegment* segment;  // in which it changed something; null outside of documents
  std::unique_ptr<RSeTxnBulletin> bulletin;
  RSeRef<RSeIDed> owner = {};
  std::function<void()> swap = {};

  void Go(void (RSeTxnBulletin::*told)()) {
    if (bulletin) (bulletin.get()->*told)();
    else if (owner.HasTarget()) swap();
  }
  bool IsChange() const { return !bulletin || !bulletin->IsForCacheOnly(); }
};
using Transaction = std::vector<Step>;

struct History {
  std::vector<Transaction> done;  // the last one is under way while isOpen
  std::vector<Transaction> undone;
  bool isOpen = false;
  Transaction loose;  // bulletins that were made outside of transactions
  std::mutex adding;  // of bulletins, by several threads while no transaction ends
  std::uint32_t id = 1;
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
};

void GoBack(Transaction& transaction, void (RSeTxnBulletin::*told)()) {
  for (std::size_t i = transaction.size(); i-- > 0;) transaction[i].Go(told);
}

// Once it has ended. True when that leaves nothing to undo.
bool DropStepsOf(const RSeSegment* segment, Transaction& steps) {
  return std::erase_if(steps, [&](const Step& step) { return step.segment == segment; }) > 0 &&
         std::ranges::none_of(steps, &Step::IsChange);
}

// The same while the steps are not committed yet.
void CommitStepsOf(const RSeSegment* segment, Transaction& steps) {
  for (std::size_t i = 0; i < steps.size(); ++i)
    if (steps[i].segment == segment && steps[i].bulletin) std::exchange(steps[i].bulletin, nullptr)->Commit();
  DropStepsOf(segment, steps);
}

}  // namespace

std::uint32_t RSeTxnMgr::GetTxnId(std::int32_t) { return History::Get().id; }

void RSeTxnMgr::Begin() {
  History& history = History::Get();
  for (const Step& loose : std::exchange(history.loose, {})) loose.bulletin->Commit();
  history.undone.clear();
  history.done.emplace_back();
  history.isOpen = true;
  history.NextId();
}

void RSeTxnMgr::Commit() {
  History& history = History::Get();
  if (!std::exchange(history.isOpen, false)) return;
  for (Step& step : history.done.back())
    if (step.bulletin) step.bulletin->Commit();
}

void RSeTxnMgr::Abort() {
  History& history = History::Get();
  if (!std::exchange(history.isOpen, false)) return;
  Transaction transaction = std::move(history.done.back());
  history.done.pop_back();
  GoBack(transaction, &RSeTxnBulletin::Abort);
  Changed();
}

bool RSeTxnMgr::IsOpen() { return History::Get().isOpen; }

bool RSeTxnMgr::Undo() {
  History& history = History::Get();
  if (history.isOpen || history.done.empty()) return false;
  history.undone.push_back(std::move(history.done.back()));
  history.done.pop_back();
  GoBack(history.undone.back(), &RSeTxnBulletin::Undo);
  Changed();
  return true;
}

bool RSeTxnMgr::Redo() {
  History& history = History::Get();
  if (history.isOpen || history.undone.empty()) return false;
  history.done.push_back(std::move(history.undone.back()));
  history.undone.pop_back();
  for (Step& step : history.done.back()) step.Go(&RSeTxnBulletin::Redo);
  Changed();
  return true;
}

// What changed in a document goes with it, so that undoing meets what is still there. A viewer never begins a
// transaction.
void RSeTxnMgr::SegmentEnded(const RSeSegment* segment) {
  History& history = History::Get();
  CommitStepsOf(segment, history.loose);
  if (history.isOpen) CommitStepsOf(segment, history.done.back());  // it stays, though it may be empty
  for (std::vector<Transaction>* transactions : {&history.done, &history.undone})
    std::erase_if(*transactions, [&](Transaction& steps) { return DropStepsOf(segment, steps); });
}

void RSeTxnMgr::KeepValue(RSeRef<RSeIDed> owner, std::function<void()> swap) {
  History& history = History::Get();
  if (history.isOpen) history.done.back().push_back({RSe::SegmentOf(owner), nullptr, owner, std::move(swap)});
}

// Objects are no longer what they were: neither is what was made of them.
void RSeTxnMgr::Changed() {
  History& history = History::Get();
  history.NextId();
  for (RSeTransactedHolder* holder = history.holders; holder; holder = history.nextHolder) {
    history.nextHolder = holder->m_next;
    if (RSeTransactedData* data = holder->Held()) data->InvalidateData();
  }
}

RSeTxnBulletin::RSeTxnBulletin(RSeDatabase*, RSeSegment* segment, std::int32_t, std::int32_t, bool) {
  History& history = History::Get();
  const std::lock_guard lock(history.adding);
  Transaction& steps = history.isOpen ? history.done.back() : history.loose;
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
