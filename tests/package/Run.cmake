# Installs the library into the build folder, builds the examples against it and runs them: with the compiler of the
# library, all names hidden, and with Clang where that is there. Then another project takes the library in.
function(run)
  execute_process(COMMAND ${ARGN} RESULT_VARIABLE result OUTPUT_VARIABLE output ERROR_VARIABLE output)
  if(result)
    message(FATAL_ERROR "${ARGN}\n${output}")
  endif()
  set(output "${output}" PARENT_SCOPE)
endfunction()

function(expect what expected)
  if(NOT output STREQUAL expected)
    message(FATAL_ERROR "${what}:\n${output}")
  endif()
endfunction()

function(try_examples name compiler flags)
  set(built ${BUILD}/package/${name})
  run(${CMAKE_COMMAND} -S ${SOURCE}/examples -B ${built} -G Ninja -DCMAKE_PREFIX_PATH=${BUILD}/package
    -DCMAKE_CXX_COMPILER=${compiler} "-DCMAKE_CXX_FLAGS=${flags}")
  run(${CMAKE_COMMAND} --build ${built})

  run(${ARGN} ${built}/viewer ${built}/part.png ${built}/part.document)
  expect("The viewer did not pick the hole" "face 52 of body 1\n")
  run(${ARGN} ${built}/loader ${built}/part.document ${built}/loaded.png)
  expect("The viewer that only loads did not get the part" "8 wide\n")

  run(${ARGN} ${built}/assembly ${built} ${built}/joint.png ${SOURCE}/examples/flange.off)
  expect("The assembly did not renew just what changed" "243.5 wide\n2 bodies filled\n1 bodies filled\n")
  run(${ARGN} ${built}/assembly ${built} ${built}/closer.png)
  expect("The assembly is not as it was saved" "243.5 wide\n0 bodies filled\n")
  file(REMOVE ${built}/bolt.part)
  run(${ARGN} ${built}/assembly ${built} ${built}/closer.png)
  expect("A lost part is no gap" "left out: bolt.part: cannot be read\n200 wide\n0 bodies filled\n")

  run(${ARGN} ${built}/modeller ${built}/column.png ${built}/closer-column.png)
  expect("The library did not ask the program's own modeller" "3 faces made\n3 faces made\n")
endfunction()

run(${CMAKE_COMMAND} --install ${BUILD} --prefix ${BUILD}/package)
string(REPLACE ";" " " flags "${FLAGS}")
try_examples(same ${COMPILER} "${flags} -fvisibility=hidden")
run(${COMPILER} ${FLAGS} -std=c++20 -fvisibility=hidden -isystem ${BUILD}/package/include/kwtg
  ${CMAKE_CURRENT_LIST_DIR}/Threads.cpp -o ${BUILD}/package/threads -L${BUILD}/package/lib
  -Wl,-rpath,${BUILD}/package/lib -Wl,--no-as-needed -lkwtg -lkwhost)
run(${BUILD}/package/threads)

find_program(CLANG clang++-19)
if(CLANG)
  # The sanitizers of the library's compiler have to be there before it.
  run(${COMPILER} -print-file-name=libasan.so)
  string(STRIP "${output}" sanitizer)
  try_examples(clang ${CLANG} "" ${CMAKE_COMMAND} -E env LD_PRELOAD=${sanitizer})
endif()

set(outer ${BUILD}/package/outer)
run(${CMAKE_COMMAND} -S ${CMAKE_CURRENT_LIST_DIR}/outer -B ${outer} -G Ninja -DLIBRARY=${SOURCE}
  -DCMAKE_CXX_COMPILER=${COMPILER})
run(${CMAKE_COMMAND} --build ${outer} --target part text)
run(${outer}/text)
