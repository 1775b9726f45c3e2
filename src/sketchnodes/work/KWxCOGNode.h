/*
 * Keeps the centre of gravity of a component as a cached point and leaves its picture to a hook.
 * The base's Build ends in PopulateDisplayList, while new centres come in through SetCachedCG,
 * which by itself brings nothing to the screen. Observing is a friend, so it can reach the private
 * steps around saving and restoring. Saving passes through DropGlyph, so the glyph counts as
 * something that can be made again rather than as data.
 */
#pragma once

#include "framework/core/Observing.h"
#include "host/framework/model/ModelObjects.h"
#include "host/platform/CStringArray.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "sketchnodes/work/WorkGlyphNode.h"

class GRxMaterial;

// Shows or hides a centre of gravity with all below it.
class KWTG_API KWxCOGAttribute : public TGxSceneVisibilityAttr {
  RSE_CLASS(KWxCOGAttribute)
 public:
  explicit KWxCOGAttribute(bool visible = true, bool visibilityCache = true, std::int32_t priority = 1);
  explicit KWxCOGAttribute(const RSeStream* stream) : TGxSceneVisibilityAttr(stream) {}

  bool GetVisibilityCache() const { return m_visibilityCache; }
  void SetVisibilityCache(bool visible) { m_visibilityCache = visible; }

 private:
  // This initializer counts only for the stream constructor, which names no value; the other one
  // takes true unless told otherwise.
  bool m_visibilityCache = false;
};

// The centre of gravity of a component: a glyph that the hook makes, and as children a point and three planes. It
// starts hidden.
class KWTG_API KWxCOGNode : public Observing<KWxCOGNode, WorkGlyphNode> {
  RSE_CLASS(KWxCOGNode)
 public:
  class Extra;
  // Bits, to be tested with a mask. DLPopulated is the same bit as c_built, so clearing one clears
  // the other.
  enum EFlag : std::uint32_t { DLPopulated = c_built, OutofDate = 2, UseBBox = 4 };

  explicit KWxCOGNode(RSeRef<RDxComponent> component);
  explicit KWxCOGNode(const RSeStream* stream) : Observing(stream) {}
  ~KWxCOGNode() override;

  RSeRef<RDxComponent> GetComponent() const { return m_component; }
  OlGePoint3d GetCachedCG() const { return m_centre; }
  void SetCachedCG(const OlGePoint3d& centre) { m_centre = centre; }  // for the hook; does not tell the scene
  bool GetCachedCGWithUnits(CString& text, const OlGeMatrix3d& matrix) const;

  void Dump_Attributes(RSeDumpAttrs& attrs) override;
  void Render(TGxRenderContext* context) override;
  void Select(TGxSelectionContextBase* context) override;
  BBox BoundingBox(TGxSceneContext* context) override;     // one point; empty without a context
  void Invalidate(bool deep, std::int32_t code) override;  // `deep`: the glyph is made anew
  void AddToXML(TGxXMLContext* xml) const override;
  void OnInitialize(RSeRef<RSeIDed> model) override;
  void OnTerminate() override;

 protected:
  void PopulateDisplayList(TGxSceneContext* context);
  void GenVector(RSeRef<TGxDisplayList> list, const OlGeVector3d& vector, GRxMaterial& material);
  void GhostGlyph(bool ghost);
  void GenArrowhead(RSeRef<TGxDisplayList> list, const OlGePoint3d& tip, const OlGeVector3d& direction, double length,
                    double radius);

 private:
  friend Observing;
  static HookHead<Extra> c_pExtra;

  void Build(TGxSceneContext* context) override { PopulateDisplayList(context); }
  void AddChildren();
  void DropGlyph();
  // The stream is ignored: DropGlyph runs whichever stream is written.
  void BeforeSave(RSeStream&) { DropGlyph(); }
  UTxResult PostRestore(RSeMetaContext&);
  UTxResult PostRestoreMigrate(RSeMetaContext& context);

  RSeRef<RDxComponent> m_component;
  OlGePoint3d m_centre;
};

// Defined after the node because its base names KWxCOGNode::c_pExtra, which must be declared by
// then. The defaults do nothing, so a hook overrides just the methods it needs.
class KWTG_API KWxCOGNode::Extra : public HookChain<KWxCOGNode::Extra, KWxCOGNode::c_pExtra> {
 public:
  virtual bool IsTessaly() const { return false; }
  virtual void SetSelector(KWxCOGNode*) {}
  virtual void InitializeNode(KWxCOGNode*, RSeRef<RDxComponent>) {}
  virtual void OnInitialize(KWxCOGNode*, RSeRef<RSeIDed>) {}
  virtual void OnTerminate(KWxCOGNode*) {}
  virtual void PopulateDisplayList(KWxCOGNode*, TGxSceneContext*) {}  // the list may still hold the former glyph
  virtual void GenVector(KWxCOGNode*, RSeRef<TGxDisplayList>, const OlGeVector3d&, GRxMaterial&) {}
  virtual void GhostGlyph(KWxCOGNode*, bool) {}
  virtual bool OnEvent(KWxCOGNode*, const RSeEvent*) { return false; }
  virtual void Erased(KWxCOGNode*, void*) {}
  // False leaves the text as it was, so look at the result before using the string.
  virtual bool GetCachedCGWithUnits(const KWxCOGNode*, CString&, const OlGeMatrix3d&) const { return false; }
};
