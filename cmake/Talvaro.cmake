# Helpers for all CMakeLists.txt.

find_package(PkgConfig REQUIRED)
find_package(Threads REQUIRED)

set(TALVARO_ENGINE_FLAGS "" CACHE STRING "Extra compiler flags for the engine libraries")

# A compiler cache is used where there is one.
find_program(CCACHE ccache)
if(CCACHE AND NOT CMAKE_CXX_COMPILER_LAUNCHER)
	set(CMAKE_CXX_COMPILER_LAUNCHER ${CCACHE})
	add_compile_options("SHELL:-Xclang -fno-pch-timestamp")
endif()

# Includes are relative to the top of the repository. -pthread must be the same wherever a precompiled header is shared.
include_directories(${CMAKE_SOURCE_DIR})
add_compile_options(-pthread -Wall -Wextra -Wno-unused-parameter -Wno-missing-field-initializers)
# Clang warns of a deprecated function that libstdc++ 12 itself uses in std::stable_sort.
add_compile_options(-U__DEPRECATED)

# Input of cmake/check-includes, a line for each library: NAME:FOLDERS:USES
set(libraryTable ${CMAKE_BINARY_DIR}/libraries.txt)
file(WRITE ${libraryTable} "")

# talvaro_library(NAME FOLDERS FOLDERS... [USES LIBRARIES...])
# A static library. The CMakeLists.txt of its folders add their sources and third-party libraries.
function(talvaro_library name)
	cmake_parse_arguments(PARSE_ARGV 1 arg "" "" "FOLDERS;USES")
	add_library(${name} STATIC)
	target_link_libraries(${name} PUBLIC ${arg_USES})
	target_precompile_headers(${name} PRIVATE ${CMAKE_SOURCE_DIR}/cmake/Precompiled.h)
	if(name MATCHES "^engine_")
		target_compile_options(${name} PRIVATE ${TALVARO_ENGINE_FLAGS})
	endif()
	string(REPLACE ";" " " line "${name}:${arg_FOLDERS}:${arg_USES}\n")
	file(APPEND ${libraryTable} "${line}")
	foreach(folder ${arg_FOLDERS})
		add_subdirectory(${folder})
	endforeach()
endfunction()

# talvaro_sources(TARGET FILES...)
# Adds files to a unity build: neighbours in a sub-folder are compiled and linted as one translation unit, so names in
# their anonymous namespaces must differ. A batch stays small enough to rebuild in well under a minute.
function(talvaro_sources target)
	set(batchSize 8)
	target_sources(${target} PRIVATE ${ARGN})
	set_target_properties(${target} PROPERTIES UNITY_BUILD ON UNITY_BUILD_MODE GROUP)
	list(FILTER ARGN INCLUDE REGEX "\\.cpp$")
	foreach(source ${ARGN})
		file(RELATIVE_PATH folder ${CMAKE_SOURCE_DIR} ${CMAKE_CURRENT_SOURCE_DIR}/${source})
		cmake_path(GET folder PARENT_PATH folder)
		string(MAKE_C_IDENTIFIER ${folder} group)
		if(NOT DEFINED count_${group})
			set(count_${group} 0)
		endif()
		math(EXPR batch "${count_${group}} / ${batchSize}")
		math(EXPR count_${group} "${count_${group}} + 1")
		set_source_files_properties(${source} TARGET_DIRECTORY ${target} PROPERTIES UNITY_GROUP ${group}_${batch})
	endforeach()
endfunction()

# talvaro_test_target(TARGET)
# Test code is not optimised, and shares one precompiled header with GoogleMock in it.
function(talvaro_test_target target)
	target_compile_options(${target} PRIVATE -O0)
	target_link_libraries(${target} PRIVATE GTest::gmock)
	target_precompile_headers(${target} REUSE_FROM test_precompiled)
endfunction()

# talvaro_test(NAME FILES... LINK LIBRARIES...)
# A test program; ctest runs each of its tests in a process of its own.
function(talvaro_test name)
	cmake_parse_arguments(PARSE_ARGV 1 arg "" "" "LINK")
	add_executable(${name})
	talvaro_sources(${name} ${arg_UNPARSED_ARGUMENTS})
	talvaro_test_target(${name})
	target_link_libraries(${name} PRIVATE ${arg_LINK} GTest::gtest_main)
	gtest_discover_tests(${name} WORKING_DIRECTORY ${CMAKE_SOURCE_DIR} DISCOVERY_MODE PRE_TEST DISCOVERY_TIMEOUT 300
		PROPERTIES TIMEOUT 900)
endfunction()

# talvaro_program(NAME FILES... LINK LIBRARIES...)
function(talvaro_program name)
	cmake_parse_arguments(PARSE_ARGV 1 arg "" "" "LINK")
	add_executable(${name} ${arg_UNPARSED_ARGUMENTS})
	target_link_libraries(${name} PRIVATE ${arg_LINK})
	target_precompile_headers(${name} REUSE_FROM all_classes)
endfunction()

# talvaro_bench(NAME FILES... LINK LIBRARIES...)
# The program behind ./bench NAME. A debug build only proves that it compiles, so it is not optimised there.
function(talvaro_bench name)
	cmake_parse_arguments(PARSE_ARGV 1 arg "" "" "LINK")
	add_executable(bench_${name} ${arg_UNPARSED_ARGUMENTS})
	target_link_libraries(bench_${name} PRIVATE ${arg_LINK})
	if(CMAKE_BUILD_TYPE STREQUAL "Debug")
		talvaro_test_target(bench_${name})
	endif()
	add_dependencies(benches bench_${name})
endfunction()
