#!/bin/sh
# printing.sh QV40RUN BOOK: prints the tour and looks for its words in the file.
rm -f ./*.pdf
"$1" --scenario "$(dirname "$0")/printing.scenario" "$2" || exit 1
head -c 5 tour.pdf | grep -q '%PDF-' && [ -s second.pdf ] && [ ! -e fourth.pdf ] || { echo "Files are missing, or there are too many."; exit 1; }
command -v pdftotext >/dev/null || exit 0 # belongs to the packages for developers
pdftotext tour.pdf - | tr '\n' ' ' | grep -q 'But its pages can do things: a page can ask you something' &&
    pdftotext third.pdf - | grep -q 'Your own book' &&
    pdfinfo third.pdf | grep -q 'A4' && pdfinfo third.pdf | grep -q 'Pages: *2' || { echo "Words are missing."; exit 1; }
