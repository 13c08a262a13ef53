# Shared by ./test and ./run, which have changed to the root of the tree.

jobs=${QX_JOBS:-$(nproc)}

is_installed() { [ "$(dpkg-query -W -f '${db:Status-Status}\n' "$1" 2>/dev/null | head -n 1)" = installed ]; }

packages_to_run() { sed '/^# Only for \.\/test/,$d; /^#/d' packages.txt; }
packages_to_test() { sed '/^#/d' packages.txt; }

# apt_get ARGUMENT...: waits while someone else has a package lock, as the updates of a new Debian do in its first minutes.
apt_get() {
  local as_root=() errors waits=false
  [ "$(id -u)" = 0 ] || as_root=(sudo)
  until errors=$("${as_root[@]}" env LC_ALL=C DEBIAN_FRONTEND=noninteractive apt-get -qq "$@" 2>&1 >&3); do
    [[ $errors == *"Could not get lock"* ]] || { echo "$errors" >&2; return 1; }
    $waits || echo "Waiting until the updates of this machine are installed"
    waits=true
    sleep 3
  done 3>&1
  [ -z "$errors" ] || echo "$errors" >&2
}

# install_missing PACKAGE...
install_missing() {
  local missing=() package
  for package; do
    is_installed "$package" || missing+=("$package")
  done
  [ ${#missing[@]} -gt 0 ] || return 0
  echo "Installing ${missing[*]}"
  apt_get update
  apt_get install --no-install-recommends "${missing[@]}"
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
