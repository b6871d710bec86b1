/*
 * Holds one string of CSS rules that gives HTML elements their display types, spacing, fonts and
 * colours. It begins with the display types, goes on to body and text, then turns HTML attributes
 * such as align, clear and size into CSS, and ends with tables. Many results hang on the weight of
 * a selector or on the order of rules of equal weight, so a rule can't be moved or given another
 * selector without a look at its neighbours. The header must be included here: a constant at
 * namespace scope is local to its file unless it was declared extern before.
 */
#include "helpview/style_sheet.h"

// A tag with an attribute outweighs the bare tag: hr[width] keeps its auto side margins although
// the plain hr rule comes later, and img[height] lifts the limit of 100%. Where weights are equal
// the later rule holds, so table[border="0"] must follow table[border], and hr[align="left"] must
// follow hr[width]. Sizes in em multiply when elements are nested: code inside pre gets 0.95 times
// 0.95, about 0.9 of the size around it. A closing bracket directly followed by a double quote
// would end the raw string, so the rules must not contain that pair.
const char *const default_style_sheet = R"(
html, address, article, aside, blockquote, body, center, dd, details, dir, div, dl, dt, fieldset, figure, figcaption,
footer, form, h1, h2, h3, h4, h5, h6, header, hr, main, menu, nav, ol, p, pre, section, ul { display: block }
head, title, meta, link, base, style, script, template { display: none }
li { display: list-item }
table { display: table }
tr { display: table-row }
thead { display: table-header-group }
tbody { display: table-row-group }
tfoot { display: table-footer-group }
col { display: table-column }
colgroup { display: table-column-group }
td, th { display: table-cell }
caption { display: table-caption }
img, button, input, select, textarea, br { display: inline-block }

body { margin: 12px 20px 28px 20px; color: #20262d; background-color: #ffffff; line-height: 1.4 }
h1, h2, h3, h4, h5, h6 { font-weight: bold; line-height: 1.25; color: #1f4a75 }
h1 { font-size: 1.75em; margin: 0.5em 0 }
h2 { font-size: 1.35em; margin: 1em 0 0.5em 0 }
h3 { font-size: 1.15em; margin: 1em 0 0.5em 0 }
h4, h5, h6 { font-size: 1em; margin: 1em 0 0.4em 0 }
p, dl { margin: 0.7em 0 }
blockquote { margin: 0.7em 2em }
dd { margin-left: 2em }
dt { font-weight: bold }
ul, ol, menu, dir { margin: 0.7em 0; padding-left: 2.2em }
ul ul, ul ol, ol ul, ol ol { margin: 0 }
ul, menu, dir { list-style-type: disc }
ul ul, ol ul { list-style-type: circle }
ol { list-style-type: decimal }
li { margin: 0.15em 0 }

a:link { color: #1b5fa8; text-decoration: underline; cursor: pointer }
a:link:hover { color: #c0631a }
b, strong { font-weight: bold }
i, em, cite, var, dfn, address { font-style: italic }
u, ins { text-decoration: underline }
s, strike, del { text-decoration: line-through }
big { font-size: 1.2em }
small { font-size: 0.85em }
sub { font-size: 0.75em; position: relative; top: 0.3em }
sup { font-size: 0.75em; position: relative; top: -0.45em }
pre, code, kbd, samp, tt { font-family: monospace; font-size: 0.95em }
pre { white-space: pre; margin: 0.7em 0; padding: 8px 10px; background-color: #f1f4f7; border: 1px solid #d5dce3 }
kbd { padding: 0 4px; border: 1px solid #b6c0ca; border-radius: 3px; background-color: #f6f8fa }
center, [align="center"] { text-align: center }
[align="left"] { text-align: left }
[align="right"] { text-align: right }
[align="justify"] { text-align: justify }
table[align] { text-align: left }
img[align="left"], table[align="left"] { float: left }
img[align="right"], table[align="right"] { float: right }
img[align="middle"] { vertical-align: middle }
img[align="top"] { vertical-align: top }
img { max-width: 100% }
img[height] { max-width: none }
br[clear="left"] { clear: left }
br[clear="right"] { clear: right }
br[clear="all"], br[clear="both"] { clear: both }
[numbers="lower-alpha"] { list-style-type: lower-alpha }
[numbers="upper-alpha"] { list-style-type: upper-alpha }
[numbers="lower-roman"] { list-style-type: lower-roman }
[numbers="upper-roman"] { list-style-type: upper-roman }
ul[type="disc"], li[type="disc"] { list-style-type: disc }
ul[type="circle"], li[type="circle"] { list-style-type: circle }
ul[type="square"], li[type="square"] { list-style-type: square }
font[size="1"], font[size="-2"] { font-size: 0.7em !important }
font[size="2"], font[size="-1"] { font-size: 0.85em !important }
font[size="3"], font[size="+0"] { font-size: 1em !important }
font[size="4"], font[size="+1"] { font-size: 1.2em !important }
font[size="5"], font[size="+2"] { font-size: 1.5em !important }
font[size="6"], font[size="+3"] { font-size: 1.9em !important }
font[size="7"], font[size="+4"] { font-size: 2.5em !important }
hr[width] { margin-left: auto; margin-right: auto }
hr[align="left"] { margin-left: 0 }
hr[align="right"] { margin-right: 0 }
nobr, td[nowrap], th[nowrap] { white-space: nowrap }
hr { border-top: 1px solid #b6c0ca; margin: 1em 0 }

table { border-collapse: separate; border-spacing: 2px; margin: 0.7em 0 }
td, th { padding: 3px 8px; text-align: left; vertical-align: middle }
th, caption { font-weight: bold }
caption { text-align: center }
table[border] { border-collapse: collapse; border: 1px solid #b6c0ca }
table[border] td, table[border] th { border: 1px solid #b6c0ca }
table[border] th { background-color: #e8eef4 }
table[border="0"], table[border="0"] td, table[border="0"] th { border: 0 }
)";
