#pragma once

#include "host/geometry/OlGePlane.h"
#include "host/graphics/targets/TGxCut.h"
#include "host/graphics/values/GRxMaterial.h"
#include "host/scene/nodes/TGxAttribute.h"

class TGxSceneContext;

// The attributes that the application hangs on nodes to say how they are shown.

class TGxSceneVisibilityAttr : public TGxOccSpecAttribute {
  RSE_CLASS(TGxSceneVisibilityAttr)
 public:
  explicit TGxSceneVisibilityAttr(bool visible = true) : m_isVisible(visible) {}
  explicit TGxSceneVisibilityAttr(const RSeStream* stream) : TGxOccSpecAttribute(stream) {}

  bool IsVisibilityAttr() const override { return true; }
  bool operator==(const TGxAttribute& other) const override;
  std::uint64_t DrawingKey() const override { return 0; }

  virtual bool IsVisible() { return m_isVisible; }
  virtual void SetVisibility(bool visible) { m_isVisible = visible; }

 private:
  bool m_isVisible = true;
};

class TGxSceneSelectabilityAttr : public TGxOccSpecAttribute {
  RSE_CLASS(TGxSceneSelectabilityAttr)
 public:
  explicit TGxSceneSelectabilityAttr(bool selectable = true) : m_isSelectable(selectable) {}
  explicit TGxSceneSelectabilityAttr(const RSeStream* stream) : TGxOccSpecAttribute(stream) {}

  bool operator==(const TGxAttribute& other) const override;
  std::uint64_t DrawingKey() const override { return 0; }

  bool IsSelectable() const { return m_isSelectable; }
  void SetSelectability(bool selectable) { m_isSelectable = selectable; }

 private:
  bool m_isSelectable = true;
};

// The part that a component plays while another one is edited. Unknown numbers have no rule.
class PMxPartRoleAttr : public TGxOccSpecAttribute {
  RSE_CLASS(PMxPartRoleAttr)
 public:
  enum ERole : std::int32_t { Active = 0, EnabledInactive = 1, Background = 2 };

  explicit PMxPartRoleAttr(std::int32_t role = Active) : m_role(role) {}
  explicit PMxPartRoleAttr(const RSeStream* stream) : TGxOccSpecAttribute(stream) {}

  std::int32_t GetRole() const { return m_role; }
  void SetRole(std::int32_t role) { m_role = role; }

 private:
  std::int32_t m_role = Active;
};

// Cuts the bodies below its node with one plane or two. Views notice by themselves when the planes move, so dragging
// one needs no Invalidate; every other change does. To cut in one view alone, put it on a group above the scene that
// only this view shows.
class TGxSceneSliceCapAttr : public TGxOccSpecAttribute {
  RSE_CLASS(TGxSceneSliceCapAttr)
 public:
  enum ESlicingMode : std::int32_t { Off = 0, OnePlane = 1, CutByEither = 2, CutByBoth = 3 };

  TGxSceneSliceCapAttr() = default;
  explicit TGxSceneSliceCapAttr(const RSeStream* stream) : TGxOccSpecAttribute(stream) {}

  std::int32_t GetSlicingMode() const { return m_mode; }
  void SetSlicingMode(std::int32_t mode) { m_mode = mode; }

  // Planes 0 and 1, in the frame of the reference node's occurrence; without such a node, fixed in the world.
  const OlGePlane& GetPlane(std::int32_t which) const { return which == 0 ? m_firstPlane : m_secondPlane; }
  void SetPlane(std::int32_t which, const OlGePlane& plane) { (which == 0 ? m_firstPlane : m_secondPlane) = plane; }
  void SetReferenceNode(RSeRef<TGxSceneNode> node) { m_referenceNode = node; }
  void SetReferencePath(const TGxScenePath& path) { m_referencePath = path; }

  // The planes in world space, for the occurrence where the context stands, which may be null. The reference node is
  // looked for on its path, unless the reference path names an occurrence of its own.
  TGxCut CutInWorld(const TGxSceneContext* context) const;
  const OlGeMatrix3d* FrameOnPath(const TGxSceneContext& context) const;  // null: that of the reference path counts
  TGxCut CutIn(const OlGeMatrix3d* frame) const;

  // Occurrences that stay whole.
  std::vector<TGxScenePath> GetExceptionPaths() override { return m_exceptionPaths; }
  void SetExceptionPaths(std::vector<TGxScenePath> paths) { m_exceptionPaths = std::move(paths); }

  // Bodies are closed in their own colours, whatever it is; with GRxMaterial::notAMaterial a TGxCustomBodyNode stays
  // open. A graphics system that slices cached scenes by itself mixes it with those colours.
  const GRxMaterial& GetCapMaterial() const { return m_capMaterial; }
  void SetCapMaterial(const GRxMaterial& material) { m_capMaterial = material; }

 private:
  std::int32_t m_mode = Off;
  OlGePlane m_firstPlane, m_secondPlane;
  RSeRef<TGxSceneNode> m_referenceNode;
  TGxScenePath m_referencePath;
  std::vector<TGxScenePath> m_exceptionPaths;
  GRxMaterial m_capMaterial;
};

class TGxSectionViewAttr : public TGxOccSpecAttribute {
  RSE_CLASS(TGxSectionViewAttr)
 public:
  explicit TGxSectionViewAttr(std::int32_t mode = 0) : m_mode(mode) {}
  explicit TGxSectionViewAttr(const RSeStream* stream) : TGxOccSpecAttribute(stream) {}

  std::int32_t GetSlicingMode() const { return m_mode; }
  void SetSlicingMode(std::int32_t mode) { m_mode = mode; }

 private:
  std::int32_t m_mode = 0;
};

class TGxVisualStyleAttr : public TGxOccSpecAttribute {
  RSE_CLASS(TGxVisualStyleAttr)
 public:
  explicit TGxVisualStyleAttr(std::int32_t styleId = 0) : m_styleId(styleId) {}
  explicit TGxVisualStyleAttr(const RSeStream* stream) : TGxOccSpecAttribute(stream) {}

  std::int32_t GetStyleId() const { return m_styleId; }
  void SetStyleId(std::int32_t id) { m_styleId = id; }

 private:
  std::int32_t m_styleId = 0;
};

// While a sketch is edited: the sketches below its node fade.
class TGxSketchEditTargetAttr : public TGxOccSpecAttribute {
  RSE_CLASS(TGxSketchEditTargetAttr)
 public:
  TGxSketchEditTargetAttr() = default;
  explicit TGxSketchEditTargetAttr(const RSeStream* stream) : TGxOccSpecAttribute(stream) {}

  // Occurrences that keep their colours: the edited sketch.
  std::vector<TGxScenePath> GetExceptionPaths() override { return m_exceptionPaths; }
  void SetExceptionPaths(std::vector<TGxScenePath> paths) { m_exceptionPaths = std::move(paths); }

 private:
  std::vector<TGxScenePath> m_exceptionPaths;
};

// Hangs on the root and names the occurrence that is being edited.
class TGxEditTargetAttr : public TGxOccSpecAttribute {
  RSE_CLASS(TGxEditTargetAttr)
 public:
  explicit TGxEditTargetAttr(const TGxScenePath& path) { PersistentPath().LocalPath() = path; }
  explicit TGxEditTargetAttr(const RSeStream* stream) : TGxOccSpecAttribute(stream) {}

  bool IsAlwaysRelevant() override { return true; }
};
