# Helpers of all folders' CMakeLists.txt.

find_package(PkgConfig REQUIRED)
find_package(Threads REQUIRED)

# A compiler cache is used where there is one.
find_program(CCACHE ccache)
if(CCACHE AND NOT CMAKE_CXX_COMPILER_LAUNCHER)
	set(CMAKE_CXX_COMPILER_LAUNCHER ${CCACHE})
	add_compile_options("SHELL:-Xclang -fno-pch-timestamp")
endif()

# Warnings are for our own sources: link it PRIVATE.
add_library(warnings INTERFACE)
target_compile_options(warnings INTERFACE -Wall -Wextra -Wno-unused-parameter -Wno-missing-field-initializers)

# Where includes begin: the top of the repository.
add_library(sources INTERFACE)
target_include_directories(sources INTERFACE ${CMAKE_SOURCE_DIR})

# talvaro_library(NAME FILES... [LINK LIBRARIES...] [PRIVATE LIBRARIES...])
# A static library of this folder. What stands behind LINK is seen by its users as well.
function(talvaro_library name)
	cmake_parse_arguments(PARSE_ARGV 1 arg "" "" "LINK;PRIVATE")
	add_library(${name} STATIC ${arg_UNPARSED_ARGUMENTS})
	target_link_libraries(${name} PUBLIC sources ${arg_LINK} PRIVATE warnings ${arg_PRIVATE})
endfunction()

# talvaro_test(NAME FILES... LINK LIBRARIES...)
# A test program of this folder; ctest runs each of its tests by itself.
function(talvaro_test name)
	if(NOT BUILD_TESTING)
		return()
	endif()
	find_package(GTest REQUIRED)
	include(GoogleTest)
	cmake_parse_arguments(PARSE_ARGV 1 arg "" "" "LINK")
	add_executable(${name} ${arg_UNPARSED_ARGUMENTS})
	target_link_libraries(${name} PRIVATE warnings ${arg_LINK} GTest::gmock GTest::gtest_main)
	gtest_discover_tests(${name} WORKING_DIRECTORY ${CMAKE_SOURCE_DIR} DISCOVERY_MODE PRE_TEST
		PROPERTIES TIMEOUT 300)
endfunction()

# talvaro_bench(NAME FILES... LINK LIBRARIES...)
# The program behind ./bench NAME.
function(talvaro_bench name)
	cmake_parse_arguments(PARSE_ARGV 1 arg "" "" "LINK")
	add_executable(bench_${name} ${arg_UNPARSED_ARGUMENTS})
	target_link_libraries(bench_${name} PRIVATE warnings ${arg_LINK})
	add_dependencies(benches bench_${name})
endfunction()
