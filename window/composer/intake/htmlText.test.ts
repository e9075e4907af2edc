// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { htmlText } from "./htmlText";

// Pairs of HTML and expected text. In the table, the empty cell still counts, so "4" keeps its tab
// and its column. A `div` with only a `br` gives one empty line, not two.
it.each([
  [
    "<meta charset='utf-8'><p>One\n  <b>bold</b> line</p>\n<p>a &lt; b</p><script>x()</script>",
    "One bold line\na < b",
  ],
  ["<ul>\n <li>a</li>\n <li>b<br>c</li></ul>", "a\nb\nc"],
  ["<table><tr><td>1</td><td><p>2</p></td></tr>\n<tr><td></td> <td> 4 </td></tr></table>", "1\t2\n\t4"],
  ["<div>a</div><div><br></div> <div>b</div>", "a\n\nb"],
  ['<div style="white-space: pre"><div>  if x:</div><div>    y()</div></div>', "  if x:\n    y()"],
  ["<p>if x:</p><p>&nbsp;&nbsp;y()</p>", "if x:\n  y()"],
  ["<pre>if x:\n    return 1\n\nend</pre>", "if x:\n    return 1\n\nend"],
  ["", ""],
])("reads %j as its lines", (html, text) => expect(htmlText(html)).toBe(text));
