# The clang that cmake/test-packages installed, for the preset "fuzz": a preset can't search.
find_program(CMAKE_CXX_COMPILER NAMES clang++-16 clang++ REQUIRED)
