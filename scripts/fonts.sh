#!/bin/sh
# Makes the fonts of the first paint in www/assets/fonts/: the letters of Russian, Ukrainian and Belarusian texts, weights from 400 to 800. The
# package's own files bring the other letters once somebody writes them. Needs Debian's fonttools and python3-brotli.
set -e
cd "$(dirname "$0")/.."
from=node_modules/@fontsource-variable/inter/files
to=www/assets/fonts
weighted=$(mktemp --suffix=.ttf)

make() {
  python3 -m fontTools.varLib.instancer -q "$from/inter-$1-opsz-normal.woff2" wght=400:800 -o "$weighted"
  python3 -m fontTools.subset "$weighted" --unicodes="$3" --output-file="$to/$2.woff2" --flavor=woff2 --no-hinting \
    --layout-features=kern,mark,mkmk,ccmp,locl,tnum,calt,case --drop-tables+=STAT,meta
}

make latin inter-basic 'U+20-7E,U+A0,U+AB,U+B0,U+B7,U+BB,U+D7,U+2013-2014,U+2018-201A,U+201C-201E,U+2022,U+2026,U+2212'
make cyrillic inter-russian 'U+401,U+404,U+406-407,U+40E,U+410-44F,U+451,U+454,U+456-457,U+45E,U+490-491,U+2116'
make latin-ext inter-ruble 'U+20BD'
cp node_modules/@fontsource-variable/inter/LICENSE "$to/LICENSE"
rm "$weighted"
