/*
 * Writes a project's source files and plays the model that names its areas, known by how the
 * system prompt begins.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import type { SeenRequest } from "./provider";

export function writeSources(project: string, files: Record<string, string>): void {
  for (const [path, text] of Object.entries(files)) {
    mkdirSync(dirname(join(project, path)), { recursive: true });
    writeFileSync(join(project, path), text);
  }
}

export const asksForNames = ({ system }: SeenRequest): boolean => system.startsWith("You name the areas");

/** Calls each area "The" and its folder, in a fence and with chatter, as models do. */
export function folderNames({ messages }: SeenRequest): string[] {
  // Takes the last part of the line below each id, so "id: 3" above "src/host" becomes "The host"
  // with id "3".
  const names = [...messages[0].text.matchAll(/^id: (\d+)\n.*?([^/ \n]+)$/gm)].map(([, id, folder]) => ({
    id,
    name: `The ${folder}`,
    description: `All about {${folder}}.`,
  }));
  return [`Here:\n\`\`\`json\n${JSON.stringify(names)}\n\`\`\``];
}
