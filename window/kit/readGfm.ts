import { gfmFromMarkdown } from "mdast-util-gfm";
import { gfm } from "micromark-extension-gfm";

interface Extensions {
  micromarkExtensions?: unknown[];
  fromMarkdownExtensions?: unknown[];
}

let made: Required<Extensions> | undefined;

/** Lets a Markdown view read tables, task lists and the like. The usual plugin also brings all that writes them. */
export function readGfm(this: { data(): object }): void {
  const data: Extensions = this.data();
  // A single "~" strikes nothing out, since "5~10" is a range. The extensions are made once: a view sets its
  // plugins up for every text, and making them takes as long as reading a paragraph.
  made ??= { micromarkExtensions: [gfm({ singleTilde: false })], fromMarkdownExtensions: gfmFromMarkdown() };
  data.micromarkExtensions = [...(data.micromarkExtensions ?? []), ...made.micromarkExtensions];
  data.fromMarkdownExtensions = [...(data.fromMarkdownExtensions ?? []), ...made.fromMarkdownExtensions];
}
