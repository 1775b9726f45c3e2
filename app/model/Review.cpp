/*
 * Puts a review onto the outlined plate: a picture of its load, a cone standing on it, an upright
 * frame with a title, and pins at some holes. The picture and the pins take the hole positions
 * from one function, whose numbers have to agree with those the plate is drilled with. The load is
 * painted once into a persistent image, and the picture node copies its pixels from there whenever
 * an image is asked for, also after it has been restored from a file.
 */
#include "app/model/Review.h"

#include "app/model/Document.h"
#include "app/model/Features.h"
#include "app/model/Icons.h"
#include "app/model/OutlinedPart.h"
#include "framework/nodes/CAxViewNode.h"
#include "framework/nodes/KWxClientFeatureNode.h"
#include "framework/nodes/TGxPersistentImage.h"
#include "framework/outlines/KWxComponentNode.h"
#include "host/graphics/images/GRxImageProvider.h"
#include "host/graphics/images/GRxMarkerStyle.h"
#include "host/modeler/bodies/MIxMake.h"
#include "host/runtime/RSeRow.h"
#include "host/scene/view/TGxSceneManager.h"

#include <cmath>
#include <numbers>

RSE_REGISTER_FIELDS(ReviewBody, RDxClientFeature, RSeField(&Self::m_body))
RSE_REGISTER_FIELDS(ReviewFrame, RSeIDed, RSeField(&Self::m_title), RSeField(&Self::m_width), RSeField(&Self::m_height),
                    RSeField(&Self::m_placement))

RSE_REGISTER_FIELDS(ReviewPin, KWxGlyphNode, RSeField(&Self::m_state))

template <>
struct RSeRow<ReviewPicture> {
  using Parent = TGxImageNode;
  static constexpr UTxLiteralStr name = u"ReviewPicture";
  static constexpr std::tuple fields{RSeField(&ReviewPicture::m_picture)};
  // A restored node comes from the stream constructor, which sets no image provider, so this has
  // to do it once the fields are in.
  static constexpr auto PostRestore = &ReviewPicture::PostRestore;
};
RSE_REGISTER(ReviewPicture)

void ReviewBody::SetBody(const MIxBODY& body) {
  if (m_body.HasTarget()) m_body->SetBody(body);
  // Sent after the new body is in place, so that observers who call GetBody get that one.
  RSeEvent changed(this, RSeEvent::ObjectChanged, false);
  RSeNotifier::NotifyOf(changed);
}

std::int32_t ReviewPin::GetStyleID() { return 9100; }  // which no other glyph uses

void ReviewPin::LoadImages(GRxMarkerStyle* style) {
  constexpr std::int32_t c_open = 877, c_settled = 878;  // resources
  SupplyIcon(c_open, u"!", {0.8f, 0.15f, 0.12f, 1});
  SupplyIcon(c_settled, u"OK", {0.15f, 0.55f, 0.25f, 1});
  // The order has to follow EState, because ImageID returns the state itself: 0 for Open, 1 for
  // Settled.
  style->AddImage(c_open);
  style->AddImage(c_settled);
}

ReviewPicture::ReviewPicture(RSeRef<TGxPersistentImage> picture) : m_picture(picture) { Show(); }

UTxResult ReviewPicture::PostRestore(RSeMetaContext&) {
  Show();
  return {};
}

void ReviewPicture::Show() {
  // Has an image of its own, since the stored picture's may go before the node.
  struct Provider : GRxImageProvider {
    explicit Provider(RSeRef<TGxPersistentImage> stored)
        : GRxImageProvider(TGxSceneManager::Get()->GetGraphicsFactory()), picture(stored) {}
    GRxImage* CreateImage() override {
      std::unique_ptr<GRxImage> image(GRxImageProvider::CreateImage());
      // Null when the stored picture is gone or cannot fill the image, which is then freed here.
      // Otherwise the caller takes it over.
      return picture.HasTarget() && picture->FillImageFromCache(image.get()) ? image.release() : nullptr;
    }
    RSeRef<TGxPersistentImage> picture;
  };
  SetImageProvider(new Provider(m_picture));
  SetTransparencyMode(1);
}

