import { readFile } from "node:fs/promises";
import { createSaver } from "../storage/createSaver";
import { digestOf } from "./digestOf";

const FORMAT = 1;
const CONTENT = ',"content":';

export function toStored(content: unknown): string {
  const text = JSON.stringify(content);
  return `{"format":${FORMAT},"digest":"${digestOf(text)}"${CONTENT}${text}}`;
}

/** Reads a file of the code map. A damaged or outdated file counts as missing, since the map can be built again. */
export async function readStored<Content>(path: string): Promise<Content | undefined> {
  try {
    const text = await readFile(path, "utf8");
    const { format, digest, content } = JSON.parse(text);
    if (digest !== digestOf(text.slice(text.indexOf(CONTENT) + CONTENT.length, -1))) return undefined;
    return format === FORMAT && content && typeof content === "object" ? content : undefined;
  } catch {
    return undefined;
  }
}

interface StoredFile<Content> {
  content: Content;
  save(): Promise<void>;
}

export async function openStored<Content extends object>(path: string, empty: Content) {
  const file: StoredFile<Content> = {
    content: { ...empty, ...(await readStored<Content>(path)) },
    save: createSaver(path, () => toStored(file.content)),
  };
  return file;
}
