# Every folder below tests/ that holds *_test.cpp becomes one program. It may call tests/support, the floor of the same name
# and what stands below; the tests of a companion program link that program's sources without its main.
find_package(GTest REQUIRED)
include(GoogleTest)

quadrel_sources(support tests/support)
add_library(test_support STATIC ${support})
set_source_files_properties(${CMAKE_SOURCE_DIR}/tests/support/folders.cpp PROPERTIES
    COMPILE_DEFINITIONS "SOURCE_DIR=\"${CMAKE_SOURCE_DIR}\";BUILD_DIR=\"${CMAKE_BINARY_DIR}\"")
set_source_files_properties(${CMAKE_SOURCE_DIR}/tests/support/every_command.cpp PROPERTIES COMPILE_OPTIONS -Wno-unused-result)
target_include_directories(test_support PUBLIC ${CMAKE_SOURCE_DIR}/src ${CMAKE_SOURCE_DIR}/tests ${CMAKE_SOURCE_DIR})
target_link_libraries(test_support PUBLIC quadrel_core PkgConfig::GTK PkgConfig::XTST GTest::gmock GTest::gtest)
target_precompile_headers(test_support PRIVATE ${CMAKE_SOURCE_DIR}/cmake/precompiled.h <gtest/gtest.h>)
set_target_properties(test_support PROPERTIES POSITION_INDEPENDENT_CODE OFF) # compiled as the programs that share its headers
add_dependencies(test_support schemas)

# What the tests find in their environment. A test that is started by hand reads it itself (tests/support/main.cpp).
file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/test_environment CONTENT [[
GSETTINGS_BACKEND=memory
GSETTINGS_SCHEMA_DIR=@CMAKE_BINARY_DIR@/schemas
G_SLICE=always-malloc
G_DEBUG=gc-friendly
NO_AT_BRIDGE=1
GTK_THEME=Adwaita
XDG_CONFIG_HOME=@CMAKE_BINARY_DIR@/settings
LSAN_OPTIONS=suppressions=@CMAKE_SOURCE_DIR@/tests/support/leaks.txt:print_suppressions=0
UBSAN_OPTIONS=print_stacktrace=1
]] @ONLY)
# Nobody's own settings, and no transitions: GTK forgets a number of each that is under way when its widget goes.
file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/settings/gtk-3.0/settings.ini CONTENT [[
[Settings]
gtk-enable-animations=0
]])
# ctest reads this before it starts any test. (A list of variables doesn't survive the discovery of tests.)
file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/test_environment.cmake CONTENT [[
file(STRINGS "@CMAKE_BINARY_DIR@/test_environment" variables)
foreach(variable IN LISTS variables)
    string(REGEX MATCH "^([^=]+)=(.*)$" variable "${variable}")
    set(ENV{${CMAKE_MATCH_1}} "${CMAKE_MATCH_2}")
endforeach()
]] @ONLY)
set_property(DIRECTORY APPEND PROPERTY TEST_INCLUDE_FILES ${CMAKE_BINARY_DIR}/test_environment.cmake)

# quadrel_tests(folder [SOURCES folder...] [LIBRARIES library...])
function(quadrel_tests folder)
    cmake_parse_arguments(arg "" "" "SOURCES;LIBRARIES" ${ARGN})
    file(GLOB tests CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/${folder}/*_test.cpp)
    string(REPLACE "/" "_" name ${folder})
    set(sources)
    if(arg_SOURCES)
        quadrel_sources(sources ${arg_SOURCES})
        list(FILTER sources EXCLUDE REGEX "/main\\.cpp$")
    endif()
    add_executable(${name} ${tests} ${sources})
    set_target_properties(${name} PROPERTIES ENABLE_EXPORTS ON POSITION_INDEPENDENT_CODE OFF
        RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/tests)
    string(REGEX REPLACE "^tests/([^/]*).*" "quadrel_\\1" floor ${folder})
    if(TARGET ${floor})
        list(APPEND arg_LIBRARIES ${floor})
    elseif(folder MATCHES "^tests/(app|plugins/)") # the program, and the modules that call it
        get_property(tower GLOBAL PROPERTY QUADREL_TOWER)
        list(APPEND arg_LIBRARIES ${tower})
    endif()
    target_link_libraries(${name} PRIVATE test_support ${arg_LIBRARIES})
    target_precompile_headers(${name} REUSE_FROM test_support)
    target_compile_options(${name} PRIVATE -Wno-unused-result) # tests look at what came of it
    string(REPLACE "tests/" "" prefix ${folder})
    gtest_discover_tests(${name} TEST_PREFIX ${prefix}/ DISCOVERY_MODE PRE_TEST DISCOVERY_TIMEOUT 60
        PROPERTIES TIMEOUT 300)
endfunction()

file(GLOB_RECURSE found CONFIGURE_DEPENDS RELATIVE ${CMAKE_SOURCE_DIR} tests/*_test.cpp)
set(folders)
foreach(test IN LISTS found)
    get_filename_component(folder ${test} DIRECTORY)
    list(APPEND folders ${folder})
endforeach()
list(REMOVE_DUPLICATES folders)
list(REMOVE_ITEM folders tests/app tests/builder tests/panel tests/helpview tests/systools)
foreach(folder IN LISTS folders)
    quadrel_tests(${folder})
endforeach()

# The module that the tests of plugins load. It isn't instrumented: they open several copies at once.
enable_language(C)
add_library(sample_module MODULE tests/core/plugin/sample.c)
target_include_directories(sample_module PRIVATE ${CMAKE_SOURCE_DIR}/src)
target_link_libraries(sample_module PRIVATE PkgConfig::GLIB)
target_compile_options(sample_module PRIVATE -fno-sanitize=all)
set_target_properties(sample_module PROPERTIES PREFIX "" OUTPUT_NAME sample
    LIBRARY_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/tests)
add_dependencies(tests_core_plugin sample_module)

quadrel_tests(tests/app SOURCES src/app)
quadrel_tests(tests/builder SOURCES builder)
quadrel_tests(tests/panel SOURCES panel LIBRARIES PkgConfig::X11)
quadrel_tests(tests/helpview SOURCES helpview LIBRARIES litehtml)
quadrel_tests(tests/systools SOURCES systools/beamctl LIBRARIES PkgConfig::X11)

# The programs and modules that tests start.
add_dependencies(tests_panel padrow)
add_dependencies(tests_systools mailstatus beamctl esdwrap)
add_dependencies(tests_plugins_stat plugin_stat)
add_dependencies(tests_tools plugin_stat)
add_dependencies(tests_plugins_plots plugin_plots)

add_test(NAME floors COMMAND ${CMAKE_SOURCE_DIR}/tests/floors ${CMAKE_SOURCE_DIR})
