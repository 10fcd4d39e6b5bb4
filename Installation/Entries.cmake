# Runs at installing, since only then the prefix is known, which the desktop's entries name.

# Desktops look for what to start at login in one folder of the machine and one of the user, whatever the prefix.
set(autostart /etc/xdg/autostart)
set(home "$ENV{HOME}")
cmake_path(IS_PREFIX home "${CMAKE_INSTALL_PREFIX}" isInHome)
if(isInHome AND home MATCHES "^/.")
    set(autostart "${home}/.config/autostart")
    if(IS_ABSOLUTE "$ENV{XDG_CONFIG_HOME}")
        set(autostart "$ENV{XDG_CONFIG_HOME}/autostart")
    endif()
endif()

foreach(entry Gantrix GantrixHelper)
    configure_file("${CMAKE_CURRENT_LIST_DIR}/${entry}.desktop.in" "${scratch}/${entry}.desktop" @ONLY)
endforeach()
file(INSTALL "${scratch}/Gantrix.desktop" DESTINATION "${CMAKE_INSTALL_PREFIX}/share/applications")
file(INSTALL "${scratch}/GantrixHelper.desktop" DESTINATION "${autostart}")

include("${CMAKE_CURRENT_LIST_DIR}/Databases.cmake")
update_databases("${CMAKE_INSTALL_PREFIX}/share")

# CMake's list names the last install only. What earlier ones put elsewhere, or had more, is to be removed with it too.
# Either list may be root's, in a folder of the user's.
set(earlier "${scratch}/earlier_installs.txt")
set(installed "")
foreach(list IN ITEMS "${earlier}" "${scratch}/../install_manifest.txt")
    if(EXISTS "${list}")
        file(STRINGS "${list}" files)
        list(APPEND installed ${files})
        file(REMOVE "${list}")
    endif()
endforeach()
list(REMOVE_DUPLICATES installed)
list(JOIN installed "\n" installed)
file(WRITE "${earlier}" "${installed}\n")
