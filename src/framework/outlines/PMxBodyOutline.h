#pragma once

#include "framework/core/Hook.h"
#include "framework/outlines/WireGeometry.h"

class RDxBody;

// The wireframe of a whole body, drawn in place of its edges. It belongs to the node of the body and observes nothing.
class KWTG_API PMxBodyOutline : public RSeVMeta {
  RSE_CLASS(PMxBodyOutline)
 public:
  class Extra;

  explicit PMxBodyOutline(RSeRef<RDxBody> body) : m_body(body) {}
  explicit PMxBodyOutline(const RSeStream* stream) : RSeVMeta(stream) {}

  virtual void Draw(TGxGraphicsContext* context, const OlGeMatrix3d& matrix) { m_wires.Draw(context, matrix); }
  virtual BBox GetBox() const { return m_box; }
  virtual void Refresh();  // has the hook set the geometry
  virtual RSeRef<RDxBody> GetBody() const { return m_body; }
  virtual void NotifyDelete(PMxBodyOutline*) {}

  const WireGeometry& Wires() const { return m_wires; }
  void SetGeometry(WireGeometry wires, const BBox& box);

 private:
  static HookHead<Extra> c_pExtra;

  void LoadMigrate(RSeStream& stream);

  RSeRef<RDxBody> m_body;
  BBox m_box;
  WireGeometry m_wires;
};

class KWTG_API PMxBodyOutline::Extra : public HookChain<PMxBodyOutline::Extra, PMxBodyOutline::c_pExtra> {
 public:
  virtual void Refresh(PMxBodyOutline*) {}
  virtual bool IsTessaly() const { return false; }
};
