find_package(PkgConfig REQUIRED)
find_package(ZLIB REQUIRED)
find_package(litehtml REQUIRED)
find_package(BISON 3.8 REQUIRED)

pkg_check_modules(GLIB REQUIRED IMPORTED_TARGET gobject-2.0 gio-2.0 gio-unix-2.0 gmodule-2.0)
pkg_check_modules(PANGO REQUIRED IMPORTED_TARGET pangocairo pangoft2 gdk-pixbuf-2.0)
pkg_check_modules(GTK REQUIRED IMPORTED_TARGET gtk+-3.0 gmodule-2.0)
pkg_check_modules(GSF REQUIRED IMPORTED_TARGET libgsf-1)
pkg_check_modules(XML REQUIRED IMPORTED_TARGET libxml-2.0)
pkg_check_modules(PCRE2 REQUIRED IMPORTED_TARGET libpcre2-8)
pkg_check_modules(SM REQUIRED IMPORTED_TARGET sm ice)
pkg_check_modules(X11 REQUIRED IMPORTED_TARGET x11)
pkg_check_modules(XTST REQUIRED IMPORTED_TARGET xtst x11)
pkg_check_modules(DEFLATE REQUIRED IMPORTED_TARGET libdeflate)

# These come without a description of their own. lp_solve is a static library, which calls the third one.
foreach(name IN ITEMS glpk lpsolve55_pic colamd)
    find_library(FOUND_${name} ${name} REQUIRED)
endforeach()
add_library(GLPK::GLPK INTERFACE IMPORTED)
target_link_libraries(GLPK::GLPK INTERFACE ${FOUND_glpk})
# One of its functions has the name of one of ours; the others are nobody else's business.
execute_process(COMMAND ${CMAKE_OBJCOPY} --redefine-sym gcd=lp_solve_gcd ${FOUND_lpsolve55_pic}
                        ${CMAKE_BINARY_DIR}/lp_solve.a COMMAND_ERROR_IS_FATAL ANY)
add_library(LPSOLVE::LPSOLVE INTERFACE IMPORTED)
target_link_libraries(LPSOLVE::LPSOLVE INTERFACE ${CMAKE_BINARY_DIR}/lp_solve.a ${FOUND_colamd})
target_link_options(LPSOLVE::LPSOLVE INTERFACE LINKER:--exclude-libs,lp_solve.a)
