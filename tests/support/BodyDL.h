#pragma once

#include "app/model/Document.h"
#include "bodydl/engine/BodyDLWalk.h"
#include "bodydl/solid/TGxBodyDLEntity.h"
#include "bodydl/solid/TGxBodyDisplayList.h"
#include "host/graphics/targets/GRxRecordingTarget.h"
#include "host/graphics/values/GRxDevice.h"
#include "host/modeler/bodies/MIxMake.h"
#include "host/modeler/bodies/MIxPartition.h"
#include "host/modeler/bodies/mix.h"
#include "host/scene/view/TGxGraphicsContext.h"

// A body in a document, the display list that shows it, and a view that looks at all of it.
//
//   ShownBody box([](auto partition) { return mix::make_box(partition, {3, 2, 1}); });
class ShownBody {
 public:
  Document part;
  MIxBODY body;
  TGxBodyDisplayList& list = *RSe::New<TGxBodyDisplayList>(part.Graphics());
  TGxBodyDLBuilder& builder = *list.GetBuilder();

  GRxDisplay display{{0, 0, 400, 300}};
  GRxRecordingTarget target{&display};
  TGxGraphicsContext view{&target};

  template <class Make>
  explicit ShownBody(Make make) : part(), body(make(part.Partition())) {
    list.SetBody(body);
    for (const MIxFACE& face : mix::get_all_faces(body)) list.AddFace(face, nullptr, 0, false);
    for (const MIxEDGE& edge : mix::get_all_edges(body)) list.AddEdge(edge, nullptr, 0, true);
    view.GetCamera().SetPositionTargetUpVector({10, -16, 11}, {}, {0, 0, 1});
    view.GetCamera().Fit(list.GetBoundingBox(), 4.0 / 3);
    target.SetCamera(view.GetCamera());
  }
  ShownBody() : ShownBody([](const auto& partition) { return mix::make_box(partition, {3, 2, 1}); }) {}
  ~ShownBody() { delete &list; }
  ShownBody(const ShownBody&) = delete;

  // What a draw does: chooses a level and fills it.
  std::int32_t Prepare() {
    TGxBodyDLBuilder::InterruptScope interrupt(builder, &view);
    const std::int32_t level = builder.EnsureLevelOfDetail(&view);
    builder.PopulateLevelOfDetail(&view, level);
    return level;
  }
  // The same for a view that wants this tolerance, as a fraction of the body's diagonal.
  std::int32_t Prepare(double tolerance) {
    view.SetModelTolerance(2 * tolerance * builder.GetDiagonal());
    return Prepare();
  }

  std::int32_t ItemsAt(std::int32_t level) const {
    std::int32_t count = 0;
    ForEachEntity(builder.GetDisplayList(), [&](BodyEntity& entity) { count += entity.ItemAt(level) != nullptr; });
    return count;
  }
  TGxBodyDLEntity* Entity(const MIxENTITY& live) const { return list.GetEntityItem({live, 255}); }
};
