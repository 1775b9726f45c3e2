/*
 * Lays pictures on faces as extra texture passes, and makes one such picture. A decal keeps its
 * face's id in the modeller, a reference to the stored image and a texture attribute; ShowPicture
 * gives the image to the texture style for parts and passes the number it gets to the attribute.
 * Construction, restoring and cloning each go through ShowPicture, because such a number belongs
 * to the one decal that obtained it, and the destructor gives it back. PutAllOn offers a face to
 * the decals on a body's node, and PutOn adds a pass where the face is the decal's own.
 */
#include "app/model/Decal.h"

#include "app/model/Features.h"
#include "bodydl/solid/TGxBodyDLEntity.h"
#include "bodydl/solid/TGxBodyDisplayList.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/nodes/TGxPersistentImage.h"
#include "host/runtime/RSeRow.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/attributes/TGxTexturePrimAttr.h"
#include "host/scene/view/TGxSceneManager.h"
#include "host/scene/view/TGxTextureStyleManager.h"
#include "modelnodes/part/BodySpecialHandlers.h"
#include "modelnodes/part/PMxBodyNode.h"

#include <cmath>

template <>
struct RSeRow<Decal> {
  using Parent = TGxAttribute;
  static constexpr UTxLiteralStr name = u"Decal";
  static constexpr auto PostRestore = &Decal::PostRestore;
  static constexpr auto PostClone = &Decal::PostClone;
  // m_image is not among the stored fields: it is -1 in a restored decal until PostRestore obtains
  // a number.
  static constexpr std::tuple fields{RSeField(&Decal::m_face), RSeField(&Decal::m_picture),
                                     RSeField(&Decal::m_texture)};
};
RSE_REGISTER(Decal)

static constexpr std::int32_t c_priority = 100, c_depth = 2;  // above the face, below its threads

Decal::Decal(const MIxFACE& face, RSeRef<TGxPersistentImage> picture, const OlGeMatrix3d& placement, bool isWrapped)
    : m_face(MIxDualCurrency(face, MIxDualCurrency::c_anyType).GetId()),
      m_picture(picture),
      m_texture(RSe::New<TGxDecalTexturePrimAttr>(this, -1, TGxTextureStyleManager::Parts, nullptr, c_priority)) {
  TGxDecalMappingData mapping;
  mapping.isFlat = isWrapped;
  mapping.placement = placement;
  m_texture->SetMappingData(mapping);
  ShowPicture();
}
Decal::Decal(const RSeStream* stream) : TGxAttribute(stream) {}

static TGxTextureStyle& Pictures() {
  TGxTextureStyleManager& styles = *TGxSceneManager::Get()->GetTextureStyleManager();
  styles.AddStyle(TGxTextureStyleManager::Parts);
  return *styles.GetStyle(TGxTextureStyleManager::Parts);
}

// Pictures are numbered anew whenever a document is opened.
void Decal::ShowPicture() {
  auto image = std::make_unique<GRxImage>();
  const bool isThere = m_picture.HasTarget() && m_picture->FillImageFromCache(image.get());
  image->SetCoordinateMode(GRxImage::NothingOutside, GRxImage::NothingOutside);
  // The image belongs to this method until release() hands it over. If the picture is missing or
  // its cache cannot fill the image, it is deleted here and m_image becomes -1, which tells the
  // destructor that there is nothing to remove.
  m_image = isThere ? Pictures().AddImage(image.release()) : -1;
  m_texture->SetTextureID(m_image);
}

UTxResult Decal::PostRestore(RSeMetaContext&) {
  if (m_texture) ShowPicture();
  return {};
}

UTxResult Decal::PostClone(Decal*, RSeCloneCommander*) {
  if (m_texture) ShowPicture();
  return {};
}

Decal::~Decal() {
  if (m_image >= 0) Pictures().RemoveImage(m_image);
}

void Decal::PutAllOn(const PMxBodyNode& node, const MIxFACE& face, TGxBodyDisplayList& list) {
  std::vector<SmartPtr<TGxAttribute>> decals;
  // The search is by the type Decal, which the static_cast below relies on. A node without an
  // attribute stack has no decals.
  if (const auto stack = node.GetAttributeStack()) stack->FindAll(typeid(Decal), decals);
  for (const auto& decal : decals) static_cast<const Decal&>(*decal).PutOn(face, list);
}

