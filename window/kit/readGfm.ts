import { gfmFromMarkdown } from "mdast-util-gfm";
import { gfm } from "micromark-extension-gfm";
import { readStars } from "./readStars";

interface Extensions {
  micromarkExtensions?: unknown[];
  fromMarkdownExtensions?: unknown[];
}

let made: Required<Extensions> | undefined;

/** Adds tables, task lists and similar syntax. The usual plugin would also load code for writing them. */
export function readGfm(this: { data(): object }): void {
  const data: Extensions = this.data();
  // Text between single "~" isn't struck out, since "5~10" is a range. The extensions are created only once,
  // since views set up their plugins for every text, and creating them takes as long as parsing a paragraph.
  made ??= {
    micromarkExtensions: [gfm({ singleTilde: false }), readStars],
    fromMarkdownExtensions: gfmFromMarkdown(),
  };
  data.micromarkExtensions = [...(data.micromarkExtensions ?? []), ...made.micromarkExtensions];
  data.fromMarkdownExtensions = [...(data.fromMarkdownExtensions ?? []), ...made.fromMarkdownExtensions];
}
