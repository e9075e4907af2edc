import { escapeMarkupAttribute } from "../../../../contract";

/** How attached files are named in a prompt. */

const attribute = (name: string, value: string | number): string =>
  ` ${name}="${escapeMarkupAttribute(String(value))}"`;
const nameAttribute = (name: string | undefined): string => attribute("name", name?.trim() || "attachment");

/** The tag without its end; the file itself is read from the path. */
export const attachedFileStart = (
  name: string | undefined,
  path: string,
  size: number | string,
  sourcePath?: string,
): string =>
  `<attached_file${nameAttribute(name)}${attribute("path", path)}${sourcePath?.trim() ? attribute("source-path", sourcePath) : ""}${attribute("size", size)}`;

export const attachedFileRefTag = (...tag: Parameters<typeof attachedFileStart>): string =>
  `${attachedFileStart(...tag)} />`;

/** The whole text, with the path of the file itself where it has one. */
export const inlineAttachedFileText = (name: string | undefined, text: string, path?: string): string =>
  `<attached_file${nameAttribute(name)}${path ? attribute("path", path) : ""}>\n${text}\n</attached_file>`;
