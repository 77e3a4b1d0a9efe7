# Each program in a folder of its own.
file(GLOB programs CONFIGURE_DEPENDS tools/*/CMakeLists.txt)
foreach(program ${programs})
  get_filename_component(folder ${program} DIRECTORY)
  add_subdirectory(${folder})
endforeach()

# The game.
add_executable(chilan src/main.cpp)
target_compile_definitions(chilan PRIVATE CHILAN_VERSION="${PROJECT_VERSION}")
target_link_libraries(chilan PRIVATE $<LINK_LIBRARY:WHOLE_ARCHIVE,${top_floor}>)
add_subdirectory(content)
