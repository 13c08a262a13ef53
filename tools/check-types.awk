# Names the types that are defined twice outside a namespace. The linker would silently give both the inline functions
# of one. Usage: awk -f check-types.awk FILE...

FNR == 1 { depth = 0 }
/^namespace.*\{$/ { depth++ }
/^\}  \/\/ namespace/ { depth-- }

depth == 0 && /^(struct|class|union|enum( class)?) [A-Za-z_0-9]+( final)?( :[^;]*)? \{/ {
  name = $2 == "class" ? $3 : $2
  if (name in first) {
    print FILENAME ":" FNR ": the type " name " is also defined in " first[name]
    failed = 1
  }
  first[name] = FILENAME
}

END { exit failed }
