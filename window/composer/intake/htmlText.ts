const BLOCKS =
  "address, article, aside, blockquote, dd, div, dt, figure, footer, h1, h2, h3, h4, h5, h6, header, hr, li, p, pre, section, tr";

/** Elements that keep their blanks, such as code copied from an editor. */
const KEEPS_BLANKS = 'pre, textarea, [style*="white-space: pre"], [style*="white-space:pre"]';

/** Marks the edge of a block. Several marks in a row make only one line break. */
const BREAK = "\u{E000}";
/** Marks a blank to be kept. All other blanks at the ends of lines are removed. */
const BLANK = "\u{A0}";

/** Converts copied HTML to plain text with line breaks. Nothing in the HTML is loaded or run. */
export function htmlText(html: string): string {
  const page = new DOMParser().parseFromString(html, "text/html");
  for (const unseen of page.querySelectorAll("head, script, style, template, noscript")) unseen.remove();
  const texts = page.createTreeWalker(page.body, NodeFilter.SHOW_TEXT);
  while (texts.nextNode()) {
    const text = texts.currentNode as Text;
    text.data = text.parentElement?.closest(KEEPS_BLANKS)
      ? text.data.replaceAll(" ", BLANK)
      : text.data.replace(/[ \t\r\n\f]+/g, " ");
  }
  for (const line of page.querySelectorAll("br")) line.replaceWith("\n");
  for (const block of page.querySelectorAll(BLOCKS)) {
    block.before(BREAK);
    block.after(BREAK);
  }
  // Inner cells come first, since a cell can contain another table.
  for (const cell of [...page.querySelectorAll("td, th")].reverse())
    cell.textContent =
      (cell.previousElementSibling ? "\t" : "") +
      cell.textContent.replace(/^[ \u{E000}]+|[ \u{E000}]+$/gu, "");
  return page.body.textContent
    .replace(/ *([\n\u{E000}]) */gu, "$1")
    .replace(/\n?\u{E000}+/gu, "\n")
    .replace(/^[ \n]+|[ \n]+$/g, "")
    .replaceAll(BLANK, " ");
}
