# The pictures are drawn at build time by data/skins/make_pictures.py. Its cairo module comes as a package of the
# system, which other Python installations on the path do not see.
find_program(CORVEX_SYSTEM_PYTHON python3 HINTS /usr/bin REQUIRED)

# corvex_pictures(TARGET FUNCTION GROUP): carries a group of pictures inside the target, as corvex_embed does.
function(corvex_pictures target function group)
    file(GLOB drawings CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/data/skins/*.py)
    set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${drawings})
    set(generator ${CORVEX_SYSTEM_PYTHON} -B ${CMAKE_SOURCE_DIR}/data/skins/make_pictures.py ${group})
    execute_process(COMMAND ${generator} OUTPUT_VARIABLE names OUTPUT_STRIP_TRAILING_WHITESPACE COMMAND_ERROR_IS_FATAL ANY)

    set(folder ${CMAKE_CURRENT_BINARY_DIR}/pictures)
    file(MAKE_DIRECTORY ${folder})
    string(REPLACE "\n" ";" files "${names}")
    list(TRANSFORM files PREPEND ${folder}/)
    add_custom_command(OUTPUT ${files} COMMAND ${generator} ${folder} DEPENDS ${drawings}
        COMMENT "Drawing the pictures of ${target}" VERBATIM)
    add_custom_target(${target}_pictures DEPENDS ${files})  # so that drawing waits for no library that ${target} links
    corvex_embed(${target} ${function} FILES ${files})
endfunction()
