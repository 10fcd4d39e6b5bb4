# The clang that cmake/test-packages installed, for the preset "fuzz": a preset can't search.
find_program(CMAKE_CXX_COMPILER NAMES clang++-16 clang++ REQUIRED)
# It makes functions of consteval constructors and leaves out what these call, so nothing links.
set(CMAKE_CXX_FLAGS_INIT -Dconsteval=constexpr)
