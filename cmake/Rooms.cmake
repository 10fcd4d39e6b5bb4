# A room is a folder of the source tree and a library of the same name. Its headers are included as
# "Room/Header.h", and only those of the rooms that it links can be found: every room has an include folder
# of its own, which holds a link to the room and nothing else.

find_program(MOLD mold)

# Whether warnings are errors stands in a file that the compiler reads: ./run and ./test share the release build, and
# another command line would compile all of it anew.
file(GENERATE OUTPUT ${PROJECT_BINARY_DIR}/strictness CONTENT "$<IF:$<BOOL:${GANTRIX_STRICT}>,-Werror,-Wno-error>")

add_library(options INTERFACE)
target_compile_options(options INTERFACE -Wall -Wextra -Wshadow -Wnon-virtual-dtor -Woverloaded-virtual
                       @${PROJECT_BINARY_DIR}/strictness
                       -fPIC -fno-semantic-interposition $<$<CONFIG:Release>:-O2>)
target_link_options(options INTERFACE -Wl,-Bsymbolic-functions)
target_compile_definitions(options INTERFACE QT_NO_KEYWORDS)
if(GANTRIX_SANITIZE)
    target_compile_options(options INTERFACE -fsanitize=${GANTRIX_SANITIZE} -fno-omit-frame-pointer
                           -fno-sanitize-recover=all)
    target_link_options(options INTERFACE -fsanitize=${GANTRIX_SANITIZE})
endif()

if(MOLD)
    target_link_options(options INTERFACE -fuse-ld=mold)
endif()

# The headers of the standard library, Qt and GoogleTest take longer to compile than most of our sources. Each set of
# them is compiled once, for all targets that use it.
function(add_precompiled name)
    cmake_parse_arguments(set "" "" "HEADERS;LINKS" ${ARGN})
    file(CONFIGURE OUTPUT ${PROJECT_BINARY_DIR}/empty.cpp CONTENT "")
    add_library(${name} OBJECT ${PROJECT_BINARY_DIR}/empty.cpp)
    target_link_libraries(${name} PRIVATE options ${set_LINKS})
    target_precompile_headers(${name} PRIVATE ${set_HEADERS})
endfunction()

set(core_headers <algorithm> <array> <cmath> <functional> <map> <memory> <mutex> <optional> <set> <span> <unordered_map>
    <unordered_set> <variant> <vector> <QDateTime> <QDir> <QHash> <QLocale> <QRectF> <QSet> <QVariant>)
set(widget_headers ${core_headers} <QApplication> <QBoxLayout> <QCheckBox> <QComboBox> <QLabel> <QLineEdit> <QMenu>
    <QMouseEvent> <QPainter> <QPainterPath> <QPointer> <QPushButton> <QTimer> <QTreeView>)
add_precompiled(CoreHeaders HEADERS ${core_headers} LINKS Qt6::Core)
add_precompiled(WidgetHeaders HEADERS ${widget_headers} LINKS Qt6::Widgets)

function(add_room name)
    cmake_parse_arguments(room "WIDGETS" "" "LINKS;PRIVATE_LINKS" ${ARGN})
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/${name}/*.cpp ${PROJECT_SOURCE_DIR}/${name}/*.h)
    # This file stands in for the sources that a new room doesn't have yet.
    add_library(${name} SHARED ${sources} ${PROJECT_SOURCE_DIR}/cmake/Rooms.cmake)
    set_target_properties(${name} PROPERTIES LINKER_LANGUAGE CXX INSTALL_RPATH $ORIGIN)
    install(TARGETS ${name} DESTINATION lib/gantrix)
    set(includes ${PROJECT_BINARY_DIR}/rooms/${name})
    file(MAKE_DIRECTORY ${includes})
    file(CREATE_LINK ${PROJECT_SOURCE_DIR}/${name} ${includes}/${name} SYMBOLIC)
    target_include_directories(${name} PUBLIC ${includes})
    target_link_libraries(${name} PUBLIC ${room_LINKS} PRIVATE options ${room_PRIVATE_LINKS})
    if(room_WIDGETS)
        target_precompile_headers(${name} REUSE_FROM WidgetHeaders)
    else()
        target_precompile_headers(${name} REUSE_FROM CoreHeaders)
    endif()
endfunction()
