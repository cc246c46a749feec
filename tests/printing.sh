#!/bin/sh
# printing.sh QV40RUN BOOK: prints the tour and lists, and looks for their words in the files.
mkdir -p settings
cp "$2" tour.qvn # another test may have the book open
cat >settings/win.ini <<END
[windows]
device=PDF,QVPDF,FILE:
[devices]
PDF=QVPDF,FILE:
Archive=QVPDF,chosen.pdf
[intl]
iMeasure=0
sDecimal=,
END
folder=$(dirname "$0")
"$1" --scenario "$folder/printing.scenario" tour.qvn && "$1" --scenario "$folder/printed_report.scenario" &&
    "$1" --scenario "$folder/print_dialogs.scenario" && "$1" --scenario "$folder/printing_windows.scenario" || exit 1
head -c 5 tour.pdf | grep -q '%PDF-' && [ -s second.pdf ] && [ -s people.pdf ] && [ ! -e fourth.pdf ] || { echo "Files are missing, or there are too many."; exit 1; }
cmp before.png after.png && cmp actual.png actual_again.png || { echo "The preview leaves traces."; exit 1; }
command -v pdftotext >/dev/null || exit 0 # belongs to the packages for developers
[ "$(pdftotext second.pdf - | head -1)" = beta ] || { echo "A second window prints the page of the main one."; exit 1; }
pdftotext hotwords.pdf - | grep -q 'see Egypt and Gypsy today, jumping' || { echo "Hotwords are pixels."; exit 1; }
pdftotext preview.pdf - | grep -q beta || { echo "The preview of another window prints the main one."; exit 1; }
pdftotext tour.pdf - | tr '\n' ' ' | grep -q 'But its pages can do things: a page can ask you something' &&
    pdftotext third.pdf - | grep -q 'Your own book' &&
    pdfinfo third.pdf | grep -q 'A4' && pdftotext fifth.pdf - | grep -q 'The tour, sheet 2' && pdfinfo third.pdf | grep -q 'Pages: *3' &&
    pdftotext sixth.pdf - | tr '\n' ' ' | grep -q 'The tour, sheet 1.*The end' &&
    pdftotext seventh.pdf - | tr '\n' ' ' | grep -q 'one line two lines three lines four lines five lines' &&
    pdftotext -layout report.pdf - | grep -q 'Blaise  *Paris' &&
    pdftotext -layout chosen.pdf - | grep -q 'Blaise  *Clermont "Ferrand"' && ! pdftotext chosen.pdf - | grep -q 'Ada' &&
    pdfinfo chosen.pdf | grep -q 'Page size: *792 x 612' && ! pdffonts tour.pdf | tail -n +3 | grep -qv ' yes yes yes ' || { echo "Words are missing."; exit 1; }
