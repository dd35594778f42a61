# How everything here is compiled, and the one function that adds a module.

set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)
set(CMAKE_CXX_SCAN_FOR_MODULES OFF)

# When the compiler changes, CMake forgets what a preset has set. So the build type isn't set there, and the asan
# preset's sanitizers also come from its environment.
if(NOT CMAKE_BUILD_TYPE)
  set(CMAKE_BUILD_TYPE RelWithDebInfo)
endif()
set(CMAKE_CXX_FLAGS_RELWITHDEBINFO "-O2 -g1")

# Peers must compute the same bits: no fused multiply-add, no reordering of floating-point code.
set(flags -pthread -march=x86-64-v2 -ffp-contract=off -fno-math-errno -Wall -Wextra -Wno-missing-field-initializers)

# Failing tests, stack traces and debuggers show paths relative to this folder, whichever checkout built an object.
file(RELATIVE_PATH from_build ${CMAKE_BINARY_DIR} ${CMAKE_SOURCE_DIR})
list(APPEND flags -ffile-prefix-map=${CMAKE_SOURCE_DIR}/= -ffile-prefix-map=${from_build}= -fdebug-compilation-dir=.)

set(EGGSHIFT_SANITIZE "$ENV{EGGSHIFT_SANITIZE}" CACHE STRING "Sanitizers to build with, such as address,undefined")
if(EGGSHIFT_SANITIZE)
  list(APPEND flags -fsanitize=${EGGSHIFT_SANITIZE} -fno-omit-frame-pointer -D_GLIBCXX_ASSERTIONS)
  add_link_options(-fsanitize=${EGGSHIFT_SANITIZE})
endif()
add_compile_options(${flags})
add_link_options(-fuse-ld=mold)

# Lets ccache reuse results from other checkouts: paths are relative to this one, and precompiled headers are compared
# by what they were made from (cmake/precompile), not by their bytes, which contain absolute paths. A file's
# dependencies come from its compilation, without preprocessing it first.
set(cache CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1 CCACHE_PCH_EXTSUM=1 CCACHE_DEPEND=1
    CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime)
if(CMAKE_SOURCE_DIR MATCHES "[^a-zA-Z0-9/._-]") # it can't make such paths relative, so others mustn't get these results
  list(APPEND cache CCACHE_NAMESPACE=${CMAKE_SOURCE_DIR})
endif()
find_program(CCACHE ccache)
set(CMAKE_CXX_COMPILER_LAUNCHER env GLIBC_TUNABLES=glibc.malloc.hugetlb=1) # large pages save clang a tenth of its time
if(CCACHE)
  list(APPEND CMAKE_CXX_COMPILER_LAUNCHER ${cache} ${CCACHE})
endif()

# Precompiled headers, with what nearly every file includes. The game's contains the engine's core too, so changing that
# rebuilds the whole game, as it would anyway.
string(TOUPPER "${CMAKE_BUILD_TYPE}" build_type)
separate_arguments(build_type_flags UNIX_COMMAND "${CMAKE_CXX_FLAGS} ${CMAKE_CXX_FLAGS_${build_type}}")
foreach(part engine game)
  set(pch ${CMAKE_BINARY_DIR}/${part}.pch)
  add_custom_command(
    OUTPUT ${pch}
    BYPRODUCTS ${pch}.sum
    COMMAND ${CMAKE_SOURCE_DIR}/cmake/precompile ${pch} ${CMAKE_CXX_COMPILER} -std=c++20 ${build_type_flags} ${flags}
            -I${CMAKE_SOURCE_DIR} -Xclang -fno-pch-timestamp -fpch-instantiate-templates
            -x c++-header ${CMAKE_SOURCE_DIR}/${part}/Precompiled.h
    DEPENDS ${CMAKE_SOURCE_DIR}/${part}/Precompiled.h ${CMAKE_SOURCE_DIR}/cmake/precompile
    DEPFILE ${pch}.d
    VERBATIM
    COMMENT "Precompiling what the ${part} includes most")
  add_custom_target(${part}_precompiled DEPENDS ${pch})
endforeach()

# The second argument is engine or game.
function(use_precompiled target part)
  add_dependencies(${target} ${part}_precompiled)
  target_compile_options(${target} PRIVATE
    "$<$<COMPILE_LANGUAGE:CXX>:SHELL:-Xclang -fno-pch-timestamp -include-pch \"${CMAKE_BINARY_DIR}/${part}.pch\">")
  if(part STREQUAL game) # its heavy loops are the engine's, so less inlining only makes the build faster
    target_compile_options(${target} PRIVATE "SHELL:-mllvm -inline-threshold=25")
  endif()
endfunction()

# Much of a file's compilation is reading headers, so files are compiled together: a batch includes them by their paths
# from the project's folder, and ccache finds it from any checkout. Names that are local to a file must therefore differ
# from others in their module.
set(EGGSHIFT_BATCH_KB 100 CACHE STRING "How much code is compiled together. 0: each file by itself")

