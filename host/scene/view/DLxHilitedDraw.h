/*
 * Forwards drawing calls to the wrapped target in one flat colour, leaving out the colours and
 * texture coordinates that come with them. Each override goes through Tinted(), which makes a
 * temporary Tint: its constructor saves state and sets the colour, its arrow operator reaches the
 * target, and its end restores what was saved. The colour is thus set anew for each call, whatever
 * was set on the target in between. Geometry, normals, index ranges and resources pass unchanged.
 */
#pragma once

#include "host/graphics/targets/GRxDrawTargetSurrogate.h"
#include "host/graphics/values/GRxColor.h"

// A filter pushed around the draw of one highlighted item: all that passes has the one colour, whatever colours,
// material or texture it came with. Stands on its caller's stack.
class DLxHilitedDraw : public GRxDrawTargetSurrogate {
 public:
  // Keeps a copy, so the colour passed in need not outlive the constructor call.
  explicit DLxHilitedDraw(const GRxColor& color) : m_color(color) {}

  using GRxDrawTargetSurrogate::DrawLineStrip;

  // The empty braces stand for no colours and no texture coordinates, so no value per vertex
  // competes with the tint. The points and triangles stay as they are, so first and last still
  // select the same range.
  void DrawIndexedMesh(Points points, Indices triangles, Normals normals, Colors, TexCoords, std::int32_t first,
                       std::int32_t last, GRxGeometryResource* resource) override {
    Tinted()->DrawIndexedMesh(points, triangles, normals, {}, {}, first, last, resource);
  }
  void DrawTriMesh(Points points, Indices triangles, Normals normals, Colors, TexCoords, std::int32_t first,
                   std::int32_t last, GRxGeometryResource* resource) override {
    Tinted()->DrawTriMesh(points, triangles, normals, {}, {}, first, last, resource);
  }
  void DrawLineSet(Points points, Indices segments, Normals normals, Colors, TexCoords, std::int32_t first,
                   std::int32_t last, GRxGeometryResource* resource) override {
    Tinted()->DrawLineSet(points, segments, normals, {}, {}, first, last, resource);
  }
  void DrawLineMesh(Points points, Indices segments, Normals normals, Colors, TexCoords, std::int32_t first,
                    std::int32_t last, GRxGeometryResource* resource) override {
    Tinted()->DrawLineMesh(points, segments, normals, {}, {}, first, last, resource);
  }
  // An override hides any other overloads of its name in the base; the using-declaration above
  // keeps those of DrawLineStrip callable on this class.
  void DrawLineStrip(Points points, Normals normals, Colors, TexCoords, Indices indices,
                     GRxGeometryResource* resource) override {
    Tinted()->DrawLineStrip(points, normals, {}, {}, indices, resource);
  }
  void DrawLine(const OlGePoint3d& from, const OlGePoint3d& to) override { Tinted()->DrawLine(from, to); }
  void DrawTriFan(Points points, Normals normals, Colors, TexCoords, Indices indices,
                  GRxGeometryResource* resource) override {
    Tinted()->DrawTriFan(points, normals, {}, {}, indices, resource);
  }
  void DrawTriangles(std::span<const OlGePoint3d> points, Normals normals, Colors, TexCoords,
                     GRxGeometryResource* resource) override {
    Tinted()->DrawTriangles(points, normals, {}, {}, resource);
  }
  void DrawCurve(const OlGeCurve3d* curve, double width, GRxGeometryResource* resource) override {
    Tinted()->DrawCurve(curve, width, resource);
  }
  void DrawCurve(const GRxCurveCache& curve, GRxGeometryResource* resource) override {
    Tinted()->DrawCurve(curve, resource);
  }
  void DrawMarker2D(const OlGePoint3d& point, std::int32_t image, float scale, bool flag) override {
    Tinted()->DrawMarker2D(point, image, scale, flag);
  }
  void DrawMarker3D(const OlGePoint3d& point, std::int32_t image, float scale, bool flag) override {
    Tinted()->DrawMarker3D(point, image, scale, flag);
  }
  // The colours are dropped by leaving the argument out.
  void DrawPoints(Points points, Colors) override { Tinted()->DrawPoints(points); }
  // The style goes on as it came; only the colour in force is replaced.
  void DrawText(const OlGePoint3d& origin, const OlGeVector3d& direction, const OlGeVector3d& up, const WString& text,
                const GRxTextStyle& style) override {
    Tinted()->DrawText(origin, direction, up, text, style);
  }

 private:
  // The wrapped target, with the colour in force for one call.
  class Tint {
   public:
    // The initialiser list runs before the body, so the state is saved before the calls below
    // change it. Moving the push after them would save the tint itself.
    Tint(GRxDrawTarget* target, const GRxColor& color)
        : m_target(target), m_state(target, GRxState::Color | GRxState::Material | GRxState::Texture) {
      target->EnableTexture(false, nullptr, false);
      // With lighting on, normals and material would shade the colour; without it the item comes
      // out flat.
      target->EnableLighting(false);
      target->SetColor(color);
    }
    // The temporary lives to the end of the full expression, so the draw called through this arrow
    // finishes before the state is restored.
    GRxDrawTarget* operator->() const { return m_target; }

   private:
    GRxDrawTarget* m_target;
    GRxPushedState m_state;
  };
  // The braced return builds the Tint directly in the caller's temporary, so the pushed state is
  // neither copied nor moved and is restored once.
  Tint Tinted() const { return {m_target, m_color}; }

  GRxColor m_color;
};
