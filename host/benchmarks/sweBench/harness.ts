/*
 * Fetches the benchmark's test scripts with git once and reads from the clone what belongs to an
 * instance. The returned function waits for the clone before each read, and calls that overlap
 * share one attempt.
 */
import { existsSync } from "node:fs";
import { mkdir, readFile, rm } from "node:fs/promises";
import { dirname, join } from "node:path";
import { staysInside } from "../../disk/followLinks";
import { rename } from "../../storage/rename";
import { LONG_LIMIT_MS, runGit } from "../../system/git/runGit";

/** The benchmark authors' scripts that test an instance, which is one task of the benchmark. */
export interface Harness {
  commit: string;
  runScript: string;
  parser: string;
  /** shell commands that set the variables of the instance's Dockerfiles */
  exports: string[];
}

const ADDRESS = process.env.VANTRE_SWE_BENCH_SCRIPTS || "https://github.com/scaleapi/SWE-bench_Pro-os";

/**
 * Joins continued lines first, since the pattern reads one line at a time. `ENV C 4 5` becomes
 * `export C="4 5"`, while the form with "=" is kept as it stands, as it may set several variables.
 */
export const exportsOf = (dockerfile: string): string[] =>
  [...dockerfile.replace(/\\\r?\n/g, " ").matchAll(/^\s*ENV\s+(\w+)(=|[ \t]+)(.*?)\s*$/gm)].map(
    ([, name, mark, value]) => `export ${name}=${mark === "=" || /^["']/.test(value) ? value : `"${value}"`}`,
  );

export function createHarnesses(folder: string): (instanceId: string) => Promise<Harness> {
  let cloning: Promise<void> | undefined;

  async function clone(): Promise<void> {
    if (existsSync(folder)) return;
    // Cloned beside the target and then renamed, so an interrupted clone is never mistaken for a
    // finished one.
    const next = `${folder}.next`;
    await rm(next, { recursive: true, force: true });
    await mkdir(dirname(folder), { recursive: true });
    await runGit("asked", dirname(folder), ["clone", "--depth", "1", "--", ADDRESS, next], {
      limitMs: LONG_LIMIT_MS,
    });
    await rename(next, folder);
  }

  async function read(...names: string[]): Promise<string> {
    const path = join(folder, ...names);
    if (!(await staysInside(path, folder))) throw new Error(`${path} leads out of the test scripts.`);
    return readFile(path, "utf8");
  }

  return async (id) => {
    // Cleared after each attempt, so a failed clone is tried again on the next call.
    cloning ??= clone().finally(() => {
      cloning = undefined;
    });
    await cloning;
    // A Dockerfile that can't be read counts as empty. The base comes first, so the instance's
    // values override it.
    const dockerfiles = await Promise.all(
      ["base_dockerfile", "instance_dockerfile"].map((kind) =>
        read("dockerfiles", kind, id, "Dockerfile").catch(() => ""),
      ),
    );
    return {
      commit: (await runGit("asked", folder, ["rev-parse", "HEAD"])).trim(),
      runScript: await read("run_scripts", id, "run_script.sh"),
      parser: await read("run_scripts", id, "parser.py"),
      exports: dockerfiles.flatMap(exportsOf),
    };
  };
}
