import DOMPurify from "dompurify";

/**
 * Removes scripts, unsafe links, styles for the whole page and everything that loads from elsewhere: the
 * drawing is made from text that a model wrote.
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

/** Finds styles that may load something. A backslash counts too, since CSS escapes can spell any word. */
const NAMES_AN_ADDRESS = /url\((?!["']?#)|image-set|\\/i;
