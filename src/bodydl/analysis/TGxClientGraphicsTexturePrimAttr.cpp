/*
 * Colours client graphics through a texture one pixel high, painted from the mapper's colours.
 * Vertices carry plain numbers; OnApply sets a matrix that brings them to their places in the
 * texture, and FillTexture paints each place with the colour of its number. Both use ClientRange,
 * and must, or colours and numbers would drift apart. The mapper's parent pointer decides which
 * attribute deletes it. Each OnApply needs its OnUnApply, which undoes the steps in reverse.
 */
#include "bodydl/analysis/TGxClientGraphicsTexturePrimAttr.h"

#include "bodydl/analysis/ColorRamp.h"
#include "framework/core/Registry.h"
#include "host/graphics/targets/GRxDrawTarget.h"
#include "host/graphics/targets/GRxLogicalContext.h"
#include "host/graphics/values/GRxMaterial.h"
#include "host/platform/CStringArray.h"
#include "host/scene/view/TGxSceneManager.h"
#include "host/scene/view/TGxTextureStyleManager.h"

template <>
struct RSeRow<TGxClientGraphicsTexturePrimAttr> {
  using T = TGxClientGraphicsTexturePrimAttr;
  using Parent = TGxDynamicTexturePrimAttr;
  static constexpr UTxLiteralStr name = u"TGxClientGraphicsTexturePrimAttr";
  static constexpr UTxGUID guid{0x74710053, 0x4C28, 0x9665, {0xAD, 0xF2, 0xBC, 0xAA, 0x59, 0xC0, 0x9F, 0x34}};
  static constexpr std::tuple fields{RSeField(&T::m_mapper).ClonedAlong()};
  static constexpr auto PostRestore = &T::PostRestore;
  static constexpr auto PostClone = &T::PostClone;
};
RSE_REGISTER(TGxClientGraphicsTexturePrimAttr)

namespace {

class TGxClientGraphicsTextureContext : public GRxLogicalContext {
 public:
  WString GetName() override { return u"<ClientGraphicsTexture>"; }
  std::int32_t GetKind() override { return ClientTexture; }
};
TGxClientGraphicsTextureContext s_drawn;  // says the same of all; targets may refer to it until it is unapplied

// The numbers that the texture stands for; its margins lie beyond them.
struct ClientRange {
  double lowest, size;

  // Takes the first and last values as the ends of the range, so the values have to ascend.
  explicit ClientRange(const TGxClientGrColorMapper& mapper) : lowest(mapper.GetValue(0)) {
    size = mapper.GetValue(static_cast<std::int32_t>(mapper.GetNumValues()) - 1) - lowest;
    // Written as a negation so that NaN is caught too, besides a single value or a descending
    // list. A size of 1 keeps Scale from dividing by zero.
    if (!(size > 0)) size = 1;
  }
  // With a margin m and values from 10 to 50, the scale is (1 - 2m) / 40 and zero lies at m - 10 *
  // scale. So 10 lands at m and 50 at 1 - m.
  double Scale() const { return (1 - 2 * c_rampMargin) / size; }
  double PlaceOfZero() const { return c_rampMargin - lowest * Scale(); }  // in the texture
};

class TGxClientGraphicsImageFilter : public ColorRampFilter {
 public:
  // The base class is built before m_range exists, hence the temporary range for the place of
  // zero.
  explicit TGxClientGraphicsImageFilter(const TGxClientGrColorMapper& mapper)
      : ColorRampFilter(mapper.GetNumBands() > 0, {ClientRange(mapper).PlaceOfZero()}),
        m_mapper(mapper),
        m_range(mapper) {}

 private:
  GRxColor ColorAt(double share) const override {
    // The inverse of the matrix in OnApply: m gives 0 and thus the lowest value, 1 - m gives 1 and
    // the highest. Within the margins it falls below 0 or above 1, which brings in the colours of
    // numbers outside the range.
    const double inRange = (share - c_rampMargin) / (1 - 2 * c_rampMargin);
    return m_mapper.GetMappedColor(inRange * m_range.size + m_range.lowest);
  }

  const TGxClientGrColorMapper& m_mapper;
  ClientRange m_range;
};

}  // namespace

