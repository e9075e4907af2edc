/*
 * Follows the presentation's list of slides through its relations to each slide, and from there
 * through the slide's own relations to its diagrams and notes. One paragraph reader serves them
 * all, narrowed to body boxes for the notes. The loop over the slides stops early once enough text
 * is collected.
 */
import { type DocumentText, MOST_CHARACTERS } from "./document";
import { countPictures, type OfficeFile, openOfficeFile, readRelations, readXml } from "./officeFile";

const PRESENTATION = "ppt/presentation.xml";

/** The text of a presentation with the speaker's notes, in the order of the slides. */
export function readPptx(bytes: Uint8Array): DocumentText {
  const file = openOfficeFile(bytes);
  const targets = readRelations(file, PRESENTATION);
  const slides: string[] = [];
  readXml(file.part(PRESENTATION), {
    open: (name, attributes) => {
      // A slide without a known target still takes a place in the list, so the numbers of later
      // slides stay right.
      if (name === "sldId") slides.push(targets.get(attributes["r:id"] ?? "") ?? "");
    },
  });
  const texts: string[] = [];
  let length = 0;
  for (const [place, slide] of slides.entries()) {
    const related = [...readRelations(file, slide).values()];
    const diagrams = related.filter((part) => part.includes("/diagrams/data"));
    const shown = [slide, ...diagrams].map((part) => readParagraphs(file, part)).filter(Boolean);
    const notes = related.find((part) => part.includes("/notesSlides/"));
    const spoken = notes ? readParagraphs(file, notes, "body") : "";
    texts.push(`[Slide ${place + 1}]\n${shown.join("\n")}${spoken && `\nNotes: ${spoken}`}`);
    length += texts[place].length;
    // The check comes after the slide was added, so the text ends up longer than the limit. That
    // is how `cut` in `readDocument` notices that it must shorten the text and warn.
    if (length > MOST_CHARACTERS) break;
  }
  const hasComments = file.names.some((name) => name.startsWith("ppt/comments/"));
  const warnings = hasComments ? ["The slides also have comments, not part of this text."] : [];
  return { text: texts.join("\n\n"), warnings: [...warnings, ...countPictures(file)] };
}

/** The text of a slide or its notes. With `only`, just the text boxes of this type are read. */
function readParagraphs(file: OfficeFile, part: string, only?: string): string {
  const lines: string[] = [];
  let line = "";
  let isText = false;
  let isWanted = !only;
  readXml(file.part(part), {
    open: (name, { type }) => {
      // Each shape starts afresh. With `only`, its text counts only after a `ph` of the right
      // type, so a slide number on a notes page is skipped.
      if (name === "sp") isWanted = !only;
      else if (name === "ph" && only) isWanted = type === only;
      else if (name === "p") line = "";
      else if (name === "t") isText = isWanted;
      else if (name === "br") line += "\n";
    },
    close: (name) => {
      if (name === "t") isText = false;
      if (name === "p" && line.trim()) lines.push(line);
      if (name === "p") line = "";
    },
    text: (text) => {
      if (isText) line += text;
    },
  });
  return lines.join("\n");
}
