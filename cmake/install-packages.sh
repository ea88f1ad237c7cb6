# Sourced by test.sh and run.sh.

# install_packages LIST...: installs the Debian packages of these lists that are still missing. Nothing is ever removed.
install_packages() {
    local wanted installed missing sudo=()
    wanted=$(sed 's/ *#.*//' "$@" | grep . | sort -u)
    installed=$(dpkg-query -W -f='${db:Status-Status} ${Package}\n' $wanted 2>/dev/null || true) # fails for unknown ones
    installed=$(sed -n 's/^installed //p' <<<"$installed" | sort -u)
    missing=$(comm -23 <(echo "$wanted") <(echo "$installed") | paste -sd ' ')
    [ -n "$missing" ] || return 0
    echo "These Debian packages are needed and will be installed now: $missing"
    if [ "$(id -u)" -ne 0 ]; then
        echo 'That takes administrator rights, for which sudo may ask.'
        if ! sudo true; then
            echo "Without them, run this as root and start again: apt-get install --no-install-recommends $missing" >&2
            return 1
        fi
        sudo=(sudo)
    fi
    "${sudo[@]}" apt-get update -q
    # Debian 13 has one of Farview's fonts in a package of its own.
    "${sudo[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -y -q --no-remove --no-install-recommends $missing \
        $(apt-cache pkgnames fonts-liberation-sans-narrow)
}
