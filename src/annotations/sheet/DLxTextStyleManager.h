#pragma once

#include "framework/core/Export.h"
#include "host/framework/model/DrawingObjects.h"
#include "host/scene/nodes/TGxAttribute.h"
#include "host/scene/view/TGxTextStyleManager.h"

class TGxDLNodePrimAttrStack;
class TGxPrimitiveAttr;
class TGxSceneContext;
class TGxSceneNode;

// The fonts of a drawing, which stores it as root 1 of its directory segment.
class KWTG_API DLxTextStyleManager : public TGxTextStyleManager {
  RSE_CLASS(DLxTextStyleManager)
 public:
  DLxTextStyleManager() : m_nextFontId(1) {}
  explicit DLxTextStyleManager(const RSeStream* stream) : TGxTextStyleManager(stream) {}

  // Under an id of its own choice, which Exists tells; a style that is there is not added again.
  EAddResult AddStyle(std::int32_t, const GRxTextStyleTemplate& style) override;
  GRxTextStyle* GetStyle(std::int32_t id) override;  // an unknown one as all scenes know it
  std::int32_t GetHighestFontUsed() const { return m_nextFontId; }

 private:
  std::int32_t GetNextFontID();

  std::int32_t m_nextFontId = 0;
};

// Stands above the content of a drawing, whose texts find their fonts by it.
class KWTG_API DLxTextStyleMgrAttribute : public TGxAttribute {
  RSE_CLASS(DLxTextStyleMgrAttribute)
 public:
  explicit DLxTextStyleMgrAttribute(RSeRef<DLxDrawing> drawing) : m_drawing(drawing) {}
  explicit DLxTextStyleMgrAttribute(const RSeStream* stream) : TGxAttribute(stream) {}

  RSeRef<DLxDrawing> GetDrawing() const { return m_drawing; }
  TGxTextStyleManager* GetTextStyleManager() const;  // may be null

  void AddToXML(TGxXMLContext* xml) const override;

 private:
  RSeRef<DLxDrawing> m_drawing;
};

// Puts these fonts in force while the node draws. Never stored.
KWTG_API SmartPtr<TGxPrimitiveAttr> NewTextStylesAttr(const TGxSceneNode& node, TGxTextStyleManager* styles);

// All of OnTranslateAttributes for the nodes of a drawing: gives every item the fonts of the attribute in force.
KWTG_API void PushDrawingTextStyles(const TGxSceneNode& node, TGxSceneContext* context, TGxDLNodePrimAttrStack* stack);
