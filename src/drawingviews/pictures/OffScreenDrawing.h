#pragma once

#include "host/graphics/targets/GRxOffScreen.h"
#include "host/scene/view/TGxGraphicsContext.h"

#include <memory>
#include <optional>

// While it lives, the view draws into a picture of its own, straight down on the box and with fonts of its own. Unless
// the picture is shown or taken, it is dropped.
class OffScreenDrawing {
 public:
  static constexpr float c_bestQuality = 10;
  static constexpr std::uint32_t c_changedState = 0x801a0f38;  // what to push around one

  OffScreenDrawing(TGxGraphicsContext& view, const BBox& box, const CRect& pixels, const GRxColor& background,
                   float quality = c_bestQuality);
  ~OffScreenDrawing();
  OffScreenDrawing(const OffScreenDrawing&) = delete;
  OffScreenDrawing& operator=(const OffScreenDrawing&) = delete;

  GRxOffScreen* Picture() const { return m_picture.get(); }  // null: there is none of that size, so draw nothing

  // Either ends it.
  void Show();  // at its pixels on the screen
  std::unique_ptr<GRxOffScreen> Take();

 private:
  struct Fonts {  // in use while this lives
    explicit Fonts(GRxDrawTarget& target);
    ~Fonts();
  };

  void End(GRxOffScreen* shown);

  TGxGraphicsContext& m_view;
  std::optional<Fonts> m_fonts;  // until it has ended
  std::unique_ptr<GRxOffScreen> m_picture;
};

GRxDrawTarget& BottomOf(GRxDrawTarget& target);

// What has exactly the background's colour becomes see-through.
bool FillImage(GRxImage& image, GRxOffScreen& picture, const GRxColor& background);
inline constexpr float c_leastAlphaShown = 0.01f;

// Where a picture lies in depth: halfway between the limits of the camera that looks down on the sheet.
double DepthOfPictures(const GRxCamera& camera);

// The image over x and y of the box, once for each tile.
void DrawImageQuad(GRxDrawTarget& target, GRxImage& image, const BBox& box, double z, std::int32_t tiles);
