# The screens of the boot are tested as they are.
set_source_files_properties(tests/app/boot/boot_screens_test.cpp PROPERTIES COMPILE_DEFINITIONS BOOT_FOLDER="${PROJECT_SOURCE_DIR}/boot")
