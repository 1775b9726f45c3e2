/*
 * Colours bodies by the curvature of their surfaces. While a body's meshes are prepared, a special
 * handler writes Gaussian and mean curvature into one set of texture coordinates and the two
 * principal curvatures into another. When drawing, OnApply picks the set, and the matrix picks one
 * half of the pair and brings the chosen range to 0 to 1, where the texture has its colours. A
 * change of channel or range therefore needs no new curvatures.
 */
#include "bodydl/analysis/TGxCurvatureAnalysisStyle.h"

#include "bodydl/analysis/AnalysisClassId.h"
#include "bodydl/analysis/ColorRamp.h"
#include "bodydl/engine/TGxBodyDLSpecialHandler.h"
#include "bodydl/solid/TGxBodyDLEntity.h"
#include "framework/core/Registry.h"
#include "host/graphics/targets/GRxDrawTarget.h"
#include "host/modeler/bodies/mix.h"
#include "host/scene/lists/TGxDisplayListMesh.h"

#include <cmath>

template <>
struct RSeRow<TGxCurvatureAnalysisStyle> {
  using Parent = TGxTexturedAnalysisStyle;
  static constexpr UTxLiteralStr name = u"TGxCurvatureAnalysisStyle";
  static constexpr UTxGUID guid = AnalysisClassId(0xFD1E899C);
  static constexpr std::uint16_t version = 1;
  static constexpr std::tuple fields{RSeField(&TGxCurvatureAnalysisStyle::m_minimum),
                                     RSeField(&TGxCurvatureAnalysisStyle::m_maximum),
                                     RSeField(&TGxCurvatureAnalysisStyle::m_DisplayChannel).Since(1)};
};
RSE_REGISTER(TGxCurvatureAnalysisStyle)

// --- Curvatures of a mesh --------------------------------------------------------------------------------------------

namespace {

using Pairs = std::vector<GRxTexCoord2>;

// Writes what `principal` answers for each vertex, and what follows from it.
template <class Principal>
void WriteCurvatures(TGxDisplayListMesh& mesh, Principal principal) {
  Pairs gaussianAndMean, principals;
  for (std::size_t i = 0; i < mesh.GetPoints().size(); ++i) {
    const auto [first, second] = principal(i);
    // Where a surface is straight in one direction, as on a cylinder, 0 * -2 would give -0; the
    // test makes it a plain 0.
    const double gaussian = first != 0 && second != 0 ? first * second : 0;  // never -0
    gaussianAndMean.push_back({static_cast<float>(gaussian), static_cast<float>((first + second) / 2)});
    principals.push_back({static_cast<float>(first), static_cast<float>(second)});
  }
  // Written only after the loop, since `principal` may read coordinates of the same mesh while it
  // runs.
  mesh.SetTextureCoordinateSet(TGxCurvatureAnalysisStyle::GaussianAndMean, gaussianAndMean);
  mesh.SetTextureCoordinateSet(TGxCurvatureAnalysisStyle::Principal, principals);
}

// Asks the surface, at the parameters that the mesh has kept or else at the point of the surface next to the vertex.
// Its own normal may point into the material, as in every bore, and then it bends the other way and the lesser comes
// first.
class CurvatureSpecialHandler : public TGxBodyDLSpecialHandler {
 public:
  bool ProcessFaceMesh(TGxBodyDLEntity& entity, TGxDisplayListItem* item) override {
    auto* mesh = RSe::Cast<TGxDisplayListMesh>(item);
    if (!mesh) return true;
    const MIxFACE face = entity.GetEntity().GetEntity();
    const MIxSURFACE surface = mix::get_surface_equation(face);
    const bool isReversed = mix::is_ReverseFace(face);
    const auto parameters = mesh->GetTextureCoordinates(0);
    float scaleU, scaleV;
    mesh->GetTextureCoordinateScales(scaleU, scaleV);
    WriteCurvatures(*mesh, [&](std::size_t i) {
      // Kept coordinates are parameters multiplied by the mesh's scale, so they are divided by it:
      // 3 at a scale of 2 is the parameter 1.5. Without them the parameters are found from the
      // position of the vertex.
      const OlGePoint2d uv = parameters ? OlGePoint2d((*parameters)[i].u / scaleU, (*parameters)[i].v / scaleV)
                                        : mix::param_surface(surface, mesh->GetPoints()[i]);
      OlGeVector3d direction;
      double first, second;
      mix::surface_curvature(surface, uv, direction, first, second);
      // Swapping along with the change of sign keeps the greater one first: 0.5 and 0.1 become
      // -0.1 and -0.5.
      return isReversed ? std::pair(-second, -first) : std::pair(first, second);
    });
    return true;
  }
};

// The meshes of T-spline bodies come with their principal curvatures, in the place of texture coordinates.
class CurvatureSpecialHandlerTSpline : public TGxTSBodyDLSpecialHandler {
 public:
  bool ProcessFaceMesh(TGxTSBodyDLEntity&, TGxDisplayListItem* item) override {
    auto* mesh = RSe::Cast<TGxDisplayListMesh>(item);
    if (!mesh) return true;
    const auto found = mesh->GetTextureCoordinates(0);
    // Unlike the handler above, this one has no surface to ask, so without the coordinates there
    // is nothing to write.
    if (!found) return false;
    WriteCurvatures(*mesh, [curvatures = *found](std::size_t i) {
      // The mesh has the pair the other way round: v holds the first curvature and u the second.
      return std::pair<double, double>(curvatures[i].v, curvatures[i].u);
    });
    return true;
  }
};

}  // namespace

