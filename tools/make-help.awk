# Makes the pages of the help from the texts in docs/, and fails when a link of theirs leads nowhere.
#
#   awk -f make-help.awk -v out=FOLDER docs/*.md
#
# The texts are simple Markdown: headings, paragraphs, lists, tables, fenced blocks, **strong**, `code`, links and
# pictures. A comment below a heading names the topics that open it, and the help that has them:
#
#   <!-- topics of quarrix: 1178 1239 -->
#
# A topic becomes a page FOLDER/quarrix/1178.html that leads on to the heading.

FNR == 1 {
  EndBlock()
  page = folder = FILENAME
  sub(/[^\/]*$/, "", folder)
  sub(/.*\//, "", page)
  sub(/\.md$/, "", page)
}
{ sub(/\r$/, "") }

/^```/ {
  EndBlock()
  fenced = !fenced
  Put(fenced ? "<pre>" : "</pre>")
  next
}
fenced { Put(Escaped($0)); next }

/^<!-- topics of [A-Za-z]+: / {
  help = $4
  sub(/:$/, "", help)
  for (i = 5; i < NF; i++) AddTopic(help "/" $i)
  next
}

/^#+ / {
  EndBlock()
  level = length($1)
  title = substr($0, level + 2)
  if (level == 1) titles[page] = title
  anchor = Slug(title)
  if ((page "#" anchor) in anchors) Complain("has the heading \"" title "\" twice")
  anchors[page "#" anchor] = 1
  Put("<h" level " id=\"" anchor "\">" Inline(title) "</h" level ">")
  next
}

/^$/ { EndBlock(); next }
/^- / { Item("ul"); next }
/^[0-9]+\. / { Item("ol"); next }
/^\|[-|: ]+\|$/ { next }
/^\|/ { TableRow(); next }
{
  if (block == "") Begin("p", "p")
  text = text (text == "" ? "" : " ") $0
}

END {
  EndBlock()
  for (i = 1; i <= linkCount; i++) CheckLink(links[i], places[i])
  if (failed) exit 1
  for (page in titles) WritePage()
  for (topic in topics) WriteTopic(topic)
}

# --- blocks

# `outer` stays open from item to item.
function Begin(outer, inner) {
  if (block != outer) {
    EndBlock()
    block = outer
    if (outer != inner) Put("<" outer (outer == "table" ? " cellspacing=\"0\" cellpadding=\"5\"" : "") ">")
  }
  element = inner
}

function EndElement() {
  if (text != "") Put("<" element (text ~ /^!/ ? " class=\"picture\"" : "") ">" Inline(text) "</" element ">")
  text = ""
}

function EndBlock() {
  EndElement()
  if (block != "" && block != "p") Put("</" block ">")
  block = ""
}

function Item(list) {
  EndElement()
  Begin(list, "li")
  text = $0
  sub(/^[^ ]+ /, "", text)
}

function TableRow(    cells, count, i, cell, row) {
  cell = block == "table" ? "td" : "th"
  Begin("table", "tr")
  count = split($0, cells, / *\| */)
  for (i = 2; i < count; i++) row = row "<" cell ">" Inline(cells[i]) "</" cell ">"
  Put("<tr>" row "</tr>")
}

function Put(line) { html[page] = html[page] line "\n" }

# --- text

function Escaped(s) {
  gsub(/&/, "\\&amp;", s)
  gsub(/</, "\\&lt;", s)
  gsub(/>/, "\\&gt;", s)
  return s
}

function Inline(s,    parts, count, i, result) {
  count = split(Escaped(s), parts, "`")
  for (i = 1; i <= count; i++) result = result (i % 2 ? Links(parts[i]) : "<code>" parts[i] "</code>")
  while (match(result, /\*\*[^*]+\*\*/)) {
    result = substr(result, 1, RSTART - 1) "<b>" substr(result, RSTART + 2, RLENGTH - 4) "</b>" \
             substr(result, RSTART + RLENGTH)
  }
  return result
}

function Links(s,    result, label, target, isPicture) {
  while (match(s, /!?\[[^]]+\]\([^)]+\)/)) {
    label = target = substr(s, RSTART, RLENGTH)
    isPicture = sub(/^!/, "", label)
    sub(/^\[/, "", label)
    sub(/\]\(.*/, "", label)
    sub(/.*\]\(/, "", target)
    sub(/\)$/, "", target)
    links[++linkCount] = target
    places[linkCount] = page
    result = result substr(s, 1, RSTART - 1)
    if (isPicture) {
      result = result "<img src=\"" target "\" alt=\"" label "\">"
    } else {
      if (page == "index") AddToOrder(target)
      sub(/\.md/, ".html", target)
      result = result "<a href=\"" target "\">" label "</a>"
    }
    s = substr(s, RSTART + RLENGTH)
  }
  return result s
}

function Slug(title) {
  title = tolower(title)
  gsub(/[^a-z0-9 -]/, "", title)
  gsub(/ /, "-", title)
  return title
}

# --- what leads where

function Complain(what) {
  print "docs/" page ".md: " what | "cat >&2"
  failed = 1
}

function AddTopic(topic) {
  if (topic in topics) Complain("topic " topic " has two places")
  topics[topic] = page ".html#" anchor
}

# The pages follow each other as the index names them.
function AddToOrder(target) {
  sub(/\.md.*/, "", target)
  if (target in following || target == last) return
  following[last == "" ? "index" : last] = target
  last = target
}

function CheckLink(target, from,    parts, other) {
  page = from
  if (target ~ /^[a-z]+:/) return
  if (target ~ /\.png$/) {
    if ((getline other < (folder target)) < 0) Complain("there is no picture " target)
    return
  }
  split(target, parts, "#")
  other = parts[1] == "" ? from : parts[1]
  sub(/\.md$/, "", other)
  if (!(other in titles) || (parts[2] != "" && !((other "#" parts[2]) in anchors))) Complain("leads to " target)
}

# --- files

function Head(title, more) {
  return "<!DOCTYPE html>\n<html lang=\"en\">\n<head>\n<meta charset=\"utf-8\">\n<title>" Escaped(title) "</title>\n" \
         more "</head>\n<body>\n"
}

function WritePage(    file, next_) {
  file = out "/quarrix/" page ".html"
  printf "%s", Head(titles[page], "<link rel=\"stylesheet\" type=\"text/css\" href=\"help.css\">\n") > file
  if (page != "index") print "<p class=\"way\"><a href=\"index.html\">Contents</a></p>" > file
  printf "%s", html[page] > file
  next_ = following[page]
  if (next_ != "") print "<p class=\"way\">Next: <a href=\"" next_ ".html\">" Escaped(titles[next_]) "</a></p>" > file
  print "</body>\n</html>" > file
  close(file)
}

function WriteTopic(topic,    file, target) {
  file = out "/" topic ".html"
  target = (topic ~ /^quarrix\// ? "" : "../quarrix/") topics[topic]
  print Head("Help", "<meta http-equiv=\"refresh\" content=\"0; url=" target "\">\n") \
        "<p><a href=\"" target "\">Help</a></p>\n</body>\n</html>" > file
  close(file)
}
