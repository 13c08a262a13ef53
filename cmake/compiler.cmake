set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_POSITION_INDEPENDENT_CODE ON)
set(CMAKE_CXX_COMPILE_OPTIONS_PIE -fPIC)  # so that programs share the libraries' precompiled headers

# With these settings one cache serves every work tree, and a file that it lacks isn't preprocessed twice. What was compiled
# while a header changed is not kept: it would pass for that of the new header.
find_program(CCACHE ccache)
if(CCACHE)
  set(CMAKE_CXX_COMPILER_LAUNCHER env CCACHE_BASEDIR=${PROJECT_SOURCE_DIR} CCACHE_NOHASHDIR=1 CCACHE_DEPEND=1 CCACHE_PCH_EXTSUM=1
      CCACHE_SLOPPINESS=pch_defines,time_macros ${CCACHE})
endif()

add_compile_options(-Wall -Wextra -Wpedantic -Wshadow -Werror -Wno-missing-field-initializers -g1)
# GCC 12 reports these inside std::string and std::optional, in sound code.
add_compile_options(-Wno-restrict -Wno-maybe-uninitialized)
# No fused multiply-add: a toolpath must not depend on the processor that computed it.
add_compile_options(-ffp-contract=off -fno-semantic-interposition)
add_link_options(-fuse-ld=gold)

if(QX_SANITIZE)
  set(sanitizers -fsanitize=address,undefined,float-cast-overflow -fno-sanitize-recover=all)
  add_compile_options(-O1 -fno-omit-frame-pointer -D_GLIBCXX_ASSERTIONS ${sanitizers})
  add_link_options(${sanitizers})
else()
  add_compile_options(-O2)
endif()
