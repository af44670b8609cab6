# Reads the log of one GoogleTest run and prints only the tests that failed. A
# crash, a hang or an early exit counts as a failure of the test it happened in;
# those behind it never ran.
BEGIN { inside = "outside any test" }

/^\[==========\] Running [0-9]+ tests? from / { wanted = $3 }

/^\[ RUN      \] / { inside = substr($0, 14); text = "" }
{ text = text $0 "\n" }

/\[       OK \] .* \([0-9]+ ms\)$/ { passed++;  Leave() }
/\[  SKIPPED \] .* \([0-9]+ ms\)$/ { skipped++; Leave() }
/\[  FAILED  \] .* \([0-9]+ ms\)$/ { failed++;  printf "%s", text; Leave() }
/^\[==========\] .* ran\. \([0-9]+ ms total\)$/ { finished = 1 }

END {
  if (!finished || (status != 0 && failed == 0)) {
    failed++
    printf "%s", text
    if (status == 124 || status == 137) why = "still ran after " seconds " seconds"
    else if (status > 128) why = "was ended by signal " status - 128
    else why = "ended with status " status
    unrun = wanted - passed - failed - skipped
    if (unrun < 0) unrun = 0  # it ended badly after the last one
    print "[  FAILED  ] " program ", " inside ": " why (unrun ? "; " unrun " tests behind it never ran" : "")
  }
  print passed + 0, failed + 0, skipped + 0, unrun + 0 > counts
}

function Leave() { inside = "outside any test"; text = "" }
