#pragma once

#include "host/geometry/BBox.h"
#include "host/platform/Ole.h"

#include <vector>

class KWxOleImageNode;
class TGxGroupNode;

// Objects of other applications in a document. They draw themselves for as long as they are connected; afterwards, and
// in a document that was loaded, the picture that was stored last shows.

// In that rectangle of the parent, which lies in a document. The object stays the caller's, who disconnects it before
// it goes.
KWxOleImageNode& Embed(TGxGroupNode& parent, IViewObject& object, const BBox& frame);
void UpdateEmbedded(KWxOleImageNode& node);  // the object has changed: shows and stores its new picture
void Disconnect(KWxOleImageNode& node);

// Such an object: a chart of shares between 0 and 1.
class BarChart final : public IViewObject {
 public:
  explicit BarChart(std::vector<double> shares) : bars(std::move(shares)) {}

  std::vector<double> bars;

  HRESULT QueryInterface(const IID& id, void** object) override;
  std::uint32_t AddRef() override { return 1; }
  std::uint32_t Release() override { return 1; }
  HRESULT Draw(std::uint32_t, std::int32_t, void*, void*, HDC, HDC output, const RECT* bounds, const RECT*, void*,
               std::uintptr_t) override;
};
