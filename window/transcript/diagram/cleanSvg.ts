import DOMPurify from "dompurify";

/** Drawings are built from a model's words: without scripts, unsafe links and rules for the whole page. */
export const cleanSvg = (svg: string): string =>
  DOMPurify.sanitize(svg, { USE_PROFILES: { svg: true, svgFilters: true }, FORBID_TAGS: ["style"] });
