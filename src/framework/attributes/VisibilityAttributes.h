#pragma once

#include "framework/core/Export.h"
#include "host/scene/nodes/TGxSceneAttributes.h"

// What nodes carry on their attribute stacks to say whether and how opaquely they are shown. Each role has a class of
// its own, since attributes are found by their exact class.

// What the user chose. Most model nodes push one when they are made.
class KWTG_API KWxUserVisibilityAttr : public TGxSceneVisibilityAttr {
  RSE_CLASS(KWxUserVisibilityAttr)
 public:
  // A hidden node wins over what is said further up, a shown one gives way to it.
  static constexpr std::int32_t c_shown = -1, c_hidden = 1;
  static constexpr std::int32_t c_hiddenFirmly = 4;  // work features, and nodes of cached scenes

  KWxUserVisibilityAttr(const TGxAttributePriority& priority, bool visible);
  explicit KWxUserVisibilityAttr(bool visible = true);
  explicit KWxUserVisibilityAttr(const RSeStream* stream) : TGxSceneVisibilityAttr(stream) {}

  // Shows or hides a node and tells its views. It gets an attribute if it has none.
  static void ShowNode(TGxSceneNode& node, bool visible);

  // The same by an attribute of any role. The caller tells the views.
  static void Show(TGxSceneVisibilityAttr& attribute, bool visible, std::int32_t priorityToHide = c_hidden);

  // Nodes without such an attribute, and no node at all, count as visible.
  static bool IsNodeUserVisible(const RSeRef<TGxSceneNode>& node);

  void Dump_Attributes(RSeDumpAttrs& attrs) override;
  void AddToXML(TGxXMLContext* xml) const override;

 private:
  bool m_overridesVisibility = false;
  bool m_previousVisibility = false;
  TGxAttributePriority m_previousPriority;
};

// Of a part's bodies inside an assembly.
class KWTG_API AGxVisibilityAttr : public TGxSceneVisibilityAttr {
  RSE_CLASS(AGxVisibilityAttr)
 public:
  using TGxSceneVisibilityAttr::TGxSceneVisibilityAttr;
};

class KWTG_API KWxBodyVisibilityAttr : public TGxSceneVisibilityAttr {
  RSE_CLASS(KWxBodyVisibilityAttr)
 public:
  KWxBodyVisibilityAttr(const TGxAttributePriority& priority, bool visible);
  explicit KWxBodyVisibilityAttr(const RSeStream* stream) : TGxSceneVisibilityAttr(stream) {}
};

class KWTG_API KWxLegallyVisibleAttr : public TGxSceneVisibilityAttr {
  RSE_CLASS(KWxLegallyVisibleAttr)
 public:
  KWxLegallyVisibleAttr(const TGxAttributePriority& priority, bool visible);
  explicit KWxLegallyVisibleAttr(const RSeStream* stream) : TGxSceneVisibilityAttr(stream) {}
};

class KWTG_API KWxSubstituteWeldVisibilityAttr : public TGxSceneVisibilityAttr {
  RSE_CLASS(KWxSubstituteWeldVisibilityAttr)
 public:
  KWxSubstituteWeldVisibilityAttr() : TGxSceneVisibilityAttr(false) {}
  explicit KWxSubstituteWeldVisibilityAttr(const RSeStream* stream) : TGxSceneVisibilityAttr(stream) {}
};

class KWTG_API AMxLegacySysCompVisibilityAttr : public TGxSceneVisibilityAttr {
  RSE_CLASS(AMxLegacySysCompVisibilityAttr)
 public:
  AMxLegacySysCompVisibilityAttr() = default;
  explicit AMxLegacySysCompVisibilityAttr(const RSeStream* stream) : TGxSceneVisibilityAttr(stream) {}
};

// Whether sketch nodes show their dimensions. Registered below the scene visibility attribute without deriving from it.
class KWTG_API SCxSketchDimensionVisibilityAttr : public TGxOccSpecAttribute {
  RSE_CLASS(SCxSketchDimensionVisibilityAttr)
 public:
  explicit SCxSketchDimensionVisibilityAttr(bool visible = false) : m_isVisible(visible) {}
  explicit SCxSketchDimensionVisibilityAttr(const RSeStream* stream) : TGxOccSpecAttribute(stream) {}

  bool IsVisible() const { return m_isVisible; }

  void Dump_Attributes(RSeDumpAttrs& attrs) override;

 private:
  bool m_isVisible = false;
};

// The opacity of a body, 1 opaque; any value is kept.
class KWTG_API KWxBodyTransparencyAttr : public TGxOccSpecAttribute {
  RSE_CLASS(KWxBodyTransparencyAttr)
 public:
  KWxBodyTransparencyAttr(const TGxAttributePriority& priority, float transparency);
  explicit KWxBodyTransparencyAttr(const RSeStream* stream) : TGxOccSpecAttribute(stream) {}

  virtual float GetTransparency() { return m_transparency; }
  virtual void SetTransparency(float transparency) { m_transparency = transparency; }
  virtual bool GetOverride() { return m_override; }
  virtual void SetOverride(bool override) { m_override = override; }

  void Dump_Attributes(RSeDumpAttrs& attrs) override;
  void AddToDump(CStringArray& lines) override;

 private:
  float m_transparency = 0;
  bool m_override = false;
};

// Marks a node that is drawn opaque.
class KWTG_API KWxOpacityAttr : public TGxAttribute {
  RSE_CLASS(KWxOpacityAttr)
 public:
  explicit KWxOpacityAttr(bool opaque = true) : m_isOpaque(opaque) {}
  explicit KWxOpacityAttr(const RSeStream* stream) : TGxAttribute(stream) {}

  bool IsOpaque() const { return m_isOpaque; }
  void SetOpaque(bool opaque) { m_isOpaque = opaque; }

  void Dump_Attributes(RSeDumpAttrs& attrs) override;

 private:
  bool m_isOpaque = false;
};
