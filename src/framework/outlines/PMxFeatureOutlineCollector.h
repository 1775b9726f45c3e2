#pragma once

#include "framework/outlines/PMxFeatureOutline.h"

class RDxNode;

// Gathers outlines by what they show, for whoever makes it. It owns them; they observe nothing.
class KWTG_API PMxFeatureOutlineCollector {
 public:
  class Extra;

  PMxFeatureOutline* GetOutlineForNode(RSeRef<RDxNode> node);  // found or made by the hook; may be null

  // For the hook.
  PMxFeatureOutline* Find(RSeRef<RDxNode> node) const;                       // null without
  bool AddFeatureOutline(RSeRef<RDxNode> node, PMxFeatureOutline* outline);  // false: there is one, this stays yours
  void ReleaseFeatureOutline(PMxFeatureOutline* outline) { ReleaseOutline(m_outlines, outline); }

 private:
  static HookHead<Extra> c_pExtra;

  std::map<RSeRef<RDxNode>, RSeOwned<PMxFeatureOutline>> m_outlines;
};

class KWTG_API PMxFeatureOutlineCollector::Extra
    : public HookChain<PMxFeatureOutlineCollector::Extra, PMxFeatureOutlineCollector::c_pExtra> {
 public:
  virtual PMxFeatureOutline* GetOutlineForNode(PMxFeatureOutlineCollector*, RSeRef<RDxNode>) { return nullptr; }
  virtual bool IsTessaly() const { return false; }
};
