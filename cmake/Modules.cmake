# Every folder of src/ is one static library, or holds one for each of its folders, as tools/ does. A library is included
# by its folder's name ("platform/files/File.h"). The compiler would find the headers of all of them, so the test
# "Includes" sees to it that a library uses only those that it links.

# All sources below the present folder, less those of sub-folders that are listed in ARG_EXCLUDE.
macro(corvex_find_sources)
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS *.cpp *.h)
    foreach(folder ${ARG_EXCLUDE})
        file(GLOB_RECURSE others ${folder}/*)
        list(REMOVE_ITEM sources ${others})
    endforeach()
endmacro()

# With CORVEX_UNITE_FOLDERS each folder of a library is compiled as one file, which reads its headers once. So the
# file-local names of a folder differ.
function(corvex_unite_folders target)
    set_target_properties(${target} PROPERTIES UNITY_BUILD ON UNITY_BUILD_MODE GROUP)
    target_compile_options(${target} PRIVATE -Wno-subobject-linkage)  # it takes all file-local types for a header's
    foreach(source IN LISTS ARGN)
        cmake_path(GET source PARENT_PATH folder)
        cmake_path(RELATIVE_PATH folder)
        string(MAKE_C_IDENTIFIER "folder_${folder}" group)
        set_source_files_properties(${source} PROPERTIES UNITY_GROUP ${group})
    endforeach()
endfunction()

# corvex_library(NAME [LINKS libraries...] [PRIVATE_LINKS libraries...] [EXCLUDE sub-folders of programs]
#                [FLOORS sub-folders...])
# FLOORS lists the sub-folders from the bottom up, "a+b" for two on one floor and "." for the files of the folder itself.
# No file may include one of a higher floor; the test "Includes" checks that too. SINGLE_FILES: its folders are never united.
function(corvex_library name)
    cmake_parse_arguments(ARG "SINGLE_FILES" "" "LINKS;PRIVATE_LINKS;EXCLUDE;FLOORS" ${ARGN})
    corvex_find_sources()
    add_library(${name} STATIC ${sources})
    if(CORVEX_UNITE_FOLDERS AND NOT ARG_SINGLE_FILES)
        corvex_unite_folders(${name} ${sources})
        target_precompile_headers(${name} REUSE_FROM standard_headers)
        # GCC 12 sees overruns in precompiled string functions where there are none.
        target_compile_options(${name} PRIVATE -Wno-array-bounds -Wno-stringop-overread -Wno-stringop-overflow)
    endif()
    cmake_path(GET CMAKE_CURRENT_SOURCE_DIR PARENT_PATH include_root)
    target_include_directories(${name} PUBLIC ${include_root})
    target_link_libraries(${name} PUBLIC ${ARG_LINKS} PRIVATE ${ARG_PRIVATE_LINKS})
    list(JOIN ARG_LINKS " " links)
    list(JOIN ARG_PRIVATE_LINKS " " private_links)
    list(JOIN ARG_EXCLUDE " " excluded)
    list(JOIN ARG_FLOORS " " floors)
    set_property(GLOBAL APPEND_STRING PROPERTY CORVEX_LIBRARIES
        "${CMAKE_CURRENT_SOURCE_DIR}|${links}|${private_links}|${excluded}|${floors}\n")
endfunction()

# The test that libraries include only what they link, and lower floors nothing of the higher ones.
function(corvex_check_includes)
    get_property(libraries GLOBAL PROPERTY CORVEX_LIBRARIES)
    file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/libraries.txt CONTENT "${libraries}" @ONLY)
    add_test(NAME Includes COMMAND python3 ${CMAKE_SOURCE_DIR}/cmake/check_includes.py ${CMAKE_BINARY_DIR}/libraries.txt)
endfunction()

# corvex_embed(TARGET FUNCTION FILES files...): carries files, given or generated, inside the target. Its code declares
#     std::span<const platform::EmbeddedFile> FUNCTION();
# and gets them in the order given, each under its name without the folder. FUNCTION may be "namespace::Name".
function(corvex_embed target function)
    cmake_parse_arguments(ARG "" "" "FILES" ${ARGN})
    string(MAKE_C_IDENTIFIER ${function} prefix)
    set(index 0)
    foreach(file IN LISTS ARG_FILES)
        get_filename_component(path "${file}" ABSOLUTE)
        get_filename_component(name "${file}" NAME)
        list(APPEND paths "${path}")
        string(APPEND contents "EMBED_FILE(${prefix}_${index}, \"${path}\")\n")
        string(APPEND table "        {\"${name}\", {${prefix}_${index}, ${prefix}_${index}_end}},\n")
        math(EXPR index "${index} + 1")
    endforeach()
    string(REGEX MATCH "^((.*)::)?(.*)$" parts ${function})
    set(definition "std::span<const platform::EmbeddedFile> ${CMAKE_MATCH_3}() {
    static const platform::EmbeddedFile files[] = {\n${table}    };\n    return files;\n}")
    if(CMAKE_MATCH_2)
        set(definition "namespace ${CMAKE_MATCH_2} {\n${definition}\n}")
    endif()
    set(source ${CMAKE_CURRENT_BINARY_DIR}/${prefix}.cpp)
    # The compiler cache cannot see what the assembler reads, and must leave this file alone.
    file(CONFIGURE OUTPUT ${source} @ONLY CONTENT
        "// ccache:disable\n#include \"platform/files/EmbeddedFile.h\"\n\n@contents@\n@definition@\n")
    target_sources(${target} PRIVATE ${source})
    set_source_files_properties(${source} PROPERTIES OBJECT_DEPENDS "${paths}")
endfunction()

# corvex_tests(NAME [LINKS more libraries...] [EXCLUDE sub-folders]): the test program of the library NAME.
# "ctest -L NAME" runs its tests alone.
function(corvex_tests name)
    cmake_parse_arguments(ARG "" "" "LINKS;EXCLUDE" ${ARGN})
    corvex_find_sources()
    add_executable(${name}_tests ${sources})
    target_link_libraries(${name}_tests PRIVATE ${name} ${ARG_LINKS} test_support)
    target_precompile_headers(${name}_tests REUSE_FROM test_headers)
    if(CORVEX_UNITE_FOLDERS)
        corvex_unite_folders(${name}_tests ${sources})
    endif()
    gtest_discover_tests(${name}_tests DISCOVERY_MODE PRE_TEST DISCOVERY_TIMEOUT 60 PROPERTIES LABELS ${name})
endfunction()

# corvex_benchmarks(NAME [LINKS more libraries...] [EXCLUDE sub-folders]): the benchmark program of the library NAME.
function(corvex_benchmarks name)
    cmake_parse_arguments(ARG "" "" "LINKS;EXCLUDE" ${ARGN})
    corvex_find_sources()
    add_executable(${name}_benchmarks ${sources})
    target_link_libraries(${name}_benchmarks PRIVATE ${name} ${ARG_LINKS} benchmark::benchmark_main)
endfunction()
