#pragma once

#include "host/graphics/targets/GRxDrawTargetSurrogate.h"
#include "host/graphics/values/GRxDevice.h"
#include "host/platform/CRect.h"

// Printers take a large sheet in tiles. Either the device goes through them itself and has everything drawn once for
// each, or whoever draws does.

inline bool GoesThroughTilesItself(GRxDrawTarget& target) {
  return target.GetDevice() && target.GetDevice()->IsTiledOutput();
}

inline bool IsOnDevice(GRxDrawTarget& target, GRxDevice::EKind kind) {
  return target.GetDevice() && target.GetDevice()->GetKind() == kind;
}

// How many passes the drawer has to make; none below 1.
inline std::int32_t TilesToDraw(GRxDrawTarget& target) {
  const std::int32_t tiles = target.GetNumberOfTiles();
  return GoesThroughTilesItself(target) ? 1 : tiles;
}

template <class Draw>
void ForEachTile(GRxDrawTarget& target, std::int32_t tiles, Draw draw) {
  struct OpenTile {
    GRxDrawTarget& target;
    std::int32_t tile;
    ~OpenTile() { target.EndTile(tile); }
  };
  if (tiles == 1) return draw();
  for (std::int32_t tile = 0; tile < tiles; ++tile) {
    target.BeginTile(tile);
    const OpenTile open{target, tile};
    target.Clear(GRxBuffer::ColorAndDepth);
    draw();
  }
}

// For what is drawn within one of them, or whole, whatever the device does with it.
class OneTile : public GRxDrawTargetSurrogate {
  std::int32_t GetNumberOfTiles() override { return 1; }
};

// A clip rectangle as the device wants it.
inline CRect InCurrentTile(GRxDrawTarget& target, CRect pixels) {
  if (GoesThroughTilesItself(target)) {
    const CRect tile = target.GetCurrentTileExtent();
    pixels.Offset(tile.left, tile.top);
  }
  return pixels;
}
