#pragma once

#include "host/framework/styles/FWxRenderingStyle.h"

// What something is made of. The scene asks only how that looks.
class FWxMaterialStyle : public FWxSilvaneStyleBase {
  RSE_CLASS(FWxMaterialStyle)
 public:
  using FWxSilvaneStyleBase::FWxSilvaneStyleBase;

  RSeRef<FWxRenderingStyle> GetRenderingStyle() const { return m_look; }  // may be empty
  void SetRenderingStyle(RSeRef<FWxRenderingStyle> look) { m_look = look; }

 private:
  RSeRef<FWxRenderingStyle> m_look;
};
