# How a deliverable is described. Each function takes the target's name, then SOURCES (by default every .cpp below the
# folder), DEPENDS (what others see too) and USES (what only this target sees). Headers are included by their path
# from the top folder.
#
#   add_library_room(name ...)  static library, linked into deliverables
#   add_framework(name ...)     shared library in Frameworks/
#   add_plugin(name ...)        library in PlugIns/ that the kernel loads
#   add_program(name ...)       program at the top of the bundle
#   add_test_program(name ...)  GoogleTest program in tests/, one CTest entry, or with SHARDS that many, each with a share
#                               of the tests, to run side by side; also PROPERTIES for them
#   add_benchmark(name ...)     Google Benchmark program in bench/, built by the target "benchmarks"

set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_POSITION_INDEPENDENT_CODE ON)
set(CMAKE_BUILD_RPATH_USE_ORIGIN ON)
# The singletons of separately loaded libraries must stay separate objects.
set(CMAKE_CXX_VISIBILITY_PRESET hidden)
set(CMAKE_C_VISIBILITY_PRESET hidden)
set(CMAKE_VISIBILITY_INLINES_HIDDEN ON)
set(CMAKE_CXX_FLAGS_DEBUG "-O0 -g1")
set(CMAKE_CXX_FLAGS_RELEASE "-O2 -DNDEBUG")

set(SANITIZE "" CACHE STRING "Sanitizers to build with, as the compiler names them")
option(WITH_TESTS "Build the tests and benchmarks too" ON)
set(BUNDLE ${CMAKE_BINARY_DIR}/bundle)

find_program(CCACHE ccache)
if(CCACHE AND NOT CMAKE_CXX_COMPILER_LAUNCHER)
    set(CMAKE_CXX_COMPILER_LAUNCHER ${CMAKE_COMMAND} -E env CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1
        CCACHE_SLOPPINESS=pch_defines,time_macros CCACHE_PCH_EXTSUM=1 ${CCACHE})
endif()

find_package(Threads REQUIRED)

add_library(house INTERFACE)
target_include_directories(house INTERFACE ${CMAKE_SOURCE_DIR})
target_link_libraries(house INTERFACE Threads::Threads)
target_compile_definitions(house INTERFACE BOOST_FILESYSTEM_VERSION=3 BOOST_BIND_GLOBAL_PLACEHOLDERS BOOST_ALL_NO_LIB
    $<$<CONFIG:Debug>:_GLIBCXX_ASSERTIONS>)
target_compile_options(house INTERFACE -Wall -Wextra -Werror $<$<CXX_COMPILER_ID:GNU>:-fno-gnu-unique>)
# The optimiser of GCC 12 raises false alarms in strings and boost::function; none may keep a person from the program.
target_compile_options(house INTERFACE $<$<AND:$<CXX_COMPILER_ID:GNU>,$<CONFIG:Release>>:-Wno-error -Wno-restrict
    -Wno-stringop-overflow -Wno-maybe-uninitialized -Wno-uninitialized>)
if(SANITIZE)
    target_compile_options(house INTERFACE -fsanitize=${SANITIZE} -fno-omit-frame-pointer)
    target_link_options(house INTERFACE -fsanitize=${SANITIZE})
    if(SANITIZE MATCHES thread) # which doesn't know fences; the locks around them do
        target_compile_definitions(house INTERFACE BOOST_ASIO_DISABLE_FENCED_BLOCK)
        add_library(engine_threads OBJECT tests/sanitizers/EngineThreads.cpp)
        target_link_libraries(house INTERFACE
            $<$<STREQUAL:$<TARGET_PROPERTY:TYPE>,EXECUTABLE>:$<TARGET_OBJECTS:engine_threads>>)
    endif()
endif()

find_program(MOLD mold)
if(MOLD)
    add_link_options(-fuse-ld=mold)
endif()

# What most files include of the standard library and Boost is compiled once, and GoogleTest for the tests. Every file
# reads all of it, so a header that few files need costs more here than it saves.
set(library_headers <algorithm> <functional> <map> <memory> <optional> <set> <string> <unordered_map> <unordered_set>
    <vector> <boost/enable_shared_from_this.hpp> <boost/function.hpp> <boost/make_shared.hpp> <boost/weak_ptr.hpp>)
file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/headers.cpp CONTENT "")
function(__precompile name)
    add_library(${name} OBJECT EXCLUDE_FROM_ALL ${CMAKE_BINARY_DIR}/headers.cpp)
    target_link_libraries(${name} PRIVATE house)
    target_precompile_headers(${name} PRIVATE ${ARGN})
    if(CCACHE)
        set_target_properties(${name} PROPERTIES
            CXX_COMPILER_LAUNCHER "${CMAKE_SOURCE_DIR}/cmake/precompile;${CMAKE_CXX_COMPILER_LAUNCHER}")
    endif()
endfunction()
__precompile(library_headers ${library_headers})
if(WITH_TESTS)
    find_package(GTest REQUIRED)
    find_package(benchmark REQUIRED)
    __precompile(test_headers ${library_headers} <gmock/gmock.h> <gtest/gtest.h>)
    target_link_libraries(test_headers PRIVATE GTest::gmock)
    add_library(overdue OBJECT tests/support/Overdue.cpp)
    target_link_libraries(overdue PRIVATE house)
