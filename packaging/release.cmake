# Run by cpack before it packs. Gives the packages a release that grows with each commit, so that apt takes a newer build
# for an update, and is the same whenever the same commit is packed.
set(git git -C "${CPACK_CORVEX_SOURCE}")
string(TIMESTAMP now "%Y%m%d%H%M%S" UTC)
set(ENV{TZ} UTC)
execute_process(COMMAND ${git} log -1 --format=%cd --date=format-local:%Y%m%d%H%M%S
    OUTPUT_VARIABLE release OUTPUT_STRIP_TRAILING_WHITESPACE ERROR_QUIET)
execute_process(COMMAND ${git} status --porcelain --untracked-files=no OUTPUT_VARIABLE changes ERROR_QUIET)
if(NOT release) # sources without their history
    set(release ${now})
elseif(changes) # newer than the commit, and older than the next one
    string(APPEND release "+${now}")
endif()
set(CPACK_DEBIAN_PACKAGE_RELEASE ${release})

# What is new: the latest commits.
execute_process(COMMAND ${git} log -30 --no-merges "--format=%w(78,2,4)* %s" OUTPUT_VARIABLE news ERROR_QUIET)
execute_process(COMMAND ${git} log -1 --format=%cD OUTPUT_VARIABLE date OUTPUT_STRIP_TRAILING_WHITESPACE ERROR_QUIET)
if(NOT date)
    set(news "  * Built from sources without their history.\n")
    execute_process(COMMAND date -uR OUTPUT_VARIABLE date OUTPUT_STRIP_TRAILING_WHITESPACE)
endif()
file(WRITE "${CPACK_CORVEX_CHANGELOG}" "corvex (${CPACK_PACKAGE_VERSION}-${release}) stable; urgency=medium\n\n"
    "${news}\n -- ${CPACK_PACKAGE_CONTACT}  ${date}\n")
execute_process(COMMAND gzip -9nf "${CPACK_CORVEX_CHANGELOG}" COMMAND_ERROR_IS_FATAL ANY)

# The folder keeps the newest packages alone, since "apt install ./corvex_*.deb" takes whatever is there.
file(GLOB old "${CPACK_PACKAGE_DIRECTORY}/corvex_*.deb" "${CPACK_PACKAGE_DIRECTORY}/corvex-appliance_*.deb"
    "${CPACK_PACKAGE_DIRECTORY}/farview_*.deb")
if(old)
    file(REMOVE ${old})
endif()