TGxClientGraphicsTexturePrimAttr::TGxClientGraphicsTexturePrimAttr(const RSeRef<TGxClientGrColorMapper>& mapper,
                                                                   std::int32_t priority)
    : TGxDynamicTexturePrimAttr(TGxTextureStyleManager::ClientGraphics, 0, nullptr, priority), m_mapper(mapper) {
  // Takes the mapper even from another attribute, unlike Adopt, which respects an earlier parent.
  if (m_mapper.HasTarget()) m_mapper->SetParent(this);
}

TGxClientGraphicsTexturePrimAttr::~TGxClientGraphicsTexturePrimAttr() {
  // The parent check keeps a shared mapper from being deleted twice.
  if (m_mapper.HasTarget() && m_mapper->GetParent() == this) delete m_mapper.GetTarget();
}

// After loading or cloning. Of several attributes that share a mapper the first has it.
void TGxClientGraphicsTexturePrimAttr::Adopt() {
  if (m_mapper.HasTarget() && !m_mapper->GetParent()) m_mapper->SetParent(this);
}

UTxResult TGxClientGraphicsTexturePrimAttr::PostRestore(RSeMetaContext&) {
  Adopt();
  return {};
}

UTxResult TGxClientGraphicsTexturePrimAttr::PostClone(TGxClientGraphicsTexturePrimAttr*, RSeCloneCommander*) {
  Adopt();
  return {};
}

void TGxClientGraphicsTexturePrimAttr::Generate() {
  TGxTextureStyleManager* styles = TGxSceneManager::Get()->GetTextureStyleManager();
  if (styles->AddStyle(GetStyleId()) == 1) styles->GetStyle(GetStyleId())->SetUp(TGxTextureStyle::c_forClientColors);
  TGxDynamicTexturePrimAttr::Generate();
}

bool TGxClientGraphicsTexturePrimAttr::FillTexture(GRxImage* image) {
  constexpr std::int32_t c_width = 1024;
  if (!image || !m_mapper.HasTarget()) return false;
  const std::uint64_t colors = m_mapper->GetNumColors(), values = m_mapper->GetNumValues();
  // Three values go with three or four colours; any other count blanks the image. Clients that set
  // colours and values in separate calls may pass through such a state.
  if (!values || (colors != values && colors != values + 1)) {
    image->SetSize(image->GetWidth(), image->GetHeight());  // blank
    return false;
  }
  // Numbers far outside the range keep the colour at the edge instead of wrapping round to the
  // other end.
  image->SetCoordinateMode(GRxImage::Clamped, GRxImage::Clamped);
  if (!image->SetSize(c_width, 1)) return false;
  TGxClientGraphicsImageFilter ramp(*m_mapper.GetTarget());
  image->Fill(ramp);
  image->SetTextureMode(GRxImage::Modulate);
  image->SetFlags(true, true);
  return false;
}

void TGxClientGraphicsTexturePrimAttr::OnApply(GRxDrawTarget* target, TGxPrimAttrCtx* context) {
  TGxDynamicTexturePrimAttr::OnApply(target, context);
  if (m_mapper.HasTarget()) {
    const ClientRange range(*m_mapper.GetTarget());
    // Only the first coordinate counts. As the matrix does the scaling, a new range needs no new
    // vertices.
    target->SetTextureMatrix(RampMatrix({range.Scale(), 0, 0}, range.PlaceOfZero()));
  }
  // The texture is multiplied with the lit surface, so a default material replaces the current
  // one, which would tint the colours.
  target->Push(GRxState::Material);
  target->SetMaterial(GRxMaterial());
  target->ApplyLogicalContext(&s_drawn);
}

void TGxClientGraphicsTexturePrimAttr::OnUnApply(GRxDrawTarget* target, TGxPrimAttrCtx* context) {
  target->UnApplyLogicalContext(&s_drawn);
  // Answers the Push of the material, and so has to come before the base class undoes its own
  // part.
  target->Pop();
  TGxDynamicTexturePrimAttr::OnUnApply(target, context);
}

void TGxClientGraphicsTexturePrimAttr::AddToDump(CStringArray& lines) {
  lines.Add(u"TGxClientGraphicsTexturePrimAttr");
  lines.Add(u"");
  TGxPrimitiveAttr::AddToDump(lines);
}

bool TGxClientGraphicsTexturePrimAttr::operator==(TGxPrimitiveAttr& other) {
  // The cast needs an attribute of this class, which the comparison before it has to settle. The
  // references to the mappers are compared, not their colours.
  return TGxDynamicTexturePrimAttr::operator==(other) &&
         m_mapper == static_cast<TGxClientGraphicsTexturePrimAttr&>(other).m_mapper;
}
