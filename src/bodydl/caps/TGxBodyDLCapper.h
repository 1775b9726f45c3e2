#pragma once

#include "framework/core/Export.h"
#include "host/geometry/BBox.h"

#include <cstdint>
#include <span>
#include <vector>

class GRxSliceCapObject;
class GRxSlicerCapper;
class IFxMeshContext;
class QMTxBlendrixBody;
class QMTxBlendrixContext;
class TGxCapperContext;
class TGxGraphicsContext;
class TGxRealizationContext;
namespace QMM {
struct CONTEXT;
struct MESH;
}  // namespace QMM

// Closes the cut of a sliced body: cuts its triangles with each slicing plane and draws the faces and outlines of the
// cut. Lives in a slice-cap object, on its user's stack.
class KWTG_API TGxBodyDLCapper {
 public:
  // What is cut, and when the caps are drawn: at once, or by the walk after the pass, from the buffers of the capper
  // context. Several threads may collect caps at once, each with a context of its own.
  struct KWTG_API Source {
    bool drawsNow;
    QMTxBlendrixBody* body;
    QMTxBlendrixContext* context;

    static Source Direct(QMTxBlendrixBody* body, IFxMeshContext* service);
    static Source Deferred(QMTxBlendrixBody* body, QMTxBlendrixContext* context) { return {false, body, context}; }
  };

  enum ECaps : std::uint8_t { Faces = 1, Outlines = 2 };
  void SetCaps(std::uint8_t caps) { m_caps = caps; }

  // A box that the capper context's state has either recorded from the cap faces, or compared with them: those that are
  // much smaller are left out. Not owned; null: neither.
  void SetReferenceBox(BBox* box) { m_referenceBox = box; }

  // In the object's box; nothing for an empty one. False when a cut failed. The realization context may be null, but
  // not for collecting. Without it the inner sides of the caps show, for nothing says that the body is closed.
  bool DrawCaps(const GRxSlicerCapper& capper, const Source& source, TGxGraphicsContext* graphics,
                GRxSliceCapObject& object, TGxRealizationContext* realization);

  // --- The steps of DrawCaps, for the realization context that it was given last ------------------------------------
  // One plane, inside a convex polygon that runs counter-clockwise about the normal.
  bool DrawPlaneCap(const GRxSlicerCapper& capper, QMTxBlendrixBody* body, QMTxBlendrixContext* context,
                    TGxGraphicsContext* graphics, GRxSliceCapObject& object, const OlGeVector3d& normal,
                    std::span<const OlGePoint3d> polygon);
  bool CollectPlaneCap(QMTxBlendrixBody* body, QMTxBlendrixContext* context, TGxGraphicsContext* graphics,
                       const OlGeVector3d& normal, std::span<const OlGePoint3d> polygon);

  // Three coordinates a point; three indices a triangle, or two a segment.
  struct Piece {
    std::vector<float> coordinates;
    std::vector<std::uint32_t> indices;
  };
  // What the mesh of a cut holds; false when it is of no use. The first gives outlines only where it gives no faces,
  // the second appends both to what this thread has collected.
  bool ExtractCap(QMM::CONTEXT* context, QMM::MESH* mesh, Piece& faces, Piece& outline);
  bool ExtractCapToThreadBuffers(QMM::CONTEXT* context, QMM::MESH* mesh);

 private:
  enum class EFaces { None, Rejected, Taken };
  EFaces ExtractFaces(QMM::MESH* mesh, Piece& faces);
  bool ExtractOutline(QMM::CONTEXT* context, QMM::MESH* mesh, Piece& outline) const;
  bool SuitsReference(const Piece& faces);

  template <class Take>
  bool Cut(QMTxBlendrixBody* body, QMTxBlendrixContext* context, const TGxGraphicsContext& graphics,
           const OlGeVector3d& normal, std::span<const OlGePoint3d> polygon, Take take);
  std::uint8_t State() const;
  void AddState(std::uint8_t state);

  TGxRealizationContext* m_realization = nullptr;
  std::uint8_t m_caps = Faces;
  BBox* m_referenceBox = nullptr;
};
