install(DIRECTORY data/ DESTINATION share/quadrel/${QUADREL_VERSION} PATTERN help EXCLUDE PATTERN desktop EXCLUDE)
install(DIRECTORY data/help/ DESTINATION share/help)

# How the desktop finds the programs and knows their files.
file(GLOB entries CONFIGURE_DEPENDS data/desktop/*.desktop)
install(FILES ${entries} DESTINATION share/applications)
install(FILES data/icons/quadrel.svg data/icons/mokar.svg data/icons/helpview.svg data/icons/padrow-setup.svg
    DESTINATION share/icons/hicolor/scalable/apps)
install(FILES data/desktop/quadrel-mime.xml DESTINATION share/mime/packages RENAME quadrel.xml)

# For modules: see src/core/plugin/module.h.
install(DIRECTORY src/ DESTINATION include/quadrel/${QUADREL_VERSION} COMPONENT development FILES_MATCHING PATTERN "*.h")

# The schemas of the preferences come from the program's own table of keys. ./run and ./test find them in the build folder.
set(schemas ${CMAKE_BINARY_DIR}/schemas)
file(MAKE_DIRECTORY ${schemas})
add_executable(preference_schemas cmake/preference_schemas.cpp)
target_include_directories(preference_schemas PRIVATE src)
set_target_properties(preference_schemas PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/generated)
add_custom_command(OUTPUT ${schemas}/gschemas.compiled
    COMMAND preference_schemas > ${schemas}/quadrel.gschema.xml
    COMMAND glib-compile-schemas --strict ${schemas}
    DEPENDS preference_schemas)
add_custom_target(schemas ALL DEPENDS ${schemas}/gschemas.compiled)
install(FILES ${schemas}/quadrel.gschema.xml DESTINATION share/glib-2.0/schemas)
install(CODE [[
if("$ENV{DESTDIR}" STREQUAL "") # a package's installer does this itself
    set(share ${CMAKE_INSTALL_PREFIX}/share)
    execute_process(COMMAND glib-compile-schemas ${share}/glib-2.0/schemas)
    execute_process(COMMAND update-mime-database ${share}/mime)
    execute_process(COMMAND update-desktop-database -q ${share}/applications)
    if(EXISTS ${share}/icons/hicolor/icon-theme.cache) # which hides what is newer
        execute_process(COMMAND gtk-update-icon-cache -q -f -t ${share}/icons/hicolor)
    endif()
endif()
]])
