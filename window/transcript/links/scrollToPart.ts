/** What a heading is called in links, as on the sites that show such files. */
const slugOf = (heading: string): string =>
  heading
    .trim()
    .toLowerCase()
    .replace(/[^\p{L}\p{M}\p{N}\p{Pc}\- ]/gu, "")
    .replaceAll(" ", "-");

/** The note, or the heading, that has this name in links. */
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

/** Shows the part that a link means: a note, or what stands under a heading, in its text or its whole reply. */
export function scrollToPart(link: HTMLElement, name: string): void {
  const reply = "[data-component=ResponseContentDisplay]";
  const part = findPart(link.closest(".markdown-content"), name) ?? findPart(link.closest(reply), name);
  part?.scrollIntoView({ block: part.dataset.part ? "center" : "start" });
}
