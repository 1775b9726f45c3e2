/*
 * Checks levels of detail that are derived from a coarser level instead of being faceted by the
 * modeller. A source level is added, marked as enhanced and filled; a finer level is then pointed
 * at it through its source field and filled in turn. The results are measured as surfaces: closed,
 * nearer to the true shape, and with texture coordinates in place. The source has to be complete
 * before the finer level is filled.
 */
#include "bodydl/solid/BodyDLCribbing.h"
#include "tests/support/BodySurface.h"

TEST(CribbingTest, SubdividesByTheSquareRootOfWhatIsGained) {
  const struct {
    double ratio;
    std::int32_t subdivisions;
  } cases[] = {{0.25, 2}, {1, 1}, {4, 1}, {0.001, 10}, {0.0001, 10}, {0, 1}, {std::nan(""), 1}};
  // The count is one over the root of the ratio, kept between 1 and 10: 0.25 gives 2, 4 would give
  // a half and is raised to 1, and 0.001 would give about 31 and is cut to 10. Zero and a value
  // that is not a number fall back to 1.
  for (const auto& c : cases) EXPECT_EQ((Cribbing{1, 0, c.ratio}.Subdivisions()), c.subdivisions) << c.ratio;
}

// Finer levels come closer to the surface, which the modeller is not asked about, and stay closed.
TEST(CribbingTest, FinerLevelsFollowTheSurface) {
  for (const SampleBody& sample : c_sampleBodies)
    for (const BodyLevelSpec& spec : {BodyLevelSpec{0.01}, {0.02, 0.2}}) {
      SCOPED_TRACE(std::string(sample.name) + ", tolerance " + std::to_string(spec.tolerance) + ", length " +
                   std::to_string(spec.maxFacetLength));
      ShownBody shown = Show(sample);
      ForEachEntity(shown.builder.GetFaceList(), [](BodyEntity& face) { face.SetNeedsTexture(true); });  // brings seams
      TGxBodyDLLODSet& levels = shown.builder.GetLODs();
      const std::int32_t source = shown.builder.AddLevel(spec);
      levels.At(source)->isEnhanced = true;
      shown.builder.PopulateLevelOfDetail(source);
      // Measured once, as the yardstick for both finer levels.
      const BodySurface coarse(shown, source);

      for (const int n : {2, 5}) {
        SCOPED_TRACE(n);
        // The gap between a chord and its arc shrinks with the square of the number of pieces.
        // Five subdivisions of a level at 0.01 therefore answer to a tolerance of 0.01 / 25 =
        // 0.0004.
        const std::int32_t level = shown.builder.AddLevel({spec.tolerance / (n * n)});
        levels.At(level)->source = source;
        const Cribbing cribbing{level, source, 1.0 / (n * n)};
        // The cost covers only what is still to be made, so it is positive before the level is
        // filled and zero after.
        EXPECT_GT(CostOfCribbing(shown.builder.GetDisplayList(), cribbing), 0);
        EXPECT_TRUE(shown.builder.PopulateLevelOfDetail(level));
        EXPECT_EQ(CostOfCribbing(shown.builder.GetDisplayList(), cribbing), 0) << "nothing is missing";
        EXPECT_TRUE(levels.IsComplete(level));
        EXPECT_TRUE(shown.list.IsConsistent());

        const BodySurface fine(shown, level);
        const double volume = VolumeOfClosed(fine.faces);
        EXPECT_TRUE(fine.LinesLieOnFaces());
        // Half the deviation is asked for at 2 subdivisions, and a quarter at 5, where a fifth or
        // better would be too strict. Flat bodies have no deviation to reduce, so rounding up to
        // 1e-5 is allowed.
        EXPECT_LT(fine.Deviation(), std::max(1e-5, coarse.Deviation() / std::min(n, 4)));
        // Samples without a known volume are left out of this comparison.
        if (sample.volume > 0) {
          const double before = std::abs(VolumeOfClosed(coarse.faces) - sample.volume);
          // The error in volume must shrink at least by the number of subdivisions, unless it is
          // already within a ten-thousandth of the volume.
          EXPECT_LE(std::abs(volume - sample.volume), std::max(1e-4 * sample.volume, before / n));
        }
      }
    }
}

TEST(CribbingTest, TexturesStayWhereTheyWere) {
  for (const bool hasTexture : {false, true}) {
    ShownBody plate([](const auto& partition) { return MakePlate(partition, {}); });
    ForEachEntity(plate.builder.GetFaceList(), [&](BodyEntity& face) { face.SetNeedsTexture(hasTexture); });
    const std::int32_t source = plate.builder.AddLevel({0.02}), level = plate.builder.AddLevel({0.002});
    plate.builder.GetLODs().At(source)->isEnhanced = true;
    plate.builder.GetLODs().At(level)->source = source;
    plate.builder.PopulateLevelOfDetail(source);
    plate.builder.PopulateLevelOfDetail(level);
    for (const FacetedFace& face : BodySurface(plate, level).faces) {
      ASSERT_FALSE(face.points.empty());
      // Without a texture there must be no coordinates at all, and with one there must be a pair
      // for each point.
      ASSERT_EQ(face.uvs.size(), hasTexture ? face.points.size() : 0);
      const auto scales = [&](std::int32_t of) {
        float u, v;
        dynamic_cast<TGxDisplayListMesh&>(*plate.Entity(face.face)->ItemAt(of)).GetTextureCoordinateScales(u, v);
        return OlGePoint2d{u, v};
      };
      // A finer level with other scales would show the texture at another size as soon as the
      // levels are switched.
      EXPECT_EQ(scales(level), scales(source));
      for (std::size_t i = 0; i < face.uvs.size(); ++i) {
        const OlGePoint2d place = mix::param_surface(mix::get_surface_equation(face.face), face.points[i]);
        // Only on planar faces are the coordinates compared with the parameters of the surface.
        // The sign of the first one is left open, since it may run the other way.
        if (!mix::is_PlanarFace(face.face)) continue;
        EXPECT_NEAR(std::abs(face.uvs[i].x), std::abs(place.x), 1e-4);
        EXPECT_NEAR(face.uvs[i].y, place.y, 1e-4);
      }
    }
  }
}
