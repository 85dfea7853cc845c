# The native key library that a device brings along; the tests bring a tiny one.
add_library(key SHARED tests/core/native_key/key.c)
# The sanitiser loads libraries on the program's behalf and so passes over its RUNPATH, but not over its RPATH.
set_target_properties(test_core PROPERTIES BUILD_RPATH $<TARGET_FILE_DIR:key>)
target_link_options(test_core PRIVATE -Wl,--disable-new-dtags)
add_dependencies(test_core key)
set_source_files_properties(tests/core/files/nrbf_test.cpp PROPERTIES COMPILE_DEFINITIONS SOURCE_FOLDER="${PROJECT_SOURCE_DIR}")
