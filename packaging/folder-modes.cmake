# Run by cpack before it packs. Under a strict umask, only root could enter the packages' folders without this.
execute_process(COMMAND chmod -R u=rwX,go=rX "${CPACK_TEMPORARY_DIRECTORY}" COMMAND_ERROR_IS_FATAL ANY)
