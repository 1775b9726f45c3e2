#pragma once

#include "host/geometry/BBox.h"
#include "host/geometry/OlGeMatrix3d.h"
#include "host/geometry/OlGePoint2d.h"
#include "host/graphics/values/GRxCamera.h"
#include "host/runtime/RSeRef.h"
#include "host/scene/view/TGxValue.h"

#include <cstdint>

class TGxGraphicsContext;
class TGxSceneNode;

// What is handed to retained nodes with their operations. All of it lives on the caller's stack.

struct TGxUpdateViewTransformParameter {
  TGxUpdateViewTransformParameter(const OlGeMatrix3d& before, const OlGeMatrix3d& now) : before(before), now(now) {}

  OlGeMatrix3d before, now;  // viewing matrices
};

struct TGxInquireOpacityParameter {
  TGxInquireOpacityParameter(RSeRef<TGxSceneNode> node, TGxGraphicsContext* view) : node(node), view(view) {}

  RSeRef<TGxSceneNode> node;
  TGxGraphicsContext* view;
  bool isOpaque = false;  // the answer
};

// Changes of what a retained node's bodies look like. Only the application and the graphics system read them.
enum EAttrChangeOP : std::int32_t {};
struct TGxRetainedNodeAttr {
  enum EAttrType : std::int32_t {};
};
class TGxRetainedAttrParam {
 public:
  virtual ~TGxRetainedAttrParam() = default;
};

// How a retained node is to be seen from now on. It hands back the box and the depths that held before.
class TGxOverrideCamera {
 public:
  enum EFlags : std::uint32_t { WholeView = 0x1, BoxAndDepths = 0x2 };  // which of the values count
  explicit TGxOverrideCamera(std::uint32_t flags) : m_flags(flags) {}
  std::uint32_t Flags() const { return m_flags; }

  struct ViewStates {
    bool isRaster = false, isShaded = false, removesHiddenLines = false;
  };
  const ViewStates& GetViewStates() const { return m_states; }
  void SetViewStates(bool raster, bool shaded, bool removesHiddenLines) {
    m_states = {raster, shaded, removesHiddenLines};
  }

  TGX_GET(OlGeMatrix3d, Transform)  // of the view on its sheet, as the next three
  TGX_GET(BBox, Box)
  TGX_GET(OlGePoint2d, Center)
  TGX_GET(double, Scale, 1)
  TGX_GET(GRxWorldCamera, Camera)

  void SetCameraNearFar(double nearZ, double farZ) { m_near = nearZ, m_far = farZ; }
  void GetCameraNearFar(double& nearZ, double& farZ) const { nearZ = m_near, farZ = m_far; }

 private:
  std::uint32_t m_flags;
  ViewStates m_states;
  double m_near = 1, m_far = -1;
};

// What a retained node was last drawn with.
struct TGxRetainedRenderParameters {
  enum EFlags : std::uint32_t { Drawn = 0x1, Shaded = 0x2 };

  GRxWorldCamera camera;
  OlGeMatrix3d matrix;  // of the view on its sheet
  std::uint32_t flags = 0;
};