endif()

function(use_library_headers name)
    target_precompile_headers(${name} REUSE_FROM library_headers)
endfunction()

function(use_test_headers name)
    target_precompile_headers(${name} REUSE_FROM test_headers)
    # Programs would be compiled with -fPIE, which the compiled headers don't fit.
    set_target_properties(${name} PROPERTIES POSITION_INDEPENDENT_CODE OFF)
    target_compile_options(${name} PRIVATE -fPIC)
endfunction()

macro(__describe name)
    cmake_parse_arguments(PARSE_ARGV 1 room "" "SHARDS" "SOURCES;DEPENDS;USES;PROPERTIES")
    if(room_UNPARSED_ARGUMENTS)
        message(FATAL_ERROR "${name}: unknown arguments ${room_UNPARSED_ARGUMENTS}")
    endif()
    if(NOT room_SOURCES)
        file(GLOB_RECURSE room_SOURCES CONFIGURE_DEPENDS ${CMAKE_CURRENT_SOURCE_DIR}/*.cpp)
    endif()
endmacro()

macro(__link name)
    target_link_libraries(${name} PUBLIC house ${room_DEPENDS} PRIVATE ${room_USES})
endmacro()

function(add_library_room name)
    __describe(${name})
    add_library(${name} STATIC ${room_SOURCES})
    __link(${name})
endfunction()

function(add_framework name)
    __describe(${name})
    add_library(${name} SHARED ${room_SOURCES})
    __link(${name})
    set_target_properties(${name} PROPERTIES LIBRARY_OUTPUT_DIRECTORY ${BUNDLE}/Frameworks)
endfunction()

add_custom_target(plugins)
function(add_plugin name)
    __describe(${name})
    add_library(${name} MODULE ${room_SOURCES})
    __link(${name})
    set_target_properties(${name} PROPERTIES PREFIX "" SUFFIX ".dylib" LIBRARY_OUTPUT_DIRECTORY ${BUNDLE}/PlugIns)
    if(NOT CMAKE_CURRENT_SOURCE_DIR MATCHES "^${CMAKE_SOURCE_DIR}/(tests|bench)/")
        add_dependencies(plugins ${name})
    endif()
endfunction()

function(add_program name)
    __describe(${name})
    add_executable(${name} ${room_SOURCES})
    __link(${name})
    set_target_properties(${name} PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${BUNDLE})
endfunction()

# Every test program gets an empty home of its own, so no test reads or changes what a person keeps.
function(add_test_program name)
    __describe(${name})
    add_executable(${name} ${room_SOURCES})
    __link(${name})
    target_link_libraries(${name} PRIVATE GTest::gmock_main overdue)
    use_test_headers(${name})
    set_target_properties(${name} PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${BUNDLE}/tests)
    add_dependencies(${name} resources)
    if(NOT room_SHARDS)
        set(room_SHARDS 1)
    endif()
    # How many seconds a program has before it tells where it stands and ends.
    set(limit 840)
    if(SANITIZE)
        set(limit 2400)
    endif()
    math(EXPR timeout "${limit} + 60")
    foreach(shard RANGE 1 ${room_SHARDS})
        set(test ${name})
        if(room_SHARDS GREATER 1)
            set(test ${name}_${shard})
        endif()
        math(EXPR index "${shard} - 1")
        set(home ${CMAKE_BINARY_DIR}/homes/${test})
        file(MAKE_DIRECTORY ${home})
        # What an earlier run left, perhaps when it crashed, must not reach this one.
        add_test(NAME ${test} COMMAND sh -c "find . -mindepth 1 -delete; exec \"$0\"" $<TARGET_FILE:${name}>
            WORKING_DIRECTORY ${home})
        set_tests_properties(${test} PROPERTIES TIMEOUT ${timeout}
            ENVIRONMENT "TEST_LIMIT=${limit};GTEST_TOTAL_SHARDS=${room_SHARDS};GTEST_SHARD_INDEX=${index};HOME=${home};XDG_DATA_HOME=${home}/data;XDG_CONFIG_HOME=${home}/config;XDG_CACHE_HOME=${home}/cache;QT_QPA_PLATFORM=offscreen;TEST_DATA=${CMAKE_SOURCE_DIR}/tests/data")
        if(room_PROPERTIES)
            set_tests_properties(${test} PROPERTIES ${room_PROPERTIES})
        endif()
    endforeach()
endfunction()

add_custom_target(benchmarks)
function(add_benchmark name)
    __describe(${name})
    add_executable(${name} EXCLUDE_FROM_ALL ${room_SOURCES})
    __link(${name})
    target_link_libraries(${name} PRIVATE benchmark::benchmark_main)
    set_target_properties(${name} PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${BUNDLE}/bench)
    add_dependencies(benchmarks ${name})
endfunction()

# One that runs inside the surroundings of the mail module's tests.
function(add_mail_benchmark name)
    add_benchmark(${name} ${ARGN})
    target_link_libraries(${name} PRIVATE mail_bench_main mail_test_support)
    add_dependencies(${name} resources plugins trusting_mailwire)
endfunction()
