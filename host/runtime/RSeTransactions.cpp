#include "host/runtime/RSeTransactions.h"

#include <mutex>
#include <vector>

namespace {

// One thing that follows a transaction: a bulletin, or a field whose other value the function swaps in.
struct Step {
  std::unique_ptr<RSeTxnBulletin> bulletin;
  RSeRef<RSeIDed> owner;
  std::function<void()> swap;

  void Go(void (RSeTxnBulletin::*told)()) {
    if (bulletin) (bulletin.get()->*told)();
    else if (owner.HasTarget()) swap();
  }
};
using Transaction = std::vector<Step>;

// Made outside of transactions.
struct Loose {
  std::unique_ptr<RSeTxnBulletin> bulletin;
  const RSeSegment* segment;
};

struct History {
  std::vector<Transaction> done;  // the last one is under way while isOpen
  std::vector<Transaction> undone;
  bool isOpen = false;
  std::vector<Loose> loose;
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

}  // namespace

std::uint32_t RSeTxnMgr::GetTxnId(std::int32_t) { return History::Get().id; }

void RSeTxnMgr::Begin() {
  History& history = History::Get();
  for (const Loose& loose : std::exchange(history.loose, {})) loose.bulletin->Commit();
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

// A viewer never begins a transaction.
void RSeTxnMgr::SegmentEnded(const RSeSegment* segment) {
  std::vector<Loose>& loose = History::Get().loose;
  for (std::size_t i = 0; i < loose.size(); ++i)
    if (loose[i].segment == segment && loose[i].bulletin) std::exchange(loose[i].bulletin, nullptr)->Commit();
  std::erase_if(loose, [](const Loose& entry) { return !entry.bulletin; });
}

void RSeTxnMgr::KeepValue(RSeRef<RSeIDed> owner, std::function<void()> swap) {
  History& history = History::Get();
  if (history.isOpen) history.done.back().push_back({nullptr, owner, std::move(swap)});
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
  if (history.isOpen) history.done.back().push_back({std::unique_ptr<RSeTxnBulletin>(this), {}, {}});
  else history.loose.push_back({std::unique_ptr<RSeTxnBulletin>(this), segment});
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
