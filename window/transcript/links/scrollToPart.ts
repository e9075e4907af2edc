/** What the heading is called in links, as on the sites that show such files. */
const slugOf = (heading: string): string =>
  heading
    .trim()
    .toLowerCase()
    .replace(/[^\p{L}\p{M}\p{N}\p{Pc}\- ]/gu, "")
    .replaceAll(" ", "-");

/** Shows the part of the text around the link: a note, or what stands under a heading. */
export function scrollToPart(link: HTMLElement, name: string): void {
  const text = link.closest("[data-component=ResponseContentDisplay]") ?? link.closest(".markdown-content");
  const seen = new Map<string, number>();
  for (const part of text?.querySelectorAll<HTMLElement>("[data-part], h1, h2, h3, h4, h5, h6") ?? []) {
    const slug = slugOf(part.textContent ?? "");
    const count = seen.get(slug) ?? 0;
    seen.set(slug, count + 1);
    const names = [part.dataset.part, count > 0 ? `${slug}-${count}` : slug];
    if (!names.includes(name) && !names.includes(name.toLowerCase())) continue;
    part.scrollIntoView({ block: part.dataset.part ? "center" : "start" });
    return;
  }
}
