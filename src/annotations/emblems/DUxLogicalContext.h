/*
 * Tells, while an emblem node is being drawn, which model object the drawing belongs to. The
 * constructor gives the same node to five interface objects, each casting it to its own node
 * class, and GetInterface hands out one that has a node. Its GetInstance then yields the emblem.
 * The interface objects are members of the context, so a pointer from GetInterface is good only
 * while the context lives.
 */
#pragma once

#include "annotations/emblems/SymbolNodes.h"
#include "annotations/emblems/TableNodes.h"
#include "annotations/sheet/ContextInterface.h"
#include "annotations/sheet/SheetInterfaces.h"
#include "host/runtime/RSeMetaType.h"

// Tells that an emblem is being drawn. Lives on the stack for that draw.
class DUxLogicalContext : public GRxLogicalContext {
 public:
  explicit DUxLogicalContext(DUxEmblemNode* node)
      : m_balloon(node), m_holeTag(node), m_revisionTag(node), m_revisionTable(node), m_holeTable(node) {}

  WString GetName() override { return u"Dimension"; }
  IUnknown* GetInterface() override {  // null for all but these
    return FirstWithNode(m_balloon, m_holeTag, m_revisionTag, m_revisionTable, m_holeTable);
  }

 private:
  template <class Interface, class Node, bool needsEmblem>
  class EmblemContext final : public ContextInterface<Interface, Node> {
   public:
    explicit EmblemContext(DUxEmblemNode* node) : ContextInterface<Interface, Node>(RSe::Cast<Node>(node)) {}

    // For a revision tag, revision table or hole table, S_OK with a reference that has no target
    // becomes E_FAIL. A balloon or hole tag passes on the S_OK, so its callers must test the
    // reference themselves.
    HRESULT GetInstance(RSeRef<DUxEmblem>* emblem) override {
      const HRESULT result = this->Answer(emblem, [](Node& node) { return node.GetEmblem(); });
      return result == S_OK && needsEmblem && !emblem->HasTarget() ? E_FAIL : result;
    }
  };
  using BalloonSymbolLogicalContext = EmblemContext<_IRxBalloonSymbolLogicalContext, DLxBalloonSymNode, false>;
  using HoleTagSymbolContext = EmblemContext<_IRxHoleTagSymbolLogicalContext, DLxHoleTagSymbolNode, false>;
  using RevisionTagContext = EmblemContext<_IRxRevisionTagLogicalContext, DLxRevisionTagNode, true>;
  using RevisionTableContext = EmblemContext<_IRxRevisionTableLogicalContext, DLxRevisionTableNode, true>;
  using HoleTableContext = EmblemContext<_IRxHoleTableLogicalContext, DLxHoleTableNode, true>;

  BalloonSymbolLogicalContext m_balloon;
  HoleTagSymbolContext m_holeTag;
  RevisionTagContext m_revisionTag;
  RevisionTableContext m_revisionTable;
  HoleTableContext m_holeTable;
};
