export type DocsLink =
  | { kind: "page"; name: string }
  | { kind: "external"; href: string }
  /** the link would run code */
  | { kind: "unsafe" };

/**
 * Finds out where a link in the documentation leads. All pages are in one folder, so their addresses are plain names.
 */
export function readDocsLink(target: string): DocsLink {
  const href = target.trim();
  if (/^(javascript|vbscript|data):/i.test(href)) return { kind: "unsafe" };
  if (href === "" || /^[a-z][a-z0-9+.-]*:/i.test(href)) return { kind: "external", href };
  const name = href.replace(/[#?].*$/s, "").replace(/^\.\//, "");
  return /^[\w.-]+\.md$/.test(name) ? { kind: "page", name } : { kind: "external", href };
}
