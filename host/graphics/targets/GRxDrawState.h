#pragma once

#include "host/geometry/BBox.h"
#include "host/geometry/OlGeMatrix3d.h"
#include "host/geometry/OlGePlane.h"
#include "host/graphics/images/GRxPicture.h"
#include "host/graphics/images/GRxTextStyle.h"
#include "host/graphics/targets/GRxDrawTarget.h"
#include "host/graphics/values/GRxCamera.h"
#include "host/graphics/values/GRxLight.h"
#include "host/graphics/values/GRxLineStyle.h"
#include "host/graphics/values/GRxMaterial.h"
#include "host/platform/CRect.h"

#include <memory>
#include <vector>

class GRxSmallerPictures;

// A texture in use: the picture and how it serves, as it was when the texture was switched on.
struct GRxDrawTexture {
  GRxPicture picture;
  std::shared_ptr<const GRxSmallerPictures> smaller;  // of this picture
  std::int32_t addressU = 1, addressV = 1;            // GRxImage::ECoordinates
  bool replaces = false;                              // the lit colour, else multiplies it
  float tolerance = 0;
};

// From where and under which light things are seen. Render lists take all of this from the moment they are drawn,
// except the parts that they set themselves.
struct GRxDrawView {
  enum EPart : std::uint32_t { Camera = 1, Viewport = 2, Clipping = 4, Slicing = 8, Lights = 16, DrawTo = 32 };
  struct Slice {
    std::vector<OlGePlane> planes;  // in world space
    bool all = false;
  };

  GRxWorldCamera camera;
  CRect viewport;
  bool isClipping = false;
  CRect clipRegion;
  std::vector<Slice> slices;
  std::vector<GRxLight> lights;  // empty: one that shines from the eye, 0.7 diffuse and specular, 0.3 ambient
  std::int32_t drawTo = GRxDrawTo::ColorAndDepth;

  std::uint32_t ownParts = 0;   // set since the open list began,
  std::size_t outerSlices = 0;  // and how many slices were in force before it

  // World to pixels, y down, with z from 0 at the near limit to 1 at the far one.
  OlGeMatrix3d ToDevice() const;

  // This view where it has own parts, the other one elsewhere. Own slices join the other's, and follow the movement of
  // what they cut; null: none.
  GRxDrawView Over(const GRxDrawView& other, const OlGeMatrix3d* movement) const;
};

// How things are drawn. Shared by all that is drawn with it, and copied when it changes.
struct GRxDrawState {
  OlGeMatrix3d modelingMatrix;
  GRxLineStyle lineStyle;
  GRxColor color{0, 0, 0, 1};
  GRxMaterial material{color};                 // the later of colour and material
  std::int32_t faceCulling = GRxCulling::Off;  // of the model: where its placement mirrors, front and back change sides
  bool isLit = true;

  bool depthTest = true;
  bool depthModify = true;
  std::int32_t depthFunction = GRxDepthFunction::NearerOrEqual;
  // In steps towards the eye: 1/16384 of the depth between the camera's limits, or of 4 widths of the picture if that
  // is less. In perspective this is so at the camera's target, and a step grows with the distance from the eye. Lines,
  // dots and texts lie on the faces in their plane that have up to 8 steps more.
  std::int32_t depthPriority = 0;
  double nearest = 0, farthest = 1;

  std::shared_ptr<const GRxMarkerStyle> markers;  // a copy; null: the built-in ones
  std::shared_ptr<const GRxDrawTexture> texture;  // null: none
  OlGeMatrix3d textureMatrix;
  std::int32_t textureCoordinateSet = 0;

  bool isTransparent = false;
  std::int32_t transparencyType = GRxTransparency::Blends;
};

// What one drawing operation draws, or does to the buffers.
struct GRxPrimitive {
  enum EKind { Triangles, Lines, LineStrip, Dots, Cloud, Marker, Text, Picture, Clear, Save, Restore };
  struct CloudPoint {
    GRxPoint3f point;
    std::uint32_t color;  // 0xAARRGGBB
  };
  static_assert(sizeof(CloudPoint) == 16);
  struct Writing {
    WString text;
    OlGeVector3d direction, up;  // of unit length
    GRxTextStyleTemplate style;
  };

  EKind kind = Triangles;
  std::shared_ptr<const GRxDrawState> state;
  std::shared_ptr<const GRxDrawView> view;

  // Without indices the points count in their order.
  GRxDrawTarget::Points points;
  GRxDrawTarget::Indices indices;
  GRxDrawTarget::Normals normals;  // those of the points; none: faces show their plain colour, without light
  GRxDrawTarget::Colors colors;    // as many as points: theirs; else those of triangles or segments
  GRxDrawTarget::TexCoords texCoords;
  std::span<const CloudPoint> cloud;
  // Owns what these six point into, which never changes while somebody holds it: by this pointer a target recognises
  // what it has uploaded before. Several primitives may share it. Null: valid during the call only.
  std::shared_ptr<const void> arrays;
  BBox bounds;  // of the points, or of a text; empty: not known

  bool isNeverCulled = false;
  std::int32_t marker = 0;
  float scale = 1;                         // of a marker
  std::shared_ptr<const Writing> writing;  // of a text
  GRxPicture picture;                      // of a picture,
  CRect place;                             // and its pixels on the screen; also those to save
  std::uint32_t buffers = 0;               // to clear, save or restore
  std::uintptr_t saving = 0;               // pairs a restore with its save

  // To draw it again later: takes copies of arrays that nothing owns, and finds the bounds of points.
  void Keep();
};
