# Shared by ./test and ./run, which have changed to the root of the tree.

jobs=${QX_JOBS:-$(nproc)}

is_installed() { [ "$(dpkg-query -W -f '${db:Status-Status}\n' "$1" 2>/dev/null | head -n 1)" = installed ]; }

install_missing_packages() {
  local missing=() as_root=() package
  for package in $(grep -v '^#' packages.txt); do
    is_installed "$package" || missing+=("$package")
  done
  [ ${#missing[@]} -gt 0 ] || return 0
  echo "Installing ${missing[*]}"
  [ "$(id -u)" = 0 ] || as_root=(sudo)
  "${as_root[@]}" apt-get update -qq
  "${as_root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -qq --no-install-recommends "${missing[@]}"
}

# build PRESET [TARGET...]
build() {
  local preset=$1 folder=build
  shift
  [ "$preset" = default ] || folder=build/$preset
  [ -f "$folder/build.ninja" ] || cmake --preset "$preset" --log-level=WARNING >/dev/null
  cmake --build --preset "$preset" -j "$jobs" ${1:+--target "$@"} 2>&1 | without_progress
}

# On a terminal progress is worth seeing; in a log it buries what went wrong.
without_progress() {
  if [ -t 1 ]; then cat; else grep -Ev '^(\[[0-9]+/[0-9]+\] |-- |ninja: no work| +Start +[0-9]+: )| Test +#.* Passed ' || true; fi
}
