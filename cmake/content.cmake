# Pictures and sounds are built from art/ into a folder that all presets share. Two builds take turns to write to it.
set(content ${CMAKE_SOURCE_DIR}/build/content)

# Runs a tool whenever it or a file in these folders has changed. The folders themselves change if a file appears or disappears.
function(content tool output)
  foreach(folder ${ARGN})
    file(GLOB files CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/${folder}/*)
    list(APPEND used ${CMAKE_SOURCE_DIR}/${folder} ${files})
  endforeach()
  add_custom_command(OUTPUT ${content}/${output}
                     COMMAND ${CMAKE_COMMAND} -E make_directory ${content}
                     COMMAND ${CMAKE_COMMAND} -E env CXX=${CMAKE_CXX_COMPILER} flock ${content} ${CMAKE_SOURCE_DIR}/tools/${tool}
                     DEPENDS ${CMAKE_SOURCE_DIR}/tools/${tool} ${used} COMMENT "Running tools/${tool}" USES_TERMINAL VERBATIM)
endfunction()
content(build-art pictures.txt art art/lib)
content(build-sounds sounds/delivered.txt art/sounds art/sounds/music tools/sound)
add_custom_target(content DEPENDS ${content}/pictures.txt ${content}/sounds/delivered.txt)