void Decal::PutOn(const MIxFACE& face, TGxBodyDisplayList& list) const {
  TGxBodyDLEntity* entity = list.GetEntityItem({face, MIxDualCurrency::c_anyType});
  // PutAllOn offers a face to each decal of the body, so a decal on another face leaves here. So
  // does one without a texture.
  if (!entity || entity->GetPassiveId() != m_face || !m_texture) return;
  entity->SetNeedsTexture(true);
  // Sets the decal handler's bit and keeps those of other handlers; the shift binds before the or.
  entity->SetSpecialHandlers(entity->GetSpecialHandlers() | 1 << DecalSpecialHandler::c_slot);

  // Decals on the same face share one multi-pass attribute, to which each adds a pass.
  const auto passes =
      FindOrPush<TGxMultiPassPrimAttr>(*entity->GetAttributes(true), TGxPrimitiveAttrType::MultiPass, 1);
  passes->SetMode(TGxMultiPassPrimAttr::PlainFirst);
  const SmartPtr<TGxPrimAttrStack> pass = RSe::New<TGxPrimAttrStack>(passes.get());
  constexpr GRxColor asThePictureSays(1, 1, 1, -1);
  // Must come before AddPass, as the number follows from the passes already there: 1 with none, 2
  // with one.
  m_texture->SetTexCoordSet(passes->Size() + 1);  // each decal has coordinates of its own
  pass->Push(m_texture);
  pass->Push(RSe::New<TGxColorMaterialPrimAttr>(pass.get(), GRxMaterial(asThePictureSays), c_priority));
  pass->Push(RSe::New<TGxDepthPriorityPrimAttr>(pass.get(), c_depth, c_priority));
  passes->AddPass(pass);
}

// --- A picture to put on faces ---------------------------------------------------------------------------------------

namespace {

// A round sign of four quarters on a yellow label with a black border.
class Sign : public GRxImageFilter {
  void Apply(std::uint32_t* pixels, std::int32_t width, std::int32_t height) override {
    constexpr std::uint32_t black = 0xFF202020, white = 0xFFFFFFFF, yellow = 0xFF20C8FF;
    for (std::int32_t row = 0; row < height; ++row)
      for (std::int32_t column = 0; column < width; ++column) {
        // Pixel centres, scaled to the range -1 to 1. At a width of 256 the outermost are at
        // -0.996 and 0.996 and none is at 0, so each pixel lies clearly in one quarter.
        const double x = 2 * (column + 0.5) / width - 1, y = 2 * (row + 0.5) / height - 1;
        const double fromCentre = std::hypot(x, y), fromBorder = 1 - std::max(std::abs(x), std::abs(y));
        // Within 0.6 of the centre, quarters where x and y have the same sign are dark: (0.3, 0.3)
        // is black, (0.3, -0.3) white. Beyond that, a ring up to 0.66 and a border 0.08 wide are
        // black, and the rest, such as (0.8, 0), is yellow.
        const bool isDark = fromCentre < 0.6 ? (x > 0) == (y > 0) : fromCentre < 0.66 || fromBorder < 0.08;
        *pixels++ = isDark ? black : fromCentre < 0.6 ? white : yellow;
      }
  }
};

}  // namespace

RSeRef<TGxPersistentImage> DrawSign(RSeSegment* segment) {
  auto* picture = RSe::New<TGxPersistentImage>(segment);
  GRxImage* image = picture->GetNewBlankImage();
  // The size comes first, because the filter writes one pixel for each place in the image.
  image->SetSize(256, 256);
  Sign sign;
  image->Fill(sign);
  picture->SetValid(true);
  return picture;
}

OlGeMatrix3d Placed(const OlGePoint3d& centre, OlGeVector3d right, OlGeVector3d up, double size) {
  right = right.normalize() * size, up = up.normalize() * size;
  OlGeMatrix3d placement;
  // The origin is the picture's corner, half a size back along both directions: around (0, 0, 0)
  // with size 4 along x and y it is (-2, -2, 0). The cross product of two perpendicular vectors of
  // that size has the length size squared, so dividing once leaves the third axis as long as the
  // others.
  return placement.setCoordSystem(centre - right / 2 - up / 2, right, up, right.crossProduct(up) / size);
}
