#pragma once

#include "framework/core/Export.h"
#include "host/geometry/BBox.h"
#include "host/modeler/bodies/MIxENTITY.h"

#include <cstdint>
#include <memory>
#include <span>

class TGxBodyDLBuilder;

// Turns entities of the modeller into items of one level of detail and hangs them on the entities of a display list.
//
//   SetLevel, BeginFaceting
//     FacetFaces for all faces of a partition, which also makes the lines of their edges
//     FacetEdge, FacetVertex for what is still missing
//   EndFaceting
//
// Faceting answers whether anything may have been added. A face that cannot be tessellated gets an empty mesh, and the
// level becomes bogus. When time runs out the remaining faces get nothing.
class KWTG_API TGxBodyDLFaceter {
 public:
  virtual ~TGxBodyDLFaceter() = default;
  virtual void BeginFaceting() = 0;
  virtual bool FacetFace(const MIxFACE&, bool /*needsTexture*/) { return false; }
  virtual bool FacetFaces(std::span<const MIxFACE>) { return false; }
  virtual bool FacetEdge(const MIxEDGE&, bool /*isFaceted*/) { return false; }
  virtual bool FacetVertex(const MIxVERTEX&, bool /*isFaceted*/) { return false; }
  virtual void EndFaceting() = 0;
  virtual BBox GetBoundingBox(const MIxENTITY& entity) = 0;
  virtual void SetBuilder(TGxBodyDLBuilder* builder) { m_builder = builder; }
  virtual bool HasRunOutOfTime() const { return false; }  // in the last run, which then lacks some of the level

  void SetLevel(std::int32_t level) { m_level = level; }
  std::int32_t GetLevel() const { return m_level; }

 protected:
  TGxBodyDLBuilder* m_builder = nullptr;
  std::int32_t m_level = -1;
};

// The one for solid bodies. Vertices get no items.
class KWTG_API TGxBodyDLSolidFaceter : public TGxBodyDLFaceter {
 public:
  TGxBodyDLSolidFaceter();
  ~TGxBodyDLSolidFaceter() override;

  void BeginFaceting() override;
  bool FacetFace(const MIxFACE& face, bool needsTexture) override;
  bool FacetFaces(std::span<const MIxFACE> faces) override;
  bool FacetEdge(const MIxEDGE& edge, bool isFaceted) override;
  void EndFaceting() override;
  bool HasRunOutOfTime() const override { return m_hasRunOutOfTime; }
  BBox GetBoundingBox(const MIxENTITY& entity) override;

 private:
  struct Pass;
  Pass* StartPass();
  template <class Tessellate>
  bool Facet(std::span<const MIxFACE> faces, Tessellate tessellate);

  std::unique_ptr<Pass> m_pass;  // from the first entity to EndFaceting
  bool m_hasRunOutOfTime = false;
};
