# Each bench/NAME_bench.cpp is a program of its own; `./run bench` builds and runs them all.
find_package(benchmark REQUIRED)
file(GLOB benchmarks CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/bench/*_bench.cpp)
get_property(tower GLOBAL PROPERTY QUADREL_TOWER)
add_custom_target(bench)
add_dependencies(bench schemas)
foreach(source IN LISTS benchmarks)
    get_filename_component(name ${source} NAME_WE)
    add_executable(${name} EXCLUDE_FROM_ALL ${source})
    set_target_properties(${name} PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bench)
    target_link_libraries(${name} PRIVATE ${tower} benchmark::benchmark_main)
    add_dependencies(bench ${name})
endforeach()

# What modules add is built into the programs that measure it.
quadrel_sources(plots plugins/plots)
target_sources(chart_bench PRIVATE ${plots})
quadrel_sources(statistics plugins/stat)
target_sources(correlation_bench PRIVATE ${statistics})
