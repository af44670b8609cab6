# shellcheck shell=bash
# What ./play, ./check, .ci/run and bench/run share. They source this file; it
# takes them to the top folder of the repo.
cd "$(dirname "${BASH_SOURCE[0]}")/.." || exit

say() { printf '== %s\n' "$*"; }
fail() { printf '%s\n' "$@" >&2; exit 1; }

# Runs a command and shows what it printed only if it fails.
quietly() {
  local log; log=$(mktemp)
  "$@" >"$log" 2>&1 </dev/null || { tail -n 60 "$log" >&2; rm -f "$log"; return 1; }
  rm -f "$log"
}

# Whether there is a program, a file, a pkg-config module or a header of this name.
is_found() {
  command -v "$1" || [ -e "$1" ] || pkg-config --exists "$1" || echo "#include <$1>" | g++ -std=c++20 -E -x c++ -
} &>/dev/null

install_packages() {
  local missing=() package sign
  if grep -qsx 'ID=debian' /etc/os-release; then
    mapfile -t missing < <(comm -23 \
      <(sed 's/#.*//' scripts/packages.txt | awk 'NF { print $1 }' | sort) \
      <(dpkg-query --show --showformat '${db:Status-Status} ${Package}\n' | awk '$1 == "installed" { print $2 }' | sort))
    [ ${#missing[@]} -gt 0 ] || return 0

    say "Installing Debian packages: ${missing[*]}"
    local as_root=()
    [ "$(id -u)" = 0 ] || as_root=(sudo)
    command -v "${as_root[@]:-true}" >/dev/null || fail "Installing them needs root or sudo."
    quietly "${as_root[@]}" apt-get update || fail "apt-get update failed."
    quietly "${as_root[@]}" env DEBIAN_FRONTEND=noninteractive \
      apt-get install --yes --no-install-recommends "${missing[@]}" || fail "apt-get install failed."
    return
  fi

  while read -r package sign; do
    is_found "${sign:-$package}" || missing+=("$package")
  done < <(sed 's/#.*//; /^ *$/d' scripts/packages.txt)
  [ ${#missing[@]} = 0 ] || fail "This system isn't Debian, so nothing was installed. Missing, by their Debian names:" "${missing[@]/#/  }"
}

# build PRESET [TARGET...]
build() {
  local preset=$1; shift
  local quiet=() fresh=()
  [ -t 1 ] || quiet=(-- --quiet)
  # After the folder was moved, all that it knows of its old place is wrong.
  grep -qsxF "CMAKE_HOME_DIRECTORY:INTERNAL=$PWD" "build/$preset/CMakeCache.txt" || fresh=(--fresh)
  # Where ccache can't write, as in a home that is read-only, it would refuse to compile.
  local cache; cache=$(ccache --get-config cache_dir)/tmp
  { mkdir -p "$cache" && [ -w "$cache" ]; } 2>/dev/null || export CCACHE_DIR=$PWD/build/ccache

  say "Building build/$preset"
  quietly cmake --preset "$preset" "${fresh[@]}" || return
  cmake --build --preset "$preset" ${1:+--target "$@"} "${quiet[@]}"
}
