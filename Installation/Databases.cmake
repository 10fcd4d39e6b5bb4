# For a package its manager does this. A desktop that lacks one of the tools has no use for its list.
function(update_databases share)
    if("$ENV{DESTDIR}" STREQUAL "")
        execute_process(COMMAND update-mime-database "${share}/mime" ERROR_QUIET)
        execute_process(COMMAND update-desktop-database "${share}/applications" ERROR_QUIET)
    endif()
endfunction()