TGxBodyDLSpecialHandler* TGxCurvatureAnalysisStyle::GetSpecialHandler() {
  // The handler has no state, so a single one serves all styles. It lives until the program ends,
  // and callers must not delete it.
  static CurvatureSpecialHandler handler;
  return &handler;
}

TGxTSBodyDLSpecialHandler* TGxCurvatureAnalysisStyle::GetTSplineSpecialHandler() {
  static CurvatureSpecialHandlerTSpline handler;
  return &handler;
}

// --- Style -----------------------------------------------------------------------------------------------------------

TGxCurvatureAnalysisStyle::TGxCurvatureAnalysisStyle(const WString& name, FWxStyleEditFlag flag)
    : TGxTexturedAnalysisStyle(name, flag) {
  SetTextureGenerator(RSe::New<TGxThematicColorTextureGenerator>(this));
  SetColorMapper(RSe::New<TGxStandardHueAnalysisColorMapper>(this, 0.0, 1.0, -0.333, 0.333, 18));
}

const OlGeMatrix3d& TGxCurvatureAnalysisStyle::GetTextureMatrix() {
  const double range = m_maximum - m_minimum;
  // For limits of -0.5 and 1.5 the scale is 0.5 and the offset 0.25, so -0.5 goes to 0 and 1.5 to
  // 1. Equal or infinite limits have no usable inverse and leave curvatures unscaled.
  const double scale = range != 0 && std::isfinite(range) ? 1 / range : 1;
  const bool isFirstOfPair = m_DisplayChannel == Gaussian || m_DisplayChannel == FirstPrincipal;
  m_textureMatrix =
      RampMatrix(isFirstOfPair ? OlGeVector3d(scale, 0, 0) : OlGeVector3d(0, scale, 0), -m_minimum * scale);
  // Refers to a member that each call computes anew, so a reference kept from before shows the
  // latest settings.
  return m_textureMatrix;
}

void TGxCurvatureAnalysisStyle::OnApply(GRxDrawTarget* target) {
  const OlGeMatrix3d& matrix = GetTextureMatrix();
  auto* colors = RSe::Cast<TGxThematicColorTextureGenerator>(GetTextureGenerator());
  // The offset in the matrix is where a curvature of 0 lands, 0.25 in the example above, and so
  // the number of flat faces. This comes before the base class applies the texture, and
  // invalidates only if the number has changed, not at every draw.
  if (colors && colors->SetFlat(matrix(0, 3))) Invalidate();
  TGxTexturedAnalysisStyle::OnApply(target);
  // Pushed after the base class has applied its state, so OnUnApply has to pop it before the base
  // class undoes that.
  target->Push(GRxState::TextureMatrix);
  target->SetTextureMatrix(matrix);
  // Together with the matrix this settles the channel: Gaussian and mean are first and second in
  // one set, the principal curvatures in the other.
  const bool isDerived = m_DisplayChannel == Gaussian || m_DisplayChannel == Mean;
  target->SetTextureCoordinateSet(isDerived ? GaussianAndMean : Principal);
}

void TGxCurvatureAnalysisStyle::OnUnApply(GRxDrawTarget* target) {
  target->Pop();
  TGxTexturedAnalysisStyle::OnUnApply(target);
  target->SetTextureCoordinateSet(0);  // not every target counts the set among what it pushes
}
