import type { ClipboardEvent } from "react";

const KEPT =
  /^(?:A|BLOCKQUOTE|BR|CODE|DEL|EM|H\d|HR|IMG|INPUT|LI|OL|P|PRE|STRONG|SUB|SUP|TABLE|TBODY|TD|TH|THEAD|TR|UL)$/;
const KEPT_ATTRIBUTES = /^(?:alt|checked|colspan|height|href|rowspan|src|start|type|width)$/;
/** If only a part of one of these is selected, its text is copied without it. */
const TEXT_BLOCKS = /^(?:BLOCKQUOTE|DIV|H\d|LI|P|TD|TH)$/;

/** Copies the selected text together with its structure. */
export function copyStructure(event: ClipboardEvent): void {
  const selection = getSelection();
  if (event.defaultPrevented || !selection || selection.isCollapsed) return;
  const html = structureIn(selection.getRangeAt(0));
  if (html === undefined) return;
  event.clipboardData.setData("text/html", html);
  // As the browser does, since a shell or a compiler wouldn't understand a space that doesn't break.
  event.clipboardData.setData("text/plain", selection.toString().replaceAll("\u00a0", " "));
  event.preventDefault();
}

/** The HTML of the texts that a reply shows, without what is folded. */
export function structureOfReply(reply: Element): string {
  const shown = [...reply.querySelectorAll("[data-reply-text]")].filter((text) => text.checkVisibility());
  return shown
    .map((text) => {
      const range = document.createRange();
      range.selectNodeContents(text);
      return structureIn(range) ?? "";
    })
    .join("");
}

/**
 * The HTML of a part of the page with its headings, lists, tables and links. The browser would also copy the colours and
 * fonts of this window, and a letter would arrive in a mail as light grey on black.
 */
function structureIn(range: Range): string | undefined {
  const common = range.commonAncestorContainer;
  const element = common instanceof Element ? common : common.parentElement;
  const whole = element?.matches("tr, thead, tbody") ? element.closest("table") : element;
  // In a page of its own, the copied pictures aren't loaded again.
  const page = document.implementation.createHTMLDocument();
  const copy = whole && copyOf(whole, range, page);
  if (!copy) return undefined;
  page.body.append(...(TEXT_BLOCKS.test(copy.nodeName) ? copy.childNodes : [copy]));
  // Each line of code is an element of its own.
  for (const line of page.querySelectorAll("pre + pre")) {
    const before = line.previousElementSibling as Element;
    before.append(before.textContent.endsWith("\n") ? "" : "\n", ...line.childNodes);
    line.remove();
  }
  return page.body.innerHTML;
}

/** Copies what lies in the range. Returns undefined if that is nothing, or can't be selected. */
function copyOf(node: Node, range: Range, page: Document): Node | undefined {
  if (!range.intersectsNode(node)) return undefined;
  if (node instanceof Text) {
    const end = node === range.endContainer ? range.endOffset : undefined;
    return page.createTextNode(node.data.slice(node === range.startContainer ? range.startOffset : 0, end));
  }
  if (!(node instanceof HTMLElement)) return undefined;
  const { display, userSelect } = getComputedStyle(node);
  if (display === "none" || userSelect === "none") return undefined;
  const { source } = node.dataset;
  // A drawing would be lost in other programs, so its source is copied.
  if (source) return Object.assign(page.createElement("pre"), { textContent: source });
  const parts = [...node.childNodes].flatMap((child) => copyOf(child, range, page) ?? []);
  const isKept = KEPT.test(node.tagName);
  if (!isKept && parts.length === 1 && /^(?:DIV|PRE)$/.test(parts[0].nodeName)) return parts[0];
  const isInLine = /^(?:inline|contents)/.test(display);
  const copy =
    isKept || !isInLine ? page.createElement(isKept ? node.tagName : "div") : page.createDocumentFragment();
  copy.append(...parts);
  if (!isKept || !(copy instanceof HTMLElement)) return copy;
  for (const { name, value } of node.attributes)
    if (KEPT_ATTRIBUTES.test(name) && value !== "#") copy.setAttribute(name, value);
  copy.style.textAlign = node.style.textAlign;
  if (copy instanceof HTMLTableElement) copy.border = "1";
  return copy;
}
