export type DocsLink =
  | { kind: "page"; name: string }
  | { kind: "external"; href: string }
  /** it would run code */
  | { kind: "unsafe" };

/** Where a link of the documentation leads. Pages lie side by side, so a page's address is its bare name. */
export function readDocsLink(target: string): DocsLink {
  const href = target.trim();
  if (/^(javascript|vbscript|data):/i.test(href)) return { kind: "unsafe" };
  if (href === "" || /^[a-z][a-z0-9+.-]*:/i.test(href)) return { kind: "external", href };
  const name = href.replace(/[#?].*$/s, "").replace(/^\.\//, "");
  return /^[\w.-]+\.md$/.test(name) ? { kind: "page", name } : { kind: "external", href };
}
