# Most of the compiler's time goes into reading headers. Compiled together, the sources of one folder take less than half
# of it: up to eight, in equal pieces where the folder has more. So a new file changes nothing outside its folder.
option(KWTG_TOGETHER "Compile the sources of one folder together: quick for a first build, slow after an edit" OFF)

function(kwtg_compile_together target)
  # Clang wants each class to be registered before the row of another names it, and so never several in one source.
  if(NOT KWTG_TOGETHER OR NOT CMAKE_CXX_COMPILER_ID STREQUAL GNU)
    return()
  endif()
  set(folders)
  get_target_property(sources ${target} SOURCES)
  foreach(source ${sources})
    cmake_path(GET source PARENT_PATH folder)
    list(APPEND folders ${folder})
    list(APPEND "in ${folder}" ${source})
  endforeach()
  list(REMOVE_DUPLICATES folders)
  foreach(folder ${folders})
    list(LENGTH "in ${folder}" count)
    math(EXPR pieces "(${count} + 7) / 8")
    cmake_path(RELATIVE_PATH folder BASE_DIRECTORY ${PROJECT_SOURCE_DIR} OUTPUT_VARIABLE name)
    string(MAKE_C_IDENTIFIER ${name} name)
    set(index 0)
    foreach(source ${in\ ${folder}})
      math(EXPR piece "${index} * ${pieces} / ${count}")
      set_source_files_properties(${source} PROPERTIES UNITY_GROUP ${name}_${piece})
      math(EXPR index "${index} + 1")
    endforeach()
  endforeach()
  set_target_properties(${target} PROPERTIES UNITY_BUILD ON UNITY_BUILD_MODE GROUP)
  target_compile_options(${target} PRIVATE
    -Wno-subobject-linkage  # classes may hold what a source keeps to itself
    --param=ggc-min-heapsize=400000)  # kilobytes: looking for garbage any sooner takes a tenth of the time
endfunction()
