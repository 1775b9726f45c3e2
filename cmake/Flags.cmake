# What every target is built with: an interface target that all of them link.
add_library(kwtg_flags INTERFACE)
target_compile_options(kwtg_flags INTERFACE
  -Wall -Wextra -Werror
  $<$<CONFIG:Release>:-fno-semantic-interposition>)  # exported functions may be inlined where they are defined
if(CMAKE_CXX_COMPILER_ID STREQUAL GNU)
  target_compile_options(kwtg_flags INTERFACE
    -fno-gnu-unique  # without it a library stays mapped, and registered, after it was closed
    $<$<CONFIG:Release>:-Wno-restrict>)  # GCC 12 takes assigning a literal to a string for overlapping memory
else()
  target_compile_options(kwtg_flags INTERFACE
    -Wno-deprecated-declarations  # the sorting of GCC 12's standard library uses them itself
    -Wno-undefined-var-template  # a class's registration is defined in its source file alone
    -Wno-ambiguous-reversed-operator)  # styles and attributes compare through a virtual operator of their base
endif()

if(KWTG_SANITIZE)
  set(sanitizers -fsanitize=address,undefined,float-cast-overflow -fno-sanitize-recover=all -fno-omit-frame-pointer)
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
