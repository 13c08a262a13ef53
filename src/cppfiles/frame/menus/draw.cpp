/*
 * Builds the drawing commands once, as six families, and hands them out in two forms: as a list of
 * separate menus and as the submenus of one Draw menu. DrawMenu calls DrawingFamilies, turns the
 * list into menu items and puts two commands behind them that belong to no family. A command added
 * to a family therefore turns up in both forms.
 */
#include "cppfiles/frame/menus/mainmenu.h"

std::vector<Menu> DrawingFamilies() {
  // The families are const locals that the return copies into the vector, so each caller owns its
  // list.
  const Menu points{"Points",
                    {{33096, "Point"},
                     {33090, "Mid Point"},
                     {33091, "Center Point"},
                     {33126, "Point Grid"},
                     {33092, "Bolt Circle"},
                     {33235, "Points on Curve"}}};
  // 33128 and 33133 carry the same two words in opposite order; only the id tells them apart
  // reliably.
  const Menu lines{"Lines",
                   {{33123, "Line Segment"},
                    {33124, "Polygon/Polyline"},
                    {33097, "Rectangle"},
                    {33132, "Rounded Rectangle"},
                    kSeparator,
                    {33134, "Line at angle"},
                    {33142, "Line from Mid Point"},
                    kSeparator,
                    {33128, "Tangent/Normal Line"},
                    {33133, "Normal/Tangent Line"},
                    {33130, "Line Tangent to 2"},
                    {33131, "Line normal to 2"},
                    {33993, "Line normal to a curve and tangent to another"}}};
  const Menu arcs{"Arcs",
                  {{33099, "Circle Center, Radius"},
                   {33100, "Circle Start, Diameter"},
                   {33101, "3 Pt Circle"},
                   {33238, "Circle Tangent to 3"},
                   kSeparator,
                   {33102, "Arc:Center,Start, Angle"},
                   {33239, "Arc:Start, End and Point"},
                   {33103, "3 Pt Arc"}}};
  const Menu curves{"Curves",
                    {{33218, "Text"},
                     kSeparator,
                     {33992, "Spiral"},
                     kSeparator,
                     {33236, "Helix"},
                     kSeparator,
                     {33144, "Single Flat Area Region"},
                     {33145, "All Flat Area Regions"},
                     kSeparator,
                     {33104, "Extract Edge Curves"},
                     kSeparator,
                     {33252, "Bounding Region"}}};
  // Ids follow no order here: 33094 and 33234 stand among those from 33015 to 33120. The position
  // in the list alone decides the place in the menu.
  const Menu edits{"Edit Curves",
                   {{33015, "Reverse Curve"},
                    {33016, "Change Start of Curve"},
                    {33017, "Split Curve"},
                    {33094, "Offset Curve"},
                    {33098, "Join two or more curves"},
                    {33105, "Chain Curves"},
                    {33234, "Explode"},
                    kSeparator,
                    {33116, "Fillet Curves"},
                    {33118, "Chamfer Curves"},
                    {33119, "Trim Curve"},
                    {33120, "Extend Curve"}}};
  const Menu surfaces{"Surfaces",
                      {{33108, "Rectangular Plane"},
                       {33109, "Plane from Curves"},
                       {33110, "Extruded Surface from Curves"},
                       {33111, "Surface of Revolution"},
                       {33117, "Surface by 2 Curves"},
                       {33122, "Bi-linear Surface from 4 Points"},
                       {33121, "Surface by 4 Curves"},
                       kSeparator,
                       {33242, "Parting Plane"},
                       {33243, "Bounding Box"}}};
  // This order is also the order of the submenus in Draw. A new family has to be added here as
  // well as defined above.
  return {points, lines, arcs, curves, edits, surfaces};
}

Menu DrawMenu() {
  // The list needs a name because begin and end must come from the same vector; two calls inside
  // the braces would give iterators into two different temporaries.
  const std::vector<Menu> families = DrawingFamilies();
  // Each family converts to an item that opens a submenu. With the separator and the two commands
  // the menu has 6 + 3 = 9 items.
  return Followed({"&Draw", {families.begin(), families.end()}},
                  {kSeparator, {33107, "Part Bounding Box Region"}, {33106, "Stock Bounding Box Region"}});
}
