# Sourced by test.sh and run.sh.

# install_packages LIST...: installs the Debian packages of these lists that are still missing. Nothing is ever removed.
install_packages() {
    local missing=() package sudo=()
    for package in $(sed 's/#.*//' "$@" | sort -u); do
        dpkg-query -W -f='${Status}' "$package" 2>/dev/null | grep -q 'ok installed' || missing+=("$package")
    done
    [ ${#missing[@]} -gt 0 ] || return 0
    echo "These Debian packages are needed and will be installed now: ${missing[*]}"
    if [ "$(id -u)" -ne 0 ]; then
        if ! command -v sudo >/dev/null; then
            echo "There is no sudo. As root, run: apt-get install --no-install-recommends ${missing[*]}" >&2
            return 1
        fi
        echo 'That takes administrator rights, for which sudo may ask.'
        sudo=(sudo)
    fi
    "${sudo[@]}" apt-get update -q
    "${sudo[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -y -q --no-remove --no-install-recommends "${missing[@]}"
}
