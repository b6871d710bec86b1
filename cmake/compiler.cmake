# How everything here is compiled and linked.

add_compile_options(-Wall -Wextra -Wno-unused-parameter -Wno-missing-field-initializers
    $<$<COMPILE_LANGUAGE:CXX>:-Wno-invalid-offsetof> -Wno-cast-function-type -ffp-contract=off)
if(NOT (QUADREL_TESTS AND QUADREL_SANITIZERS))
    # The optimiser of GCC 12 sees faults in the standard library's own strings and optional values.
    add_compile_options(-Wno-restrict -Wno-stringop-overflow -Wno-array-bounds -Wno-maybe-uninitialized)
endif()
add_compile_definitions(GDK_VERSION_MIN_REQUIRED=GDK_VERSION_3_8 GLIB_VERSION_MIN_REQUIRED=GLIB_VERSION_2_40
    GETTEXT_PACKAGE="quadrel" QUADREL_WEB_ADDRESS="${QUADREL_WEB_ADDRESS}"
    QUADREL_REPORT_ADDRESS="${QUADREL_REPORT_ADDRESS}" QUADREL_CHAT_ADDRESS="${QUADREL_CHAT_ADDRESS}")
# On 32 bits, too, files are of any size and date, and their numbers have 64 bits.
add_compile_definitions(_FILE_OFFSET_BITS=64 _TIME_BITS=64)

if(QUADREL_TESTS)
    add_compile_options(-Werror)
endif()
if(QUADREL_TESTS AND QUADREL_SANITIZERS)
    add_compile_options(-fsanitize=address,undefined -fno-sanitize-recover=all -fno-sanitize=vptr)
    add_link_options(-fsanitize=address,undefined)
    # Pools on plain malloc, so that the sanitizer sees a use of a record that was given back.
    add_compile_definitions(QUADREL_PLAIN_POOLS)
endif()

include(CheckLinkerFlag)
check_linker_flag(CXX -fuse-ld=mold HAS_MOLD) # not every cross compiler can call it
if(HAS_MOLD)
    add_link_options(-fuse-ld=mold)
endif()

# The cache serves several checkouts at once: paths below this one are hashed relative to it. It remembers what a file's
# contents hash to, which for precompiled headers takes longer than all the rest.
find_program(CCACHE ccache)
if(CCACHE)
    set(CMAKE_CXX_COMPILER_LAUNCHER ${CMAKE_COMMAND} -E env CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1 CCACHE_INODECACHE=1
        CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime ${CCACHE})
    add_compile_options(-fpch-preprocess)
endif()
