#pragma once

// Marks what other libraries may use; everything else stays inside.
#define KWTG_API __attribute__((visibility("default")))
