#pragma once

#include "app/assembly/Assembly.h"
#include "app/model/Document.h"
#include "host/graphics/targets/GRxStateTarget.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/walk/TGxSceneWalk.h"

#include <memory>
#include <vector>

class PMxPartNode;

// The assembly that views are measured with: instances on a square grid in the plane of x and y, each turned by an
// angle of its own, of 100 different parts. Each part has a body of 200 faces and 10,000 triangles.
struct InstanceGrid {
  static constexpr double c_pitch = 1.2;  // leaves a gap between any two

  InstanceGrid(const std::vector<PMxPartNode*>& parts, int count, TGxGroupNode* group);  // below it, in its segment
  InstanceGrid(const std::vector<PMxPartNode*>& parts, int count);                       // in a segment of its own

  OlGeMatrix3d PlaceOf(int instance) const;
  AMxComponentInstanceNode* Add(int instance);
  int Any();  // goes through all of them, far from the one before

  std::unique_ptr<RSeSegment> segment;
  std::vector<PMxPartNode*> parts;
  AMxAssmNode* root;
  int side;
  std::vector<AMxComponentInstanceNode*> instances;
  std::size_t turn = 0;
};

void TurnCamera(GRxWorldCamera& camera, double angle);  // around its target

// A view whose target replays its lists and counts what they hold, but makes no pixels.
class GridView {
 public:
  GridView(RSeRef<TGxSceneNode> root, int side);  // from above, with all in view and the finest level of detail

  void Look(double width, GRxCamera::EProjection projection = GRxCamera::Parallel);  // at the middle of the grid
  void Turn();                                                                       // a little, around that
  void Frame() { m_walk.Frame(); }
  std::size_t TrianglesOfFrame();
  std::size_t Pick(const OlGePoint3d& at);  // how many hits

  TGxGraphicsContext& Context() { return m_context; }
  TGxSceneWalk& Walk() { return m_walk; }

 private:
  struct Counter : GRxStateTarget {
    void Emit(const GRxPrimitive& primitive, const View&, const OlGeMatrix3d*) override {
      if (primitive.kind == GRxPrimitive::Triangles) corners += primitive.indices.size();
    }
    std::size_t corners = 0;
  };

  Counter m_target;
  TGxGraphicsContext m_context{&m_target};
  TGxSceneWalk m_walk;
  int m_side;
  double m_angle = 0;
};

// The document with the parts and 10,000 instances of them, and a view that has drawn it. Made once, since that takes
// longest.
struct SharedAssembly {
  static constexpr int c_instances = 10'000;
  static SharedAssembly& Get();

  SharedAssembly();

  Document document;
  InstanceGrid grid;
  GridView view;
};

std::size_t BytesInUse();

// The runtime keeps the places and identities of objects in pools, which the heap does not see them enter or leave once
// the pools have room.
std::size_t PooledBytes(Document& document);
