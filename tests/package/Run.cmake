# Installs the library into the build folder, builds the application against it and runs it.
function(run)
  execute_process(COMMAND ${ARGN} RESULT_VARIABLE result OUTPUT_VARIABLE output ERROR_VARIABLE output)
  if(result)
    message(FATAL_ERROR "${ARGN}\n${output}")
  endif()
  set(output "${output}" PARENT_SCOPE)
endfunction()

string(REPLACE ";" " " flags "${FLAGS}")
run(${CMAKE_COMMAND} --install ${BUILD} --prefix ${BUILD}/package)
run(${CMAKE_COMMAND} -S ${SOURCE} -B ${BUILD}/package/viewer -G Ninja -DCMAKE_PREFIX_PATH=${BUILD}/package
  -DCMAKE_CXX_COMPILER=${COMPILER} "-DCMAKE_CXX_FLAGS=${flags}")
run(${CMAKE_COMMAND} --build ${BUILD}/package/viewer)
run(${BUILD}/package/viewer/viewer ${BUILD}/package/part.png)
if(NOT output MATCHES "face 52 of body 1\n")
  message(FATAL_ERROR "The viewer did not pick the hole: ${output}")
endif()
