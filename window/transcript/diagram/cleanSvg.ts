import DOMPurify from "dompurify";

/**
 * Drawings are built from a model's words: without scripts, unsafe links and rules for the whole page, and
 * without anything that loads from elsewhere.
 */
export function cleanSvg(svg: string): string {
  const purifier = DOMPurify();
  purifier.addHook("uponSanitizeAttribute", (element, attribute) => {
    const { attrName, attrValue } = attribute;
    const loads = /(^|:)href$/.test(attrName)
      ? element.localName !== "a" && !/^(#|data:)/.test(attrValue)
      : NAMES_AN_ADDRESS.test(attrValue);
    if (loads) attribute.keepAttr = false;
  });
  return purifier.sanitize(svg, { USE_PROFILES: { svg: true, svgFilters: true }, FORBID_TAGS: ["style"] });
}

/** Finds styles that may load something. A backslash counts, since escapes can spell any word. */
const NAMES_AN_ADDRESS = /url\((?!["']?#)|image-set|\\/i;
