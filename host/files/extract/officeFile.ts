import { strFromU8, unzipSync } from "fflate";
import { SaxesParser } from "saxes";

/**
 * An office document is a ZIP archive of files, which are called parts. A document with a larger part than this is
 * refused. Real documents have no such part, and a forged one could fill the memory.
 */
const LARGEST_PART = 100 * 1024 * 1024;

export interface OfficeFile {
  names: string[];
  /** returns an empty text if the document has no such part */
  part(name: string): string;
}

export function openOfficeFile(bytes: Uint8Array): OfficeFile {
  const names: string[] = [];
  unzipSync(bytes, {
    filter: ({ name }) => {
      names.push(name);
      return false;
    },
  });
  return {
    names,
    part: (wanted) => {
      const found = unzipSync(bytes, {
        filter: ({ name, originalSize }) => {
          if (name !== wanted) return false;
          if (originalSize < LARGEST_PART) return true;
          throw new Error(`The document is too large: ${name} alone takes ${originalSize} bytes.`);
        },
      });
      return found[wanted] ? strFromU8(found[wanted]) : "";
    },
  };
}

type Attributes = Record<string, string>;

interface XmlReader {
  open?(name: string, attributes: Attributes): void;
  close?(name: string): void;
  text?(text: string): void;
}

/**
 * Reads the XML of a part, and calls `open`, `close` and `text` for what it contains. The names of elements
 * come without their prefix, since each document can choose its own prefixes. The names of attributes keep
 * it. `Fallback` elements are skipped, since they only repeat content for older programs.
 */
export function readXml(xml: string, { open, close, text }: XmlReader): void {
  if (!xml) return;
  const local = (name: string) => name.slice(name.indexOf(":") + 1);
  const parser = new SaxesParser();
  let repeated = 0;
  parser.on("opentag", ({ name, attributes }) => {
    if (local(name) === "Fallback") repeated++;
    if (!repeated) open?.(local(name), attributes as Attributes);
  });
  parser.on("closetag", ({ name }) => {
    if (!repeated) close?.(local(name));
    if (local(name) === "Fallback") repeated--;
  });
  parser.on("text", (content) => {
    if (!repeated) text?.(content);
  });
  parser.write(xml).close();
}

/**
 * A part can refer to other parts, as a slide does to its notes. Its XML contains only their ids. The
 * returned map leads from these ids to the names of the parts.
 */
export function readRelations(file: OfficeFile, part: string): Map<string, string> {
  const at = part.lastIndexOf("/") + 1;
  const folder = part.slice(0, at);
  const targets = new Map<string, string>();
  readXml(file.part(`${folder}_rels/${part.slice(at)}.rels`), {
    open: (name, { Id, Target, TargetMode }) => {
      if (name !== "Relationship" || TargetMode === "External") return;
      const path = Target.startsWith("/") ? Target : `/${folder}${Target}`;
      targets.set(Id, new URL(path, "file:///").pathname.slice(1));
    },
  });
  return targets;
}

/** Returns a warning that says how many pictures and charts are missing from the text, if there are any. */
export function countPictures({ names }: OfficeFile): string[] {
  const count = names.filter((name) => /\/(media\/[^/]+|charts\/chart[^/]*\.xml)$/.test(name)).length;
  if (count === 0) return [];
  return [
    `The document also holds ${count === 1 ? "a picture" : `${count} pictures`}, not part of this text.`,
  ];
}
