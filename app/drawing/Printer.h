#pragma once

#include "host/graphics/software/GRxSoftwareTarget.h"
#include "host/graphics/values/GRxDevice.h"

class Drawing;
class TGxGraphicsContext;
class TGxSceneWalk;
namespace sheet {
struct Paper;
}

inline constexpr std::uint32_t c_allPrintPasses = ~0u;

// Prints through any view, into one picture: a drawing takes one frame for each of the passes (EDrawingPrintPass), in
// rising order, and a model one for all. Meanwhile the device is a printer; afterwards all is as it was.
void PrintPasses(TGxSceneWalk& walk, TGxGraphicsContext& view, std::uint32_t passes = c_allPrintPasses);

// What a page of this paper is printed with: very large paper gets fewer dots than asked for, so that it can be saved.
double DotsPerInchFor(const sheet::Paper& paper, double wanted);

// A page as large as a drawing's paper, printed at its true size. Its edges are hard, as a printer's dots are.
class PrintedPage {
 public:
  explicit PrintedPage(const Drawing& drawing, double dotsPerInch = 300, std::uint32_t passes = c_allPrintPasses);

  double DotsPerCentimetre() const { return m_dotsPerInch / 2.54; }
  const CRect& Dots() const { return m_device.GetRect(); }
  GRxSoftwareTarget& Target() { return m_target; }
  bool Save(const WString& path) { return m_target.SaveImage(path, m_dotsPerInch); }

 private:
  double m_dotsPerInch;
  GRxDisplay m_device;
  GRxSoftwareTarget m_target;
};
