# cmake --install: the two libraries, their headers below include/kwtg, and what find_package(kwtg) reads.
include(CMakePackageConfigHelpers)

# The library registers its classes when it is loaded. A program that only opens documents names none of its symbols,
# and the linker would drop it.
target_link_options(kwtg INTERFACE "LINKER:--push-state,--no-as-needed,$<TARGET_FILE:kwtg::kwtg>,--pop-state")

install(TARGETS kwtg kwhost EXPORT kwtg
  LIBRARY DESTINATION ${CMAKE_INSTALL_LIBDIR}
  INCLUDES DESTINATION ${CMAKE_INSTALL_INCLUDEDIR}/kwtg)
install(EXPORT kwtg NAMESPACE kwtg:: DESTINATION ${CMAKE_INSTALL_LIBDIR}/cmake/kwtg FILE kwtg-targets.cmake)
install(DIRECTORY host DESTINATION ${CMAKE_INSTALL_INCLUDEDIR}/kwtg FILES_MATCHING PATTERN "*.h" PATTERN "*.def")
install(DIRECTORY src/ DESTINATION ${CMAKE_INSTALL_INCLUDEDIR}/kwtg FILES_MATCHING PATTERN "*.h" PATTERN "*.def")

file(WRITE ${PROJECT_BINARY_DIR}/kwtg-config.cmake "include(\${CMAKE_CURRENT_LIST_DIR}/kwtg-targets.cmake)\n")
write_basic_package_version_file(${PROJECT_BINARY_DIR}/kwtg-config-version.cmake COMPATIBILITY SameMajorVersion)
install(FILES ${PROJECT_BINARY_DIR}/kwtg-config.cmake ${PROJECT_BINARY_DIR}/kwtg-config-version.cmake
  DESTINATION ${CMAKE_INSTALL_LIBDIR}/cmake/kwtg)
