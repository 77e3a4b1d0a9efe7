# Each program in a folder of its own.
file(GLOB programs CONFIGURE_DEPENDS tools/*/CMakeLists.txt)
foreach(program ${programs})
  get_filename_component(folder ${program} DIRECTORY)
  add_subdirectory(${folder})
endforeach()
add_subdirectory(content)
