# What every target of the project is built with: an interface target that all of them link.
add_library(kwtg_flags INTERFACE)
if(PROJECT_IS_TOP_LEVEL)
  target_compile_options(kwtg_flags INTERFACE -Wall -Wextra)
else()
  target_compile_options(kwtg_flags INTERFACE -w)  # whatever the project around this one asks of its own sources
endif()
target_compile_options(kwtg_flags INTERFACE
  -ffp-contract=off  # or processors that round a product and a sum at once make other documents and pictures
  $<$<CONFIG:Release>:-fno-semantic-interposition>)  # exported functions may be inlined where they are defined
if(CMAKE_CXX_COMPILER_ID STREQUAL GNU)
  target_compile_options(kwtg_flags INTERFACE
    -fno-gnu-unique  # without it a library stays mapped, and registered, after it was closed
    # Exported classes overload what they inherit; styles also assign through a virtual operator of their base.
    $<$<VERSION_GREATER_EQUAL:${CMAKE_CXX_COMPILER_VERSION},13>:-Wno-overloaded-virtual>
    $<$<CONFIG:Release>:-Wno-restrict>)  # GCC 12 takes assigning a literal to a string for overlapping memory
else()
  target_compile_options(kwtg_flags INTERFACE
    -Wno-deprecated-declarations  # the sorting of GCC 12's standard library uses them itself
    -Wno-undefined-var-template)  # a class's registration is defined in its source file alone
endif()

set(sanitizers)
if(KWTG_SANITIZE)
  set(sanitizers -fsanitize=address,undefined,float-cast-overflow -fno-sanitize-recover=all -fno-omit-frame-pointer)
elseif(KWTG_THREAD_SANITIZE)
  set(sanitizers -fsanitize=thread)
endif()
target_compile_options(kwtg_flags INTERFACE ${sanitizers})
target_link_options(kwtg_flags INTERFACE ${sanitizers})

find_program(KWTG_CCACHE ccache)
if(KWTG_CCACHE)
  set(CMAKE_CXX_COMPILER_LAUNCHER ${KWTG_CCACHE})
endif()
include(CheckLinkerFlag)
check_linker_flag(CXX -fuse-ld=mold KWTG_MOLD)  # a compiler for another processor does not find the one that is here
if(KWTG_MOLD)
  add_link_options(-fuse-ld=mold)
endif()
