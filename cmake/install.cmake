# What `cmake --install` puts below the folder that the user names. The programs find each other and their files by their
# own place, so all may move.
set(own lib/quarrix)
set(programs quarrix QXPostC QXPostGen FennPrint swconv alibconv)
set(libraries kits_pskernel psbridge)
set_target_properties(${programs} ${libraries} PROPERTIES INSTALL_RPATH "$ORIGIN")
install(TARGETS ${programs} ${libraries} hwtranslate psfacet DESTINATION ${own})
install(DIRECTORY ${PROJECT_BINARY_DIR}/bin/Help Schema examples DESTINATION ${own})
# The cutting data and posts that a user has adapted stay in force. "shipped" tells them from those of an older version.
install(CODE "set(own \"\${CMAKE_INSTALL_PREFIX}/${own}\")\nset(source \"${PROJECT_SOURCE_DIR}/data\")")
install(CODE [[
  file(GLOB_RECURSE files RELATIVE "${source}" "${source}/*")
  foreach(file IN LISTS files)
    set(installed "$ENV{DESTDIR}${own}/data/${file}")
    execute_process(COMMAND "${CMAKE_COMMAND}" -E compare_files "${installed}" "${source}/${file}"
                    COMMAND "${CMAKE_COMMAND}" -E compare_files "${installed}" "$ENV{DESTDIR}${own}/shipped/${file}"
                    RESULTS_VARIABLE differences OUTPUT_QUIET ERROR_QUIET)
    if(EXISTS "${installed}" AND NOT differences MATCHES 0)
      message(STATUS "Keeping what was adapted: ${installed}")
    else()
      get_filename_component(folder "${own}/data/${file}" DIRECTORY)
      file(INSTALL "${source}/${file}" DESTINATION "${folder}")
    endif()
  endforeach()
]])
install(DIRECTORY data/ DESTINATION ${own}/shipped)

set(links ${PROJECT_BINARY_DIR}/links)
file(MAKE_DIRECTORY ${links})
foreach(program IN LISTS programs)
  file(CREATE_LINK ../${own}/${program} ${links}/${program} SYMBOLIC)
endforeach()
install(DIRECTORY ${links}/ DESTINATION bin)

# The desktop.
set(icons ${PROJECT_BINARY_DIR}/icons)
add_custom_command(OUTPUT ${icons}/hicolor/256x256/apps/quarrix.png COMMAND drawmarks ${icons})
install(DIRECTORY ${icons}/hicolor DESTINATION share/icons)
install(FILES src/desktop/quarrix.desktop src/desktop/QXPostGen.desktop DESTINATION share/applications)
install(FILES src/desktop/quarrix.xml DESTINATION share/mime/packages)
# A package that is built with DESTDIR leaves this to the machine on which it is installed.
install(CODE [[
  if("$ENV{DESTDIR}" STREQUAL "")
    execute_process(COMMAND update-mime-database "${CMAKE_INSTALL_PREFIX}/share/mime")
    execute_process(COMMAND update-desktop-database "${CMAKE_INSTALL_PREFIX}/share/applications")
  endif()
]])

add_custom_target(programs ALL DEPENDS ${programs} hwtranslate psfacet ${icons}/hicolor/256x256/apps/quarrix.png)
