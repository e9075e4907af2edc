import type { FileMentionContext } from "../../../contract";

/**
 * A message mentions files by their names alone. On sending, a block with their paths is added behind the
 * text for the model; the transcript reads the paths from there.
 */
const FILE_MENTION_CONTEXT_HEADER = "\n\n---\n[File Mention Context]";

const ADVICE =
  "The user referenced these paths. Read a file's contents with the Read tool (use offset/limit to read large files in chunks); list a folder with the Glob tool. Only read what is relevant to the request.";
/** For a model without tools. The contents of the mentioned files are sent with the message. */
const ADVICE_WITHOUT_TOOLS =
  "The user referenced these paths. The contents of the files are in <FILE_CONTENTS>.";

const ENTITIES: readonly [character: string, entity: string][] = [
  ["&", "&amp;"],
  ["<", "&lt;"],
  [">", "&gt;"],
  ['"', "&quot;"],
];
const escapeAttribute = (text: string): string =>
  ENTITIES.reduce((escaped, [character, entity]) => escaped.replaceAll(character, entity), text);
const unescapeAttribute = (text: string): string =>
  ENTITIES.reduceRight((plain, [character, entity]) => plain.replaceAll(entity, character), text);

function mentionElement({ kind, path, relativePath, expandedPaths = [] }: FileMentionContext): string {
  const shown = escapeAttribute((relativePath || path).replaceAll("\\", "/"));
  const files = kind === "folder" && expandedPaths.length > 0 ? ` files="${expandedPaths.length}"` : "";
  return `<mentioned_${kind} path="${shown}"${files} />`;
}

export function buildFileMentionContext(contexts: readonly FileMentionContext[], hasTools = true): string {
  const advice = hasTools ? ADVICE : ADVICE_WITHOUT_TOOLS;
  return contexts.length === 0
    ? ""
    : [FILE_MENTION_CONTEXT_HEADER, advice, ...contexts.map(mentionElement)].join("\n");
}

/** The path behind each mention, by the mention's kind and name. */
export type MentionPathMap = Readonly<Record<string, string>>;

export const mentionPathKey = (kind: "file" | "folder", name: string): string => `${kind}:${name}`;

/** The last segment of a path with forward slashes. */
export const slashBaseName = (path: string): string => path.replace(/\/$/, "").split("/").at(-1) || path;

const MENTION_ELEMENT = /<mentioned_(file|folder)\b[^>]*?\bpath="([^"]*)"[^>]*>?/g;

export function parseFileMentionContextBlock(text: string): MentionPathMap {
  const header = text.indexOf(FILE_MENTION_CONTEXT_HEADER);
  if (header < 0) return {};
  const start = header + FILE_MENTION_CONTEXT_HEADER.length;
  const end = text.indexOf("\n\n---\n[", start);
  const block = text.slice(start, end < 0 ? undefined : end);
  const paths: Record<string, string> = {};
  for (const [, kind, value] of block.matchAll(MENTION_ELEMENT)) {
    const path = unescapeAttribute(value);
    paths[mentionPathKey(kind as "file" | "folder", slashBaseName(path))] ??= path;
  }
  return paths;
}

/** The block with the paths of these mentions only. */
export function keepMentionedPaths(
  block: string,
  mentions: readonly { kind: "file" | "folder"; displayName: string }[],
): string {
  const paths = parseFileMentionContextBlock(block);
  const meant = mentions.map(
    ({ kind, displayName }) => paths[mentionPathKey(kind, displayName)] ?? displayName.replace(/^\.\//, ""),
  );
  const elements = [...block.matchAll(MENTION_ELEMENT)]
    .filter(([, , path]) => meant.includes(unescapeAttribute(path)))
    .map(([element]) => element);
  const [headerAndAdvice] = block.split("\n<mentioned_");
  return elements.length === 0 ? "" : [headerAndAdvice, ...elements].join("\n");
}

const SELECTED_FILES_HEADER = "\n\n---\n[Selected Files]";

const SELECTED_FILES_NOTE =
  "The user selected these files for this message, and sent their contents along with it. Read those that you no longer see.";

/** The block that lists the files whose contents are sent with the message. */
export const buildSelectedFilesContext = (paths: readonly string[]): string =>
  paths.length === 0
    ? ""
    : [
        SELECTED_FILES_HEADER,
        SELECTED_FILES_NOTE,
        ...paths.map((path) => `<selected_file path="${escapeAttribute(path)}" />`),
      ].join("\n");

export function parseSelectedFilesContext(text: string): string[] {
  const header = text.indexOf(SELECTED_FILES_HEADER);
  if (header < 0) return [];
  return [...text.slice(header).matchAll(/^<selected_file path="([^"]*)" \/>$/gm)].map(([, path]) =>
    unescapeAttribute(path),
  );
}
