import { cp, lstat, mkdir, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { isInside, staysInside } from "../../disk/followLinks";

/** A small programming task with tests. The benchmark lets a model solve many of them, to see how well it programs. */
export interface Exercise {
  folder: string;
  task: string;
  /** the files that the model may change, relative to the folder */
  solution: string[];
  tests: string[];
}

const BUILD_FILES = ["CMakeLists.txt", "Cargo.toml"];
const DOCUMENTS = ["introduction.md", "instructions.md", "instructions.append.md"];

export const isPlainName = (name: string): boolean => /^\w[\w.-]*$/.test(name);

/** Links aren't copied, since a link in a cloned repository can lead anywhere. */
const isNoLink = async (path: string) => !(await lstat(path)).isSymbolicLink();

/**
 * Copies the exercises of one language out of the cloned repository, and returns their names. The clone
 * itself can't be used for the whole run, since the user may replace it with a new one meanwhile.
 */
export async function copyExercises(clone: string, language: string, to: string): Promise<string[]> {
  const practice = join(clone, language, "exercises", "practice");
  if (!(await staysInside(practice, clone))) return [];
  const entries = await readdir(practice, { withFileTypes: true }).catch(() => []);
  const slugs = entries.filter((one) => one.isDirectory() && isPlainName(one.name)).map(({ name }) => name);
  for (const slug of slugs)
    await cp(join(practice, slug), join(to, slug), { recursive: true, filter: isNoLink });
  return slugs.sort();
}

export async function readExercise(folder: string): Promise<Exercise> {
  const { files = {} } = JSON.parse(await readFile(join(folder, ".meta", "config.json"), "utf8")) as {
    files?: { solution?: string[]; test?: string[] };
  };
  const isOwn = (file: string) => isInside(join(folder, file), folder);
  const tests = (files.test ?? []).filter(isOwn);
  const solution = (files.solution ?? []).filter(
    (file) => isOwn(file) && !tests.includes(file) && !BUILD_FILES.includes(basename(file)),
  );
  if (!solution.length) throw new Error("The exercise names no file to solve it in.");
  const texts = await Promise.all(
    DOCUMENTS.map((name) => readFile(join(folder, ".docs", name), "utf8").catch(() => "")),
  );
  return { folder, solution, tests, task: texts.filter(Boolean).join("\n\n") };
}

export async function copySolution({ solution }: Exercise, from: string, to: string): Promise<void> {
  for (const file of solution) {
    await mkdir(dirname(join(to, file)), { recursive: true });
    await writeFile(join(to, file), await readFile(join(from, file)));
  }
}

export const readSolution = async ({ solution }: Exercise, folder: string): Promise<string> =>
  (await Promise.all(solution.map((file) => readFile(join(folder, file), "utf8")))).join("\0");

/**
 * Makes a folder in which the model's solution can be tested. It gets the exercise's files and the solution, but not
 * the sample solution that comes with the exercise: the model's code could import that.
 */
export async function assembleForTests(exercise: Exercise, codes: string, to: string): Promise<void> {
  await cp(exercise.folder, to, { recursive: true });
  await rm(join(to, ".meta"), { recursive: true, force: true });
  await copySolution(exercise, codes, to);
  // Switches on all Java tests. The exercises come with only the first one enabled.
  for (const test of exercise.tests.filter((file) => file.endsWith(".java"))) {
    const text = await readFile(join(to, test), "utf8");
    await writeFile(join(to, test), text.replace(/@Disabled\b(\s*\(\s*"(?:[^"\\]|\\.)*"\s*\))?/g, ""));
  }
}
