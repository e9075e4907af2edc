/** The HTML that the highlighter writes: only text, and spans with nothing but classes. */
const PLAIN_HIGHLIGHTING = /^(?:[^<]|<span class="[\w -]*">|<\/span>)*$/;

export function sanitizeHighlightedHtml(html: string): string {
  if (PLAIN_HIGHLIGHTING.test(html)) return html;
  const page = new DOMParser().parseFromString(`<div id="__s">${html}</div>`, "text/html");
  const wrapper = page.getElementById("__s");
  for (const script of wrapper?.querySelectorAll("script") ?? []) script.remove();
  for (const element of wrapper?.querySelectorAll("*") ?? [])
    for (const { name, value } of [...element.attributes])
      if (canRun(name, value)) element.removeAttribute(name);
  return wrapper?.innerHTML ?? "";
}

function canRun(name: string, value: string): boolean {
  const lower = name.toLowerCase();
  if (lower.startsWith("on") || lower === "srcdoc") return true;
  // biome-ignore lint/suspicious/noControlCharactersInRegex: browsers skip them within a scheme
  return lower === "href" && /^javascript:/i.test(value.replace(/[\u0000-\u0020]/g, ""));
}
