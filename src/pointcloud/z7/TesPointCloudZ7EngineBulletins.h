#pragma once

#include "host/runtime/RSeTransactions.h"
#include "pointcloud/z7/TesPointCloudZ7Engine.h"

// Attaches an engine object to its node and detaches it, as the transaction that made or freed it is undone and
// redone. It counts the object while that is detached, and does nothing once the node has freed it. The runtime owns
// it.
class TesPointCloudZ7EngineBulletin : public RSeTxnBulletin {
 public:
  void Abort() override { Undo(); }
  void Undo() override { SetAttached(!m_creates); }
  void Redo() override { SetAttached(m_creates); }

 protected:
  // With the node's segment, so that one made outside of transactions does not outlast its document.
  TesPointCloudZ7EngineBulletin(const std::shared_ptr<TesPointCloudZ7Engine>& engine, bool creates)
      : RSeTxnBulletin(nullptr, engine->Node().GetTargetSegment(), 0, 1, false),
        m_engine(engine),
        m_node(engine->Node()),
        m_creates(creates) {
    SetAttached(creates);
  }

 private:
  void SetAttached(bool attached) {
    const std::shared_ptr<TesPointCloudZ7Engine> engine = m_engine.lock();
    if (engine) engine->SetNode(attached ? m_node : nullptr);
    m_detached = attached ? nullptr : engine;
  }

  std::weak_ptr<TesPointCloudZ7Engine> m_engine;
  std::shared_ptr<TesPointCloudZ7Engine> m_detached;
  RSeRef<KWxPointCloudZ7Node> m_node;
  bool m_creates;
};

class TesPointCloudZ7EngineCreateBulletin : public TesPointCloudZ7EngineBulletin {
 public:
  explicit TesPointCloudZ7EngineCreateBulletin(const std::shared_ptr<TesPointCloudZ7Engine>& engine)
      : TesPointCloudZ7EngineBulletin(engine, true) {}
};

class TesPointCloudZ7EngineDeleteBulletin : public TesPointCloudZ7EngineBulletin {
 public:
  explicit TesPointCloudZ7EngineDeleteBulletin(const std::shared_ptr<TesPointCloudZ7Engine>& engine)
      : TesPointCloudZ7EngineBulletin(engine, false) {}
};
