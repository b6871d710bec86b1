# What `run` and `test` share: installing what is missing, and building a preset. Sourced, never run.
# Everything said here goes to standard error, so that standard output belongs to the program that is started.

top=$(dirname "$(dirname "$(readlink -f "${BASH_SOURCE[0]}")")")

install_packages() {
    local missing
    missing=$(comm -13 <(dpkg-query -W -f '${db:Status-Abbrev} ${Package}\n' | sed -n 's/^ii  *//p' | sort -u) \
                       <(sort -u "$top/packages"))
    [ -n "$missing" ] || return 0
    missing=$(tr '\n' ' ' <<<"$missing")
    local -a as_root=()
    if [ "$(id -u)" != 0 ]; then
        if ! command -v sudo >/dev/null || ! sudo -n true 2>/dev/null && ! [ -t 0 ]; then
            echo "These packages are missing. Install them as root, then start again:" >&2
            echo "apt-get install $missing" >&2
            exit 1
        fi
        as_root=(sudo)
    fi
    echo "Installing: $missing" >&2
    "${as_root[@]}" apt-get update -q >&2
    # shellcheck disable=SC2086
    "${as_root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -q -y --no-install-recommends $missing >&2
}

# build PRESET [target ...]
build() (
    set -o pipefail
    local preset=$1 folder=$top/build/$1
    shift
    if ! [ -f "$folder/build.ninja" ]; then
        cd "$top"
        cmake --preset "$preset" >&2
    fi
    local -a jobs=()
    [ -z "${QUADREL_JOBS:-}" ] || jobs=(-j "$QUADREL_JOBS")
    cd "$folder"
    if [ -t 2 ]; then
        ninja "${jobs[@]}" "$@" >&2
    else # a log wants one line of progress in ten seconds
        local next=$((SECONDS + 5))
        ninja "${jobs[@]}" "$@" | while IFS= read -r line; do
            case $line in
            "ninja: no work"*) continue ;;
            "["*) [ "$SECONDS" -ge "$next" ] || continue; next=$((SECONDS + 10)) ;;
            esac
            printf '%s\n' "$line"
        done >&2
    fi
)
