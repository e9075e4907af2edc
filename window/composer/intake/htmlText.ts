const BLOCKS =
  "address, article, aside, blockquote, dd, div, dt, figure, footer, h1, h2, h3, h4, h5, h6, header, li, p, pre, section, tr";

/** Stands between blocks: however many end and begin in one place, it's one new line. */
const BREAK = "\u{E000}";

/** The words of copied HTML, in their lines. Nothing in it is loaded or run. */
export function htmlText(html: string): string {
  const page = new DOMParser().parseFromString(html, "text/html");
  for (const unseen of page.querySelectorAll("head, script, style, template")) unseen.remove();
  const texts = page.createTreeWalker(page.body, NodeFilter.SHOW_TEXT);
  while (texts.nextNode()) {
    const text = texts.currentNode as Text;
    if (!text.parentElement?.closest("pre")) text.data = text.data.replace(/\s+/g, " ");
  }
  for (const line of page.querySelectorAll("br")) line.replaceWith("\n");
  for (const cell of page.querySelectorAll("td + td, th + th, th + td")) cell.prepend("\t");
  for (const block of page.querySelectorAll(BLOCKS)) {
    block.before(BREAK);
    block.after(BREAK);
  }
  return page.body.textContent.replace(/(?: ?\u{E000})+(?: (?! ))?/gu, "\n").trim();
}
