# What every target is built with: an interface target that all of them link.
add_library(kwtg_flags INTERFACE)
target_compile_options(kwtg_flags INTERFACE
  -Wall -Wextra -Werror
  -fno-gnu-unique  # without it a library stays mapped, and registered, after it was closed
  $<$<CONFIG:Release>:-fno-semantic-interposition>  # exported functions may be inlined where they are defined
  $<$<CONFIG:Release>:-Wno-restrict>)  # GCC 12 takes assigning a literal to a string for overlapping memory

if(KWTG_SANITIZE)
  set(sanitizers -fsanitize=address,undefined -fno-sanitize-recover=all -fno-omit-frame-pointer)
elseif(KWTG_THREAD_SANITIZE)
  set(sanitizers -fsanitize=thread)
endif()
target_compile_options(kwtg_flags INTERFACE ${sanitizers})
target_link_options(kwtg_flags INTERFACE ${sanitizers})

find_program(CCACHE ccache)
if(CCACHE)
  set(CMAKE_CXX_COMPILER_LAUNCHER ${CCACHE})
endif()
find_program(MOLD mold)
if(MOLD)
  add_link_options(-fuse-ld=mold)
endif()
