/*
 * Fills a folder with a tree of tiny source files, one inner folder after another.
 */
import { mkdir, writeFile } from "node:fs/promises";
import { join } from "node:path";

const FOLDERS = 2000;
const FILES_IN_EACH = 50;

/** 100,000 files in 50 packages. */
export async function writeLargeProject(project: string): Promise<void> {
  for (let number = 0; number < FOLDERS; number++) {
    const inner = join(project, `package-${number % 50}`, "src", `feature-${number}`);
    await mkdir(inner, { recursive: true });
    const names = Array.from({ length: FILES_IN_EACH }, (_, file) => join(inner, `component-${file}.ts`));
    // At most 50 files are being written at once, as the next folder waits for these.
    await Promise.all(names.map((name) => writeFile(name, "x")));
  }
}
