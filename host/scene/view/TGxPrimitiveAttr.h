#pragma once

#include "host/runtime/SmartPtr.h"

#include <cstddef>
#include <cstdint>

class CStringArray;
class GRxDrawTarget;
class RSeAddrMap;
class RSeMetaContext;
class TGxPrimAttrCtx;
class TGxXMLContext;

// The types of primitive attributes. Of one type only one attribute is in force at a time. Documents and callers hold
// these numbers; all lie below 32, so that a set of types fits a mask.
struct TGxPrimitiveAttrType {
  enum EPrimitiveAttrType : std::int32_t {
    ColorStyle = 0,
    ColorMaterial = 2,
    MeshAspects = 3,
    FaceCulling = 4,
    LineStyle = 5,
    DepthPriority = 6,
    NeverMerge = 7,
    DepthRange = 8,
    Texture = 9,
    NonScalable = 10,
    MarkerStyle = 11,
    Visibility = 12,
    Selectable = 13,
    SwitchCase = 14,
    TextStyleManager = 15,
    TransparencyOverride = 16,
    SlicingPlane = 17,
    MultiPass = 18,
    ScreenSpace = 19,
    Billboard = 20,
    Layer = 21,
    ChildrenAreSelectable = 27,
    WorkplaneLabel = 28,
    Count = 32,
  };
};

// Something that holds while an item is drawn, bounded or picked: a colour, a line style, whether it shows. Hangs on
// the stacks of items (TGxPrimAttrStack), or stands on the stack of a caller that applies it for a while.
//
// Of the attributes of one type in force the highest priority wins, among equals the innermost. Only a winner touches
// the draw target, unless the attribute says that it counts beside it.
class TGxPrimitiveAttr : public RSeCountedObj {
  RSE_CLASS(TGxPrimitiveAttr)
 public:
  explicit TGxPrimitiveAttr(std::int32_t priority = 0) : m_priority(priority) {}
  explicit TGxPrimitiveAttr(const RSeStream* stream) : RSeCountedObj(stream) {}

  // What the winner does to the draw target when it comes into force, and when it ends. The target is never null.
  virtual void OnApply(GRxDrawTarget*, TGxPrimAttrCtx*) {}
  virtual void OnUnApply(GRxDrawTarget*, TGxPrimAttrCtx*) {}
  virtual std::int32_t GetPrimitiveType() = 0;
  virtual void AddToDump(CStringArray& lines);

  // Same type, class and values, whatever the priority: such items may be merged.
  virtual bool operator==(TGxPrimitiveAttr& other);
  bool operator!=(TGxPrimitiveAttr& other) { return !(*this == other); }  // or == is ambiguous in derived classes
  virtual std::size_t Hash() { return 0; }  // the same for equal ones; for classes of which a body may have thousands
  virtual void AddToXML(TGxXMLContext* xml) const;

  virtual bool CountsBeside(const TGxPrimitiveAttr& /*winner*/) const { return false; }

  // False hides the items it is in force for; asked of visibility and layer attributes.
  virtual bool ShowsItem() const { return true; }

  // Brings the attribute into force, or ends that. Calls nest strictly. Without a target only the context knows.
  void Apply(GRxDrawTarget* target, TGxPrimAttrCtx* context);
  void UnApply(GRxDrawTarget* target, TGxPrimAttrCtx* context);

  // Changed only while the attribute is not in force.
  std::int32_t GetPriority() const { return m_priority; }
  void SetPriority(std::int32_t priority) { m_priority = priority; }

 private:
  std::int32_t m_priority = 0;
};