# Adds source files to a target. The second argument is engine or game.
function(add_files target part)
  use_precompiled(${target} ${part})
  list(LENGTH ARGN count)
  if(count LESS_EQUAL 1 OR EGGSHIFT_BATCH_KB EQUAL 0)
    target_sources(${target} PRIVATE ${ARGN})
    return()
  endif()
  set(total 0)
  foreach(file ${ARGN})
    file(SIZE ${file} size)
    math(EXPR total "${total} + ${size}")
  endforeach()
  math(EXPR last "${total} / (${EGGSHIFT_BATCH_KB} * 1024)")
  set(before 0)
  foreach(file ${ARGN})
    file(SIZE ${file} size)
    math(EXPR batch "(${before} + ${size} / 2) * (${last} + 1) / ${total}")
    math(EXPR before "${before} + ${size}")
    file(RELATIVE_PATH path ${CMAKE_SOURCE_DIR} ${file})
    string(APPEND batch_${batch} "#include \"${path}\"\n")
  endforeach()
  foreach(batch RANGE ${last})
    set(file ${CMAKE_BINARY_DIR}/batches/${target}/${batch}.cpp)
    file(CONFIGURE OUTPUT ${file} CONTENT "${batch_${batch}}")
    target_sources(${target} PRIVATE ${file})
  endforeach()

  # Nothing needs this, but it tells editors how each file is compiled, and `ninja engine_ui_files` does so.
  add_library(${target}_files OBJECT EXCLUDE_FROM_ALL ${ARGN})
  use_precompiled(${target}_files ${part})
  target_include_directories(${target}_files PRIVATE $<TARGET_PROPERTY:${target},INCLUDE_DIRECTORIES>)
  target_compile_definitions(${target}_files PRIVATE $<TARGET_PROPERTY:${target},COMPILE_DEFINITIONS>)
endfunction()

add_library(test_main OBJECT ${CMAKE_SOURCE_DIR}/engine/testing/Main.cpp) # of every test program
# With clang 22, doctest names test cases by their lines, which clash within a batch.
target_compile_definitions(test_main INTERFACE DOCTEST_COUNTER=__COUNTER__)

# module(NAME [USES modules...] [LIBS libraries...])
# Makes the library NAME from this folder and its subfolders. X_test.cpp goes into the program
# NAME_tests, X_bench.cpp into the program bench. Modules are linked whole, as classes that only
# content refers to must survive the linker.
function(module name)
  module_from(${CMAKE_CURRENT_SOURCE_DIR} ${name} ${ARGN})
endfunction()

# The same for another folder
function(module_from folder name)
  cmake_parse_arguments(arg "" "" "USES;LIBS" ${ARGN})
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${folder}/*.cpp)
  set(tests ${sources})
  list(FILTER tests INCLUDE REGEX "_test\\.cpp$")
  set(benches ${sources})
  list(FILTER benches INCLUDE REGEX "_bench\\.cpp$")
  list(FILTER sources EXCLUDE REGEX "_(test|bench)\\.cpp$")
  string(REGEX REPLACE "_.*" "" part ${name})
  if(part STREQUAL game) # players don't need the crews that play in tests: see game_testing
    file(GLOB_RECURSE crews CONFIGURE_DEPENDS ${folder}/testing/*.cpp)
    list(REMOVE_ITEM sources ${crews})
    set_property(GLOBAL APPEND PROPERTY GAME_TESTING ${crews})
  endif()

  add_library(${name} STATIC)
  add_files(${name} ${part} ${sources})
  target_include_directories(${name} PUBLIC ${CMAKE_SOURCE_DIR})
  foreach(used ${arg_USES})
    target_link_libraries(${name} PUBLIC $<LINK_LIBRARY:WHOLE_ARCHIVE,${used}>)
  endforeach()
  target_link_libraries(${name} PUBLIC ${arg_LIBS})

  if(tests)
    add_executable(${name}_tests)
    add_files(${name}_tests ${part} ${tests})
    target_link_libraries(${name}_tests PRIVATE test_main $<LINK_LIBRARY:WHOLE_ARCHIVE,${name}>)
    add_tests_of(${name} ${tests})
  endif()
  if(benches)
    set_property(GLOBAL APPEND PROPERTY BENCH_SOURCES ${benches})
    set_property(GLOBAL APPEND PROPERTY BENCH_MODULES ${name})
  endif()
endfunction()

# Each test suite runs in parallel with the rest of its program, so that long ones don't hold anything up.
function(add_tests_of name)
  set(suites)
  foreach(file ${ARGN})
    file(STRINGS ${file} lines REGEX "test_suite\\(\"")
    if(lines)
      set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${file})
    endif()
    foreach(line ${lines})
      string(REGEX REPLACE ".*test_suite\\(\"([^\"]*)\".*" "\\1" suite ${line})
      list(APPEND suites ${suite})
    endforeach()
  endforeach()
  list(REMOVE_DUPLICATES suites)
  string(REPLACE ";" "," others "${suites}")
  set(limit 600) # seconds, in case a test hangs; whole stories take longer
  if(EGGSHIFT_SANITIZE)
    set(limit 3000)
  endif()
  add_test(NAME ${name} COMMAND ${name}_tests --test-suite-exclude=${others} WORKING_DIRECTORY ${CMAKE_SOURCE_DIR})
  set_tests_properties(${name} PROPERTIES TIMEOUT ${limit})
  foreach(suite ${suites})
    add_test(NAME ${name}-${suite} COMMAND ${name}_tests --test-suite=${suite} WORKING_DIRECTORY ${CMAKE_SOURCE_DIR})
    set(suite_limit ${limit})
    if(suite MATCHES "^story")
      set(suite_limit 7200)
    endif()
    set_tests_properties(${name}-${suite} PROPERTIES COST 100 TIMEOUT ${suite_limit} # first
      SKIP_REGULAR_EXPRESSION "test cases: +0 ") # a suite that only runs on request, such as whole stories
  endforeach()
endfunction()

find_package(fmt REQUIRED)
find_package(ZLIB REQUIRED)
find_package(OpenSSL REQUIRED)
find_package(Threads REQUIRED)
find_package(benchmark REQUIRED)
find_package(Freetype REQUIRED)
find_package(PkgConfig REQUIRED)
pkg_check_modules(HARFBUZZ REQUIRED IMPORTED_TARGET harfbuzz)
