# Names every #include that src/layers.txt forbids. Usage, in src/: awk -f check-layers.awk layers.txt FILE...

FILENAME == ARGV[1] {
  if (/^#/ || !sub(/:/, "")) next
  known[$1] = 1
  may[$1] = " " $1 " "
  for (i = 2; i <= NF; i++) may[$1] = may[$1] $i " " ($i in known ? may[$i] : "")
  next
}

FNR == 1 {
  own = folder_of(FILENAME)
  if (own == "") complain("its folder is not in layers.txt")
}

own != "" && /^[ \t]*#[ \t]*include[ \t]*["<]/ {
  path = $0
  sub(/^[^"<]*["<]/, "", path)
  sub(/[">].*/, "", path)
  used = folder_of(path)
  if (used == "") used = library_of(path)
  if (path ~ /\.\./ || (used == "" && /include[ \t]*"/)) complain("includes " path ", which is no path from src/")
  else if (used != "" && !index(may[own], " " used " ")) complain(own " may not include " path " (" used ")")
}

END { exit failed }

function folder_of(file) {
  while (sub(/\/[^\/]*$/, "", file)) if (file in known) return file
  return ""
}

function library_of(header) {
  if (header ~ /^Q[A-Za-z]/ || header ~ /^q[a-z]+\.h$/) return "Qt"
  if (header ~ /^(GL|EGL|GLES[0-9]*)\//) return "OpenGL"
  if (header ~ /^(thread|future|mutex|shared_mutex|condition_variable|execution|pthread\.h|omp\.h)$/) return "threads"
  if (header ~ /\.hxx$/) return "OpenCASCADE"
  if (header ~ /^cups\//) return "cups"
  if (header == "jpeglib.h") return "jpeg"
  if (header ~ /^(fontconfig|freetype)\// || header == "ft2build.h") return "fonts"
  if (header == "zlib.h") return "zlib"
  if (header ~ /^boost\//) return "boost"
  return ""
}

function complain(what) {
  print "src/" FILENAME ":" FNR ": " what
  failed = 1
}
