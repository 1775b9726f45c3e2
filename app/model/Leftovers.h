#pragma once

class RSeDatabase;

// Has the document store model objects, pictures, and the styles of surfaces and lines only while something refers to
// them. What an edit has left behind stays in memory, where undoing finds it.
void LeaveOutLeftovers(RSeDatabase& document);
