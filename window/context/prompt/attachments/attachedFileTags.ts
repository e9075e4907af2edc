import { escapeMarkupAttribute, isMediaCopy } from "../../../../contract";

/** Builds the tags that represent attached files in a prompt. */

const attribute = (name: string, value: string | number): string =>
  ` ${name}="${escapeMarkupAttribute(String(value))}"`;
const COPY_NOTE = "This is a copy. To change the user's own file, find it or ask where it is.";
const pathAttribute = (path: string): string =>
  attribute("path", path) + (isMediaCopy(`/${path}`) ? attribute("note", COPY_NOTE) : "");
const nameAttribute = (name: string | undefined): string => attribute("name", name?.trim() || "attachment");

/** The beginning of the tag, without its closing bracket. The model reads the file itself from the path. */
export const attachedFileStart = (
  name: string | undefined,
  path: string,
  size: number | string,
  sourcePath?: string,
): string =>
  `<attached_file${nameAttribute(name)}${pathAttribute(path)}${sourcePath?.trim() ? attribute("source-path", sourcePath) : ""}${attribute("size", size)}`;

export const attachedFileRefTag = (...tag: Parameters<typeof attachedFileStart>): string =>
  `${attachedFileStart(...tag)} />`;

/** A tag with the file's whole text, and its path if there is one. */
export const inlineAttachedFileText = (name: string | undefined, text: string, path?: string): string =>
  `<attached_file${nameAttribute(name)}${path ? pathAttribute(path) : ""}>\n${text}\n</attached_file>`;
