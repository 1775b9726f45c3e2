#pragma once

#include "host/framework/model/IFxDocument.h"

// Keeps the application's windows from being painted while nodes are half made. Found in UTxIFxInterface.
class IFxPreventPaintingUtil : public IFxNamedInterface<UTxGuidForIFxPreventPaintingUtil> {
 public:
  // Called in pairs, which nest; prefer PaintingHold.
  virtual void HoldPainting() = 0;
  virtual void ReleasePainting() = 0;
};

// Holds painting for as long as it lives, where the application offers that.
class PaintingHold {
 public:
  PaintingHold() {
    if (const UTxIFxInterface* services = UTxIFxInterface::Get())
      m_painting = dynamic_cast<IFxPreventPaintingUtil*>(services->Find(UTxGuidForIFxPreventPaintingUtil));
    if (m_painting) m_painting->HoldPainting();
  }
  ~PaintingHold() {
    if (m_painting) m_painting->ReleasePainting();
  }
  PaintingHold(const PaintingHold&) = delete;
  PaintingHold& operator=(const PaintingHold&) = delete;

 private:
  IFxPreventPaintingUtil* m_painting = nullptr;
};
