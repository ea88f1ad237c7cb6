# Every folder of src/ is one static library. It is included by its own name ("platform/files/File.h") through a folder
# that holds nothing but a link to it, so a library sees the headers of what it links and of nothing else.

# All sources below the present folder, less those of sub-folders that are listed in ARG_EXCLUDE.
macro(corvex_find_sources)
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS *.cpp *.h)
    foreach(folder ${ARG_EXCLUDE})
        list(FILTER sources EXCLUDE REGEX "^${CMAKE_CURRENT_SOURCE_DIR}/${folder}/")
    endforeach()
endmacro()

# corvex_library(NAME [LINKS libraries...] [PRIVATE_LINKS libraries...] [EXCLUDE sub-folders that are libraries of their own])
function(corvex_library name)
    cmake_parse_arguments(ARG "" "" "LINKS;PRIVATE_LINKS;EXCLUDE" ${ARGN})
    corvex_find_sources()
    add_library(${name} STATIC ${sources})
    set(include_root ${CMAKE_BINARY_DIR}/include/${name})
    file(MAKE_DIRECTORY ${include_root})
    file(CREATE_LINK ${CMAKE_CURRENT_SOURCE_DIR} ${include_root}/${name} SYMBOLIC)
    target_include_directories(${name} PUBLIC ${include_root})
    target_link_libraries(${name} PUBLIC ${ARG_LINKS} PRIVATE ${ARG_PRIVATE_LINKS})
endfunction()

# corvex_tests(NAME [LINKS more libraries...] [EXCLUDE sub-folders]): the test program of the library NAME.
function(corvex_tests name)
    cmake_parse_arguments(ARG "" "" "LINKS;EXCLUDE" ${ARGN})
    corvex_find_sources()
    add_executable(${name}_tests ${sources})
    target_include_directories(${name}_tests PRIVATE ${CMAKE_SOURCE_DIR}/tests)
    target_link_libraries(${name}_tests PRIVATE ${name} ${ARG_LINKS} GTest::gmock GTest::gtest_main)
    gtest_discover_tests(${name}_tests DISCOVERY_MODE PRE_TEST DISCOVERY_TIMEOUT 60)
endfunction()

# corvex_benchmarks(NAME [LINKS more libraries...] [EXCLUDE sub-folders]): the benchmark program of the library NAME.
function(corvex_benchmarks name)
    cmake_parse_arguments(ARG "" "" "LINKS;EXCLUDE" ${ARGN})
    corvex_find_sources()
    add_executable(${name}_benchmarks ${sources})
    target_link_libraries(${name}_benchmarks PRIVATE ${name} ${ARG_LINKS} benchmark::benchmark_main)
endfunction()
