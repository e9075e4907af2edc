import { existsSync } from "node:fs";
import { delimiter, resolve } from "node:path";
import { beforeEach, type TestContext } from "vitest";

/** Where a program is, by its name or its whole path. Debian keeps servers outside a user's PATH. */
export function findProgram(program: string): string | undefined {
  const folders = [...(process.env.PATH ?? "").split(delimiter), "/usr/sbin"];
  return folders.map((folder) => resolve(folder, program)).find(existsSync);
}

/** Skips the test, and prints what it lacks: the usual report doesn't. */
export function skipFor({ skip, task }: TestContext, need: string): void {
  console.warn(`Skipped "${task.name}": it ${need}.`);
  skip(need);
}

/**
 * Call it at the top of a file or a `describe` whose tests need a program. Without the program they are
 * skipped with the package's name; under `.ci/run`, which installs that package, they fail.
 * Answers whether it is there, for a `beforeAll` that uses it.
 */
export function needsProgram(program: string, debianPackage = program): boolean {
  if (findProgram(program)) return true;
  const note = `needs the Debian package ${debianPackage}`;
  beforeEach((context) => {
    if (process.env.VANTRE_TEST_ALL) throw new Error(`${program} is missing: this test ${note}`);
    skipFor(context, note);
  });
  return false;
}
