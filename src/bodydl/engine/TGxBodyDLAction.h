#pragma once

#include "bodydl/engine/BodyDLWalk.h"
#include "host/rtree/CRTree.h"
#include "host/rtree/CRTreeTraverser.h"
#include "host/scene/lists/TGxIndexKey.h"

// Visits the entities of a body's display list: all of them, one, or those that the spatial index finds. Lives on its
// user's stack.
template <class Entity>
class BodyDLActionOf {
 public:
  virtual ~BodyDLActionOf() = default;
  virtual void OnFace(Entity* face) = 0;
  virtual void OnEdge(Entity* edge) = 0;
  virtual void OnVertex(Entity* vertex) = 0;
  virtual void OnCoalescedFacesList(TGxDisplayListLOD*) {}
  virtual void OnCoalescedEdgesList(TGxDisplayListLOD*) {}

  void Apply(TGxDisplayListItem* item) {
    WalkBodyDL(item, [this](TGxDisplayListItem& found, BodyItemId::EKind kind) {
      switch (kind) {
        case BodyItemId::Face:
          return OnFace(static_cast<Entity*>(&found));
        case BodyItemId::Edge:
          return OnEdge(static_cast<Entity*>(&found));
        case BodyItemId::Vertex:
          return OnVertex(static_cast<Entity*>(&found));
        case BodyItemId::CoalescedFaces:
          return OnCoalescedFacesList(static_cast<TGxDisplayListLOD*>(&found));
        default:
          return OnCoalescedEdgesList(static_cast<TGxDisplayListLOD*>(&found));
      }
    });
  }

  // What the context accepts; only contexts that hand their entries on visit anything.
  void Apply(const CRTree* index, TraverserContextBase* context) {
    if (index && context) index->Apply(*context);
  }

  // What lies within the distance of the segment.
  void Apply(const CRTree* index, const OlGeLineSeg3d& segment, double distance) {
    struct Traverser : CRTreeTraverser {
      explicit Traverser(BodyDLActionOf& a) : action(a) {}
      std::int32_t OnEntry(CRTreeRecord& record) override {
        action.Apply(TGxItemOfKey(record.item));
        return 1;
      }
      BodyDLActionOf& action;
    } traverser(*this);
    if (index) index->Apply(traverser, segment, distance);
  }
};

// Treats all kinds of entities alike.
template <class Entity, class Action>
class BodyDLEntityActionOf : public Action {
 public:
  void OnFace(Entity* face) override { OnEntity(face); }
  void OnEdge(Entity* edge) override { OnEntity(edge); }
  void OnVertex(Entity* vertex) override { OnEntity(vertex); }
  virtual void OnEntity(Entity* entity) = 0;
};

class TGxBodyDLEntity;
class KWTG_API TGxBodyDLAction : public BodyDLActionOf<TGxBodyDLEntity> {};
class KWTG_API TGxBodyDLEntityAction : public BodyDLEntityActionOf<TGxBodyDLEntity, TGxBodyDLAction> {};
