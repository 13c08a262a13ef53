# Names the types and inline constants that are defined twice outside a namespace. The linker would silently give both the
# inline functions, or the value, of one. Usage: awk -f check-types.awk FILE...

function Note(kind, name) {
  if (name in first) {
    print FILENAME ":" FNR ": the " kind " " name " is also defined in " first[name]
    failed = 1
  }
  first[name] = FILENAME
}

FNR == 1 { depth = 0 }
/^namespace.*\{$/ { depth++ }
/^\}  \/\/ namespace/ { depth-- }

depth == 0 && /^(struct|class|union|enum( class)?) [A-Za-z_0-9]+( final)?( :[^;]*)? \{/ {
  Note("type", $2 == "class" ? $3 : $2)
}

# A statement may define several, on several lines.
depth == 0 && /^inline constexpr / { inConstants = 1 }
inConstants {
  rest = $0
  while (match(rest, /[ *]k[A-Z][A-Za-z0-9_]*(\{|\[| = )/)) {
    name = substr(rest, RSTART + 1, RLENGTH - 1)
    sub(/(\{|\[| = )$/, "", name)
    Note("constant", name)
    rest = substr(rest, RSTART + RLENGTH)
  }
  if (/;/) inConstants = 0
}

END { exit failed }
