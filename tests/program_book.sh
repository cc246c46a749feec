#!/bin/sh
# program_book.sh QV40RUN BOOK: a book that is saved as a program starts by its own name, wherever it lies.
set -e
mkdir "a folder"
printf '%s\n' 'script save as exe "a folder\tour.exe", true' > save.scenario
printf '%s\n' 'expect "true" pageCount of this book > 1' > open.scenario
cp "$2" book.qvn # another test may have the book open
"$1" --scenario save.scenario book.qvn
"./a folder/tour.exe" --scenario open.scenario
