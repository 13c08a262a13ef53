# Shared by ./test and ./run, which have changed to the root of the tree.

jobs=${QX_JOBS:-$(nproc)}

is_installed() { [ "$(dpkg-query -W -f '${db:Status-Status}\n' "$1" 2>/dev/null | head -n 1)" = installed ]; }

packages_to_run() { sed '/^# Only for \.\/test/,$d; /^#/d' packages.txt; }
packages_to_test() { sed '/^#/d' packages.txt; }

# install_missing PACKAGE...
install_missing() {
  local missing=() as_root=() package
  for package; do
    is_installed "$package" || missing+=("$package")
  done
  [ ${#missing[@]} -gt 0 ] || return 0
  echo "Installing ${missing[*]}"
  [ "$(id -u)" = 0 ] || as_root=(sudo)
  "${as_root[@]}" apt-get update -qq
  "${as_root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -qq --no-install-recommends "${missing[@]}"
}

# configure PRESET ON|OFF: with the tests or without. A folder that has them keeps them.
configure() {
  local preset=$1 tests=$2 folder=build
  [ "$preset" = default ] || folder=build/$preset
  if [ -f "$folder/build.ninja" ] && grep -Eq "^QX_TESTS:BOOL=(ON|$tests)" "$folder/CMakeCache.txt"; then return; fi
  cmake --preset "$preset" -DQX_TESTS="$tests" --log-level=WARNING >/dev/null
}

# build PRESET [TARGET...]
build() {
  local preset=$1
  shift
  cmake --build --preset "$preset" -j "$jobs" ${1:+--target "$@"} 2>&1 | without_progress
}

# On a terminal progress is worth seeing; in a log it buries what went wrong.
without_progress() {
  if [ -t 1 ]; then cat; else grep -Ev '^(\[[0-9]+/[0-9]+\] |-- |ninja: no work| +Start +[0-9]+: )| Test +#.* Passed ' || true; fi
}
