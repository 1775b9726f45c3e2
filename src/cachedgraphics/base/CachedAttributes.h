#pragma once

#include "framework/core/Export.h"
#include "host/scene/nodes/TGxAttributesInForce.h"
#include "host/scene/nodes/TGxSceneNode.h"

class FWxRenderingStyle;
class FWxSceneDoc;
class PMxBodyNode;
class TGxAttribute;

// How a cached node comes to look like the live one that it stands for. Nothing happens for an empty node; views are
// told of what changes.

// The node shows a copy of the style, which outlives the style's document and goes with the node. An empty style takes
// the colour away.
KWTG_API void SetNodeColor(RSeRef<TGxSceneNode> node, RSeRef<FWxRenderingStyle> style);

// Hiding leaves a node alone of which the user has said something already.
KWTG_API void SetNodeUserVisibility(RSeRef<TGxSceneNode> node, bool visible);
KWTG_API void GetNodeUserVisibility(RSeRef<TGxSceneNode> node, bool& visible);  // unchanged where he has said nothing

// The target gets the source's value and priority, or loses its attribute when the source has none.
KWTG_API void CopyOpacityAttribute(RSeRef<TGxSceneNode> target, RSeRef<TGxSceneNode> source);
KWTG_API void CopyTransparencyAttribute(RSeRef<TGxSceneNode> target, RSeRef<TGxSceneNode> source);
KWTG_API void CopyVisibilityAttribute(RSeRef<TGxSceneNode> target, RSeRef<TGxSceneNode> source);  // as the user's
KWTG_API void CopyTextStyleMgrAttribute(RSeRef<TGxSceneNode> target, RSeRef<TGxSceneNode> sketch);
KWTG_API void CopyWorkFeatureAttribute(RSeRef<TGxSceneNode> target, RSeRef<TGxSceneNode> workFeature);

// What is switched off: all sketches, all planes of the origin, and so on. Each kind has a bit, by which files know it.
KWTG_API std::uint32_t KindsSwitchedOffBy(const TGxAttribute& attribute);
KWTG_API void SwitchOffBelow(TGxSceneNode& cached, std::uint32_t kinds);  // in place of those of the last call

// By the strongest attribute, at a node and right below it.
class KWTG_API SwitchesInForce {
 public:
  explicit SwitchesInForce(const TGxSceneNode& node);
  std::uint32_t KindsOff() const;
  std::uint32_t KindsOffAt(const TGxSceneNode& child);

 private:
  TGxScenePath m_path;
  TGxAttributesInForce m_inForce;
};

// The body's own; that of the document's material for a weld. The document may be null.
KWTG_API RSeRef<FWxRenderingStyle> GetBodyColor(FWxSceneDoc* document, RSeRef<PMxBodyNode> body);
