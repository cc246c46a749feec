#!/usr/bin/env bash
# gallery.sh QV40RUN SAMPLES: plays the books of the gallery as readers do. What they keep stays in copies.
set -euo pipefail
folder=$(mktemp -d)
trap 'rm -rf "$folder"' EXIT
cp "$2"/{shelf,tour,album,quiz,people,sky,homes}.qvn "$folder"
"$1" --scenario "$(dirname "$0")/gallery.scenario" "$folder/shelf.qvn" | { ! grep '^Error'; }