namespace {

constexpr double c_plateSide = 4, c_plateTop = 0.5;  // of the plate
constexpr OlGePoint2d c_middle{c_plateSide / 2, c_plateSide / 2};
constexpr double c_holesAround = 1.3, c_holeRadius = 0.35;

// Hole 0 lies at (3.3, 2), in the x direction from the middle, and the others follow every 60
// degrees, so hole 3 is at (0.7, 2).
OlGePoint2d Hole(int number) {
  const double angle = number * std::numbers::pi / 3;
  return {c_middle.x + c_holesAround * std::cos(angle), c_middle.y + c_holesAround * std::sin(angle)};
}

// The load on the plate from above, blue for none to red for the most; nothing where the holes are.
class LoadPicture : public GRxImageFilter {
  void Apply(std::uint32_t* pixels, std::int32_t width, std::int32_t height) override {
    for (std::int32_t y = 0; y < height; ++y)
      for (std::int32_t x = 0; x < width; ++x) {
        // The half takes the middle of the pixel: with 256 across, x runs from about 0.008 to
        // 3.992.
        const OlGePoint2d point{c_plateSide * (x + 0.5) / width, c_plateSide * (y + 0.5) / height};
        double load = 0;
        bool isHole = false;
        for (int hole = 0; hole < 6; ++hole) {
          const double distance = std::hypot(point.x - Hole(hole).x, point.y - Hole(hole).y);
          isHole |= distance < c_holeRadius;
          // Each hole adds its weight at its edge, 0.3 for hole 0 up to 0.8 for hole 5, and less
          // by a factor of e for every 0.25 further out.
          load += (0.3 + 0.1 * hole) * std::exp(4 * (c_holeRadius - distance));
        }
        *pixels++ = isHole ? 0 : Color(std::floor(std::min(load, 0.99) * 10) / 9) | 0xff000000;
      }
  }
  // Gets one of ten steps from 0 to 1: a load of 0.55 arrives as 5/9, and the cap at 0.99 makes
  // the highest 9/9. Red is in the lowest byte, then green, then blue; the caller adds the opaque
  // alpha. Each channel runs from 95 to 250 around its peak, so 0 gives blue 172 with the others
  // at 95, and 1 the same with red.
  static std::uint32_t Color(double load) {
    const auto part = [&](double peak) {  // of red, green or blue, which follow each other
      return static_cast<std::uint32_t>(95 + 155 * std::clamp(1.5 - std::abs(4 * load - peak), 0.0, 1.0));
    };
    return part(3) | part(2) << 8 | part(1) << 16;
  }
};

RSeRef<TGxPersistentImage> DrawLoads(RSeSegment* segment) {
  auto* picture = RSe::New<TGxPersistentImage>(segment);
  GRxImage* image = picture->GetNewBlankImage();
  image->SetSize(256, 256);
  LoadPicture loads;
  image->Fill(loads);
  // Marked valid only when the pixels are in.
  picture->SetValid(true);
  return picture;
}

}  // namespace

Review MakeReview(Document& document) {
  Review review;
  review.part = MakeOutlinedPart(document);
  KWxComponentNode* part = review.part.GetTarget();

  auto* picture = RSe::New<ReviewPicture>(part, DrawLoads(document.Graphics()));
  picture->SetWidth(c_plateSide);
  picture->SetHeight(c_plateSide);
  picture->SetMatrix(OlGeMatrix3d::translation({0, c_plateSide, c_plateTop}));
  part->AddChild(picture);
  review.picture = picture;

  auto* body = RSe::New<RDxBody>(document.Model());
  // Neither radius reaches the holes, whose nearest edges are 1.3 - 0.35 = 0.95 from the middle.
  body->SetBody(mix::make_cone(document.Partition(), 0.6, 0.35, 1.1,
                               OlGeMatrix3d::translation({c_middle.x, c_middle.y, c_plateTop})));
  review.body = KWxClientFeatureNode::BuildSceneNode(part->GetLogicalComponent(), &document.SceneDoc(),
                                                     RSe::New<ReviewBody>(document.Model(), body), true);
  part->AddChild(review.body);

  // The frame lies in its own plane z = 0, so a quarter turn about x raises its y to the part's z.
  // The translation is applied after that. Around z = 0.9 a height of 2.2 reaches from -0.2 to 2,
  // past the plate's underside and the cone's top at 1.6.
  const OlGeMatrix3d upright = OlGeMatrix3d::rotation(std::numbers::pi / 2, OlGeVector3d::kXAxis);
  auto* frame = RSe::New<CAxViewNode>(part);
  frame->SetModel(RSe::New<ReviewFrame>(document.Model(), u"SECTION A", 5, 2.2,
                                        OlGeMatrix3d::translation({c_middle.x, c_middle.y, 0.9}) * upright));
  frame->Invalidate(false, TGxSceneNode::Rebuild);
  part->AddChild(frame);
  review.frame = frame;

  // Holes 5 and 4 have the largest weights in the load picture, 0.8 and 0.7, and hole 0 the
  // smallest.
  for (const auto& [hole, state] : {std::pair{5, ReviewPin::Open}, {4, ReviewPin::Open}, {0, ReviewPin::Settled}})
    part->AddChild(RSe::New<ReviewPin>(part, OlGePoint3d(Hole(hole).x, Hole(hole).y, c_plateTop), state));
  return review;
}
