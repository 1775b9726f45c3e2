#pragma once

#include "host/geometry/BBox.h"
#include "host/runtime/RSeRef.h"
#include "host/scene/lists/TGxDLModelProxy.h"
#include "host/scene/view/TGxPrimAttrCtx.h"
#include "host/scene/view/TGxPrimAttrStack.h"
#include "host/utility/Seldom.h"

class GRxGeometryResourceList;
class TGxDLContext;
class TGxDLSelectionContext;
class TGxDisplayList;

// One thing that a node draws, bounds and picks: a leaf with geometry, or a list of further items. It lies in the
// segment of its list and belongs to the list that is its parent.
class TGxDisplayListItem : public RSeIDed {
  RSE_CLASS(TGxDisplayListItem)
 public:
  TGxDisplayListItem() = default;
  explicit TGxDisplayListItem(const RSeStream* stream) : RSeIDed(stream) {}
  TGxDisplayListItem(const TGxDisplayListItem& other);  // shares attributes and proxy, has no parent
  TGxDisplayListItem& operator=(const TGxDisplayListItem&) = delete;

  // A word of the caller's: identifier, kind, index or flags. Only a list's Add writes it.
  std::uint32_t GetId() const { return m_id; }
  void SetId(std::uint32_t id) { m_id = id; }

  // A second one. Lists with a merged bit stand for items elsewhere: whoever looks for single items passes them over.
  enum EFlags : std::uint32_t { MergedFaces = 1u << 8, MergedEdges = 1u << 9 };
  std::uint32_t GetFlags() const { return m_flags; }
  void SetFlags(std::uint32_t flags) { m_flags = flags; }

  RSeRef<TGxDisplayList> GetParent() const { return m_parent; }  // empty: the item belongs to no list
  void SetParent(RSeRef<TGxDisplayList> parent) { m_parent = parent; }

  // Several items may share a stack. Null clears.
  SmartPtr<TGxPrimAttrStack> GetAttributes(bool create = false);
  void SetAttributes(SmartPtr<TGxPrimAttrStack> attributes) { m_attributes = std::move(attributes); }

  // On the item's own stack; the last two make it when there is none.
  SmartPtr<TGxPrimitiveAttr> FindAttribute(std::int32_t type) const;
  void MarkAttributes();
  void PushAttribute(SmartPtr<TGxPrimitiveAttr> attribute);

  SmartPtr<TGxDLModelProxy> GetModelProxy() const { return m_proxy; }                  // may be null
  void SetModelProxy(SmartPtr<TGxDLModelProxy> proxy) { m_proxy = std::move(proxy); }  // does not tell the proxy

  // Brings the attributes that the node has for this item and the item's own into force and calls OnDraw. A leaf is
  // drawn only while it is visible, and once for each pass of the multi-pass attribute in force.
  virtual void Draw(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes);
  virtual void OnDraw(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes);

  // Draw under the attributes of all lists above, outermost first: as if the whole list had been drawn.
  void DrawInContext(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes, void* = nullptr);

  // The own stack only, on the context's draw target. Calls nest strictly.
  void ApplyAttributes(TGxPrimAttrCtx* attributes);
  void UnApplyAttributes(TGxPrimAttrCtx* attributes);

  // Those that the node has for the item, and its own, until the scope ends.
  void EnterAttributes(TGxPrimAttrCtx::Scope& scope) { scope.ApplyItem(*this, m_attributes.get(), OwnTransform()); }
  const OlGeMatrix3d* OwnTransform();  // of a list that has one; else null

  // The box that was set, else the geometry's under its attributes; empty for no data. An empty box takes the set one
  // back. Of an item that each view places anew, what holds in all of them (TGxPlacement).
  virtual BBox BoundingBox(TGxDLContext* context = nullptr);
  void SetBoundingBox(const BBox& box);

  // Does the pick meet the item's geometry, and where? Attributes are in force already. The nearest hit counts.
  virtual bool OnQualify(TGxDLSelectionContext* context, OlGePoint3d& hit);

  // The same for the item as its list asks it: under its attributes, and false for a leaf that cannot be picked.
  bool Qualify(TGxDLSelectionContext* context, OlGePoint3d& hit);

  virtual TGxDisplayList* AsList() { return nullptr; }  // null for leaves

  // Cached geometry of the graphics system.
  virtual void InitializeCachedGeometry() {}
  virtual void ReleaseCachedGeometry(GRxGeometryResourceList* resources);

  virtual void AddToDump(CStringArray& lines);
  virtual void AddToXML(TGxXMLContext* xml) const;
  void Dump_Attributes(RSeDumpAttrs& attrs) override;

 protected:
  virtual BBox ComputeBox(TGxDLContext* context);  // of the geometry

 private:
  void DrawLeaf(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes, GRxDrawTarget* target);

  std::uint32_t m_id = 0;
  std::uint32_t m_flags = 0;
  RSeRef<TGxDisplayList> m_parent;  // not stored: each list tells its own items when it is loaded
  SmartPtr<TGxPrimAttrStack> m_attributes;
  SmartPtr<TGxDLModelProxy> m_proxy;
  Seldom<BBox> m_box;  // empty: computed
};
