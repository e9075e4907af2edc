import { readFile } from "node:fs/promises";
import { createSaver } from "../storage/createSaver";

const FORMAT = 1;

export const toStored = (content: unknown): string => JSON.stringify({ format: FORMAT, content });

/** All of a map can be made again, so a damaged or older file counts as absent. */
export async function readStored<Content>(path: string): Promise<Content | undefined> {
  try {
    const { format, content } = JSON.parse(await readFile(path, "utf8"));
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
