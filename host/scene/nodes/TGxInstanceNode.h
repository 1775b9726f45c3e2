#pragma once

#include "host/scene/nodes/TGxSceneNode.h"

#include <utility>

class RSeCloneCommander;
class RSeMetaContext;
class UFRxNotificationField;
class UTxResult;

// Shows another node under a matrix, without owning it.
class TGxInstanceNode : public TGxSceneNode {
  RSE_CLASS(TGxInstanceNode)
 public:
  TGxInstanceNode() = default;
  explicit TGxInstanceNode(RSeRef<TGxSceneNode> node) : m_node(node) {}
  explicit TGxInstanceNode(const OlGeMatrix3d& matrix, RSeRef<TGxSceneNode> node = {})
      : m_matrix(matrix), m_node(node) {}
  TGxInstanceNode(UFRxInstance* instance, bool, RSeRef<TGxSceneNode> node) : m_node(node), m_instance(instance) {}
  explicit TGxInstanceNode(const RSeStream* stream) : TGxSceneNode(stream) {}

  // Empty when there is none. The former node stays.
  RSeRef<TGxSceneNode> InstancedNode() const { return m_node; }
  void SetInstancedNode(RSeRef<TGxSceneNode> node);
  bool IsInstancedNodeUnresolved() const { return m_node.IsTargetUnresolved(); }

  // Only stores; whoever moves the instance invalidates it.
  void SetMatrix(const OlGeMatrix3d& matrix) { m_matrix = matrix; }
  const OlGeMatrix3d& Matrix(TGxSceneContext*) override { return m_matrix; }

  bool IsUFRxInstancing() const override { return true; }
  UFRxInstance* GetUFRxInstance() const override { return m_instance; }
  void SetUFRxInstance(UFRxInstance* instance) { m_instance = instance; }  // not owned

  ESceneRole SceneRole() const override { return ESceneRole::Instance; }
  void Accept(TGxVisitor* visitor) override;
  BBox BoundingBox(TGxSceneContext* context) override;
  BBox NetBoundingBox(TGxSceneContext* context) override;
  void Destroy(bool deep) override;
  void RealizeNode(TGxRealizationContext* context) override;
  void AddToXML(TGxXMLContext* context) const override;

  virtual bool IsSimulationInstanceNode() { return false; }
  virtual void RespondToChange(UFRxNotificationField*, UFRxNotificationField*) {}  // the caller invalidates the node
  virtual RSeRef<RSeIDed> GetLaterObjectForUFRxMigration() { return {}; }

 protected:
  bool SharesInstancedNode() const;  // with other instances that are in memory

 private:
  // Counts among the instances of a node that is in memory.
  class Use {
   public:
    explicit Use(const RSeRef<TGxSceneNode>& node);
    Use(const Use& other) : Use(other.m_node) {}
    Use& operator=(Use other) noexcept {
      std::swap(m_node, other.m_node);
      return *this;
    }
    ~Use();

   private:
    RSeRef<TGxSceneNode> m_node;
  };

  bool OwnsInstancedNode();
  void FixPtrs(RSeMetaContext& context);
  UTxResult PostClone(TGxInstanceNode* source, RSeCloneCommander* commander);

  OlGeMatrix3d m_matrix;
  RSeRef<TGxSceneNode> m_node;
  Use m_use{m_node};
  UFRxInstance* m_instance = nullptr;
};
