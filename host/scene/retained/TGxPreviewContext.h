#pragma once

#include "host/geometry/OlGeMatrix3d.h"
#include "host/geometry/OlGePoint2d.h"
#include "host/geometry/OlGePoint3d.h"
#include "host/scene/view/TGxValue.h"

#include <cstdint>
#include <utility>
#include <vector>

class DLxHLRViewNode;
class ISpatialDBBridgeNode;
class TGxGraphicsContext;

// A face or an edge of a body that only the graphics system holds, as a pick found it.
class TGxCachedRenderItem {
 public:
  enum EFlags : std::uint32_t { Content = 0x1 };
  bool TestFlag(std::uint32_t flags) const { return m_flags & flags; }
  void SetFlag(std::uint32_t flags, bool on) { m_flags = on ? m_flags | flags : m_flags & ~flags; }

  TGX_BOTH(std::vector<OlGePoint3d>, Line)  // of an edge, in its body's frame

  // Where it stands in a drawing view.
  TGX_BOTH(DLxHLRViewNode*, HLRViewNode, nullptr)
  TGX_BOTH(OlGeMatrix3d, HLRViewNodeMatrix)
  TGX_BOTH(std::int32_t, ZoneIndex, -1)
  TGX_BOTH(OlGePoint2d, ZoneCenter)

 private:
  std::uint32_t m_flags = 0;
};

// Asks a bridge to draw bodies, or one item, over what is there. Owns nothing.
class TGxPreviewContext {
 public:
  TGxPreviewContext(TGxGraphicsContext* view, std::vector<ISpatialDBBridgeNode*> nodes)
      : m_view(view), m_nodes(std::move(nodes)) {}
  TGxPreviewContext(TGxGraphicsContext* view, TGxCachedRenderItem* item) : m_view(view), m_item(item) {}

  TGxGraphicsContext* GraphicsContext() const { return m_view; }
  const std::vector<ISpatialDBBridgeNode*>& Nodes() const { return m_nodes; }
  TGxCachedRenderItem* Item() const { return m_item; }

  TGX_BOTH(bool, Preview, false)
  TGX_BOTH(bool, EnhancedHighlight, false)
  TGX_BOTH(bool, OverrideOpacity, false)
  TGX_BOTH(float, Opacity, 1)
  TGX_BOTH(bool, OverrideAppearance, false)

  // In a drawing view.
  TGX_BOTH(DLxHLRViewNode*, HLRViewNode, nullptr)
  TGX_BOTH(OlGePoint3d, CurrentSelectionPoint)  // tells the piece of a broken one
  TGX_BOTH(OlGeMatrix3d, Matrix)                // from the model to the view

 private:
  TGxGraphicsContext* m_view;
  std::vector<ISpatialDBBridgeNode*> m_nodes;
  TGxCachedRenderItem* m_item = nullptr;
};
