# How every folder becomes a library or a program: its sources are collected by pattern, so nobody edits lists.

# qv_common(target headers...): what all libraries and programs share. More headers may be compiled in advance.
function(qv_common target)
    if(NOT CCACHE)
        target_precompile_headers(${target} PRIVATE <algorithm> <array> <cstdint> <functional> <map> <memory>
                                  <optional> <string> <string_view> <unordered_map> <utility> <variant> <vector> ${ARGN})
    endif()
    # The default symbol differs for each library and would make shared precompiled headers useless.
    set_target_properties(${target} PROPERTIES DEFINE_SYMBOL "")
endfunction()

# Folders below a library that are modules of their own.
set(QV_MODULES "^desktop/|^pdf/|^import/")

# qv_library(target FILE_NAME libraries...): a shared library of all sources below the current folder, but for
# those that are programs or modules of their own.
function(qv_library target file_name)
    file(GLOB_RECURSE sources RELATIVE ${CMAKE_CURRENT_SOURCE_DIR} CONFIGURE_DEPENDS *.cpp)
    list(FILTER sources EXCLUDE REGEX "_test\\.cpp$|_main\\.cpp$|^generate/|${QV_MODULES}")
    add_library(${target} SHARED ${sources})
    set_target_properties(${target} PROPERTIES OUTPUT_NAME ${file_name} PREFIX "")
    target_link_libraries(${target} PUBLIC ${ARGN} Threads::Threads)
    qv_common(${target})
    qv_tests(${target})
endfunction()

# qv_tests(libraries...): one test program for each folder below this one that holds *_test.cpp files.
function(qv_tests)
    file(GLOB_RECURSE tests RELATIVE ${CMAKE_CURRENT_SOURCE_DIR} CONFIGURE_DEPENDS *_test.cpp)
    list(FILTER tests EXCLUDE REGEX "${QV_MODULES}")
    list(TRANSFORM tests PREPEND ${CMAKE_CURRENT_SOURCE_DIR}/)
    set(folders)
    foreach(test ${tests})
        cmake_path(GET test PARENT_PATH folder)
        list(APPEND folders ${folder})
    endforeach()
    list(REMOVE_DUPLICATES folders)
    foreach(folder ${folders})
        file(GLOB sources ${folder}/*_test.cpp)
        cmake_path(RELATIVE_PATH folder BASE_DIRECTORY ${CMAKE_SOURCE_DIR} OUTPUT_VARIABLE name)
        string(REPLACE "/" "_" name ${name})
        add_executable(${name}_tests ${sources})
        target_link_libraries(${name}_tests PRIVATE ${ARGN} GTest::gtest GTest::gtest_main)
        target_compile_options(${name}_tests PRIVATE -O1) # built faster than they would run faster
        # One precompiled header, that of the first, serves all of them.
        get_property(first GLOBAL PROPERTY QV_FIRST_TESTS)
        if(CCACHE OR NOT first)
            qv_common(${name}_tests <gtest/gtest.h>)
            set_property(GLOBAL PROPERTY QV_FIRST_TESTS ${name}_tests)
        else()
            target_precompile_headers(${name}_tests REUSE_FROM ${first})
        endif()
        add_test(NAME ${name} COMMAND ${name}_tests WORKING_DIRECTORY ${CMAKE_SOURCE_DIR})
        # What they do by chance is the same each time, so that they fail only after a change. Started by hand they
        # try something else.
        set_tests_properties(${name} PROPERTIES ENVIRONMENT GTEST_RANDOM_SEED=1)
    endforeach()
endfunction()

# qv_tests_load(modules...): what the test programs of the current folder load by name while they run.
function(qv_tests_load)
    get_property(targets DIRECTORY PROPERTY BUILDSYSTEM_TARGETS)
    list(FILTER targets INCLUDE REGEX "_tests$")
    foreach(target ${targets})
        add_dependencies(${target} ${ARGN})
    endforeach()
endfunction()
