#pragma once

#include "annotations/notes/NBxNoteGlyphNode.h"
#include "host/framework/model/AnnotationObjects.h"

class Document;

// A remark that is pinned to a point of the model.
class NoteFolder : public NBxFolder {
  RSE_CLASS(NoteFolder)
 public:
  NoteFolder(const WString& words, const OlGePoint3d& at) : text(words), point(at) {}
  explicit NoteFolder(const RSeStream* stream) : NBxFolder(stream) {}

  void MoveBy(const OlGeVector3d& offset);  // its glyph follows

  WString text;
  OlGePoint3d point;
};

// The remarks of a document, each with a glyph in its scene. Owns nothing.
class Notebook {
 public:
  explicit Notebook(Document& document);  // the one in there, or a new one

  NBxNoteGlyphNode& Pin(const WString& text, const OlGePoint3d& point);
  static NoteFolder* FolderOf(const TGxScenePath& picked);  // null when that is no glyph

 private:
  Document& m_document;
  RSeRef<NBxNoteGlyphGroup> m_glyphs;
};
