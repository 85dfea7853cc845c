# The fight on which peers agree runs in a second program, too, where another compiler has made all that computes it:
# the physics, the bodies and the land. The rest comes from the libraries that are there already.
# It can't copy objects: compilers differ in what of a static value they write into the program and what they fill in at
# its first use, and the records of component types are made of both.
if(SANITIZE)
  return()
endif()
find_program(CLANG NAMES clang++-16 clang++)
if(NOT CLANG)
  message(WARNING "No clang++: the fight on which peers agree goes unchecked by a second compiler.")
  return()
endif()
file(GLOB computing CONFIGURE_DEPENDS src/physics/*.cpp src/physics_game/*/box2d_*.cpp src/physics_game/box2d_*.cpp src/physics_game/ray_casts.cpp
     src/terrain/land/*land*.cpp)
list(FILTER computing EXCLUDE REGEX bake)
# What it brings along isn't taken from the libraries, so it must not be joined there to what is.
set_source_files_properties(${computing} TARGET_DIRECTORY physics_game terrain
                            PROPERTIES SKIP_UNITY_BUILD_INCLUSION ON)
set(unit "")
foreach(source ${computing} ${PROJECT_SOURCE_DIR}/tests/physics_game/same_battle_test.cpp)
  string(APPEND unit "#include \"${source}\"\n")
endforeach()
set(unit_file ${PROJECT_BINARY_DIR}/same_battle.cpp)
file(CONFIGURE OUTPUT ${unit_file} CONTENT "${unit}" @ONLY)

set(object ${PROJECT_BINARY_DIR}/same_battle.o)
list(TRANSFORM LUAJIT_INCLUDE_DIRS PREPEND -I OUTPUT_VARIABLE luajit)
add_custom_command(
  OUTPUT ${object}
  COMMAND ${CLANG} -std=c++20 -O3 -ffp-contract=off -I${PROJECT_SOURCE_DIR}/src -I${PROJECT_SOURCE_DIR}/tests ${luajit}
          -include gtest/gtest.h -MD -MT ${object} -MF ${object}.d -c ${unit_file} -o ${object}
  DEPENDS ${unit_file}
  DEPFILE ${object}.d
  COMMENT "Building the fight of physics_game with ${CLANG}")
add_executable(test_same_battle ${object})
set_source_files_properties(${object} PROPERTIES EXTERNAL_OBJECT TRUE GENERATED TRUE)
set_target_properties(test_same_battle PROPERTIES LINKER_LANGUAGE CXX)
target_link_libraries(test_same_battle PRIVATE physics_game test_support GTest::gtest_main)
target_link_options(test_same_battle PRIVATE -fuse-ld=bfd) # takes from a library only what is missing
add_test(NAME SameBattle.AsAnotherCompilerMadeIt COMMAND test_same_battle)
