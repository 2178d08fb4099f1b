# For run and test: what the program needs to be built, and how this Debian gets it.

packages="g++ cmake ninja-build pkg-config ccache mold ca-certificates
    libwebkit2gtk-4.1-dev libsecret-1-dev libboost-json1.81-dev libfmt-dev libicu-dev libssl-dev libargon2-dev
    libbrotli-dev libgtest-dev libgmock-dev fonts-inter"
node -e 'process.exit(parseInt(process.versions.node) < 18 ? 1 : 0)' 2>/dev/null && command -v npm >/dev/null ||
    packages="$packages nodejs npm"

install() {
    installed=$(dpkg-query -W -f ' ${Package}=${db:Status-Status} ' "$@" 2>/dev/null) || true
    missing=
    for package in "$@"; do
        case $installed in
            *" $package=installed "*) ;;
            *) missing="$missing $package" ;;
        esac
    done
    [ "$missing" ] || return 0

    echo "Installing:$missing"
    root=
    [ "$(id -u)" = 0 ] || root=sudo
    $root apt-get -q -o DPkg::Lock::Timeout=300 update
    $root env DEBIAN_FRONTEND=noninteractive apt-get -q -y -o DPkg::Lock::Timeout=300 install --no-install-recommends $missing
}

# build FOLDER OPTION=VALUE [TARGET…]
build() {
    folder=$1 option=$2
    shift 2
    [ -f "$folder/build.ninja" ] && grep -q "^${option%=*}:BOOL=${option#*=}$" "$folder/CMakeCache.txt" ||
        cmake -G Ninja -B "$folder" -D "$option"
    ninja -C "$folder" "$@"
}
