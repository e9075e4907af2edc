/** The name by which links refer to a heading, made as on code hosting sites. */
const slugOf = (heading: string): string =>
  heading
    .trim()
    .toLowerCase()
    .replace(/[^\p{L}\p{M}\p{N}\p{Pc}\- ]/gu, "")
    .replaceAll(" ", "-");

/** The footnote or heading to which a link with this name leads. */
export function findPart(text: Element | null, name: string): HTMLElement | undefined {
  const seen = new Map<string, number>();
  for (const part of text?.querySelectorAll<HTMLElement>("[data-part], h1, h2, h3, h4, h5, h6") ?? []) {
    if (part.dataset.part === name) return part;
    const slug = slugOf(part.textContent ?? "");
    const count = seen.get(slug) ?? 0;
    seen.set(slug, count + 1);
    if ((count > 0 ? `${slug}-${count}` : slug) === name.toLowerCase()) return part;
  }
  return undefined;
}

/** Scrolls to the footnote or heading that a link names, in the same text or else in the whole reply. */
export function scrollToPart(link: HTMLElement, name: string): void {
  const reply = "[data-component=ResponseContentDisplay]";
  const part = findPart(link.closest(".markdown-content"), name) ?? findPart(link.closest(reply), name);
  part?.scrollIntoView({ block: part.dataset.part ? "center" : "start" });
}
