import type { DocumentText } from "./document";
import { countPictures, openOfficeFile, readXml } from "./officeFile";

/**
 * The text of a Word document, with a line for each paragraph and each row of a table. Comments and tracked changes
 * follow the paragraph that they belong to, so the text itself reads as if all changes were accepted.
 */
export function readDocx(bytes: Uint8Array): DocumentText {
  const file = openOfficeFile(bytes);
  const partsOf = (kind: string) =>
    file.names
      // The name of a part can contain a number, such as "header1.xml".
      .filter((name) => new RegExp(`^word/${kind}\\d*\\.xml$`).test(name))
      .map(file.part);
  const styles = new Map(partsOf("styles").flatMap(readStyleNames));
  const comments = new Map(partsOf("comments").flatMap(readComments));
  const linesOf = (kind: string) => partsOf(kind).flatMap((xml) => readLines(xml, styles, comments));
  const further = ["diagrams/data", "footnotes", "endnotes"].map((kind) =>
    linesOf(kind).filter((line) => line.trim()),
  );
  // Repeated lines are left out: a document often has several headers with the same text.
  const margins = Object.entries({ Header: "header", Footer: "footer" }).flatMap(([name, kind]) => {
    const lines = new Set(linesOf(kind).filter((line) => line.trim()));
    return lines.size > 0 ? [[`[${name}]`, ...lines]] : [];
  });
  const parts = [linesOf("document"), ...further.filter((some) => some.length > 0), ...margins];
  const lines = parts.flatMap((some) => ["", ...some]);
  return { text: tidy(lines), warnings: countPictures(file) };
}

/** The characters before the number of a footnote or endnote, as in `[^2]` and `[^end-2]`. */
const NOTE_MARKS: Record<string, string | undefined> = { footnote: "^", endnote: "^end-" };

/** The elements around text that was changed while Word tracked changes. */
const CHANGES: Record<string, string | undefined> = {
  ins: "Inserted",
  del: "Deleted",
  moveFrom: "Moved away",
  moveTo: "Moved here",
};

/** A paragraph, table cell, table row or note that is being read. */
interface Holder {
  text: string;
  /** the finished lines inside it; those of a paragraph are its text boxes, comments and tracked changes */
  lines: string[];
}

/**
 * The ids and names of the document's styles. The ids depend on the language of the program that wrote the document
 * ("berschrift1" in German), but the names of built-in styles are always English ("heading 1").
 */
function readStyleNames(xml: string): [id: string, name: string][] {
  const styles: [string, string][] = [];
  let id = "";
  readXml(xml, {
    open: (name, attributes) => {
      if (name === "style") id = attributes["w:styleId"];
      else if (name === "name") styles.push([id, attributes["w:val"]]);
    },
  });
  return styles;
}

function readComments(xml: string): [id: string, line: string][] {
  const comments: [string, string][] = [];
  let id = "";
  let text = "";
  let isText = false;
  readXml(xml, {
    open: (name, attributes) => {
      if (name === "comment") {
        id = attributes["w:id"];
        text = `[Comment by ${attributes["w:author"] || "somebody"}:`;
      } else if (name === "p") text += " ";
      else if (name === "t") isText = true;
    },
    close: (name) => {
      if (name === "t") isText = false;
      else if (name === "comment") comments.push([id, `${text}]`]);
    },
    text: (more) => {
      if (isText) text += more;
    },
  });
  return comments;
}

function readLines(xml: string, styles: Map<string, string>, comments: Map<string, string>): string[] {
  const root: Holder = { text: "", lines: [] };
  const open = [root];
  const top = () => open[open.length - 1];
  let isText = false;
  let isDeletedText = false;
  let change: { kind: string; author: string; text: string } | undefined;
  const endChange = () => {
    if (change?.text.trim())
      top().lines.push(`[${CHANGES[change.kind]} by ${change.author}: ${change.text}]`);
    change = undefined;
  };
  const markOf = (name: string, id: string) => `[${NOTE_MARKS[name]}${id}]`;

  readXml(xml, {
    open: (name, attributes) => {
      const value = attributes["w:val"];
      if (name === "t") isText = true;
      else if (name === "delText") isDeletedText = true;
      else if (name in CHANGES) {
        endChange();
        change = { kind: name, author: attributes["w:author"] || "somebody", text: "" };
      } else if (name === "commentReference") {
        const id = attributes["w:id"];
        top().lines.push(comments.get(id) ?? "");
        // A forged document could refer to a long comment many times.
        comments.delete(id);
      }
      // A `tab` with a value defines a tab stop. It isn't a character of the text.
      else if (name === "tab" && !value) top().text += "\t";
      else if (name === "br" || name === "cr") top().text += "\n";
      else if (name === "noBreakHyphen") top().text += "-";
      else if (name === "p" || name === "tr" || name === "tc") open.push({ text: "", lines: [] });
      else if (name in NOTE_MARKS) open.push({ text: markOf(name, attributes["w:id"]), lines: [] });
      else if (name === "footnoteReference" || name === "endnoteReference")
        top().text += markOf(name.replace("Reference", ""), attributes["w:id"]);
      else if (name === "pStyle") {
        const level = (styles.get(value) ?? value)?.match(/^heading ?([1-6])$/i)?.[1];
        if (level) top().text = `${"#".repeat(Number(level))} `;
      }
    },
    close: (name) => {
      if (name === "t") isText = false;
      else if (name === "delText") isDeletedText = false;
      else if (name in CHANGES) endChange();
      const isNote = name in NOTE_MARKS;
      if (!isNote && name !== "p" && name !== "tr" && name !== "tc") return;
      const { text, lines } = open.pop() ?? root;
      const filled = lines.filter((line) => line.trim());
      if (name === "p") top().lines.push(text, ...filled);
      else if (name === "tc") top().lines.push(filled.join(" "));
      else if (name === "tr") top().lines.push(lines.join(" | "));
      // Empty notes are left out: Word stores the line that separates text and notes as an empty note.
      else if (filled.length > 0) top().lines.push(`${text}: ${filled.join(" ").trim()}`);
    },
    text: (text) => {
      if (isText && change?.kind !== "moveFrom") top().text += text;
      if (change && (isText || isDeletedText)) change.text += text;
    },
  });
  return root.lines;
}

const tidy = (lines: string[]) =>
  lines
    .join("\n")
    .replace(/\n{3,}/g, "\n\n")
    .trim();
