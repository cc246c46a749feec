#!/bin/sh
# display.sh QV40RUN: a script shows pictures from files in windows of their own.
set -e
sources=$(dirname "$0")
cp "$sources/../pictures/house.wmf" "$sources/../resources/sun.bmp" .
"$1" --scenario "$sources/display.scenario"
