/*
 * Builds a throwaway folder that serves benchmarks in place of Docker images, the exercise
 * repository, the data set and the test scripts. openPlayground fills it with small projects that
 * have a known bug, answers the data set's rows over HTTP on the loopback address, and returns the
 * environment variables that lead a program to all of this. The small text helpers let a scripted
 * model recognise an exercise and answer with an edit, while the last functions click through the
 * settings in a browser. Whoever opens a playground must close it, which stops the server and
 * removes the folder.
 */
import { spawnSync } from "node:child_process";
import { mkdirSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { dirname, join, resolve } from "node:path";
import type { Page } from "playwright-core";
import type { SeenRequest } from "../provider/script";
import { GIT_ENV, shellIn } from "../repository";
import { makeFolder } from "../vantre";

/**
 * Names are paths relative to the folder, so "tests/zero.sh" makes "tests" first. A file that
 * exists is overwritten.
 */
export function writeFiles(folder: string, files: Record<string, string>): void {
  for (const [name, text] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, name)), { recursive: true });
    writeFileSync(join(folder, name), text);
  }
}

/** Many containers and some systems forbid the namespaces that the stand-in for Docker needs. */
export const allowsSandbox = (): boolean =>
  spawnSync("bwrap", "--unshare-net --unshare-pid --ro-bind / / --dev /dev --proc /proc true".split(" "))
    .status === 0;

/**
 * Has no line break at its end, because edit puts its own around the search text. It returns 0 for
 * 2 where the first test expects 4, so the exercise starts out failing.
 */
export const STUB = "exports.double = (n) => 0;";

/** The second test comes switched off, as the real ones do. */
const exercise = (slug: string) => ({
  ".meta/config.json": JSON.stringify({ files: { solution: ["double.js"], test: ["double.spec.js"] } }),
  ".docs/instructions.md": `Exercise ${slug}: double a number.`,
  "package.json": JSON.stringify({ scripts: { test: "node double.spec.js" } }),
  "double.js": `${STUB}\n`,
  "double.spec.js": `const { test } = require("node:test"), { equal } = require("node:assert"), { double } = require("./double");
const xtest = () => {};
test("two", () => equal(double(2), 4));
xtest("three", () => equal(double(3), 6));\n`,
});

export const edit = (path: string, search: string, replacement: string): string =>
  `<file name="${path}" description="An edit.">\n<<<<<<< SEARCH\n${search}\n=======\n${replacement}\n>>>>>>> REPLACE\n</file>\n`;

export const allText = ({ messages }: SeenRequest): string => messages.map(({ text }) => text).join("\n");
/**
 * Relies on the wording of the exercise's instructions: "Exercise two-fer: double a number." gives
 * "two-fer". Undefined if no message has it.
 */
export const slugOf = (request: SeenRequest) => allText(request).match(/Exercise ([\w-]+): double/)?.[1];

/** A repository with a bug, then its fix and the test that shows it. Answers the commit with the bug, and that with the fix. */
function makeImage(app: string): string[] {
  // zero.sh passes with and without the bug, as 1 - 0 and 1 + 0 are both 1. sum.sh tells them
  // apart: 1 and 2 give -1 before the fix and 3 after it.
  writeFiles(app, { "add.sh": "echo $(($1 - $2))\n", "tests/zero.sh": '[ "$(sh add.sh 1 0)" = 1 ]\n' });
  // Nothing but the two hashes may be printed here, since the caller takes the first line as the
  // bug and the second as the fix.
  return shellIn(app)(`git init -q; save bug; git rev-parse HEAD
echo 'echo $(($1 + $2))' > add.sh; echo '[ "$(sh add.sh 1 2)" = "$THREE" ]' > tests/sum.sh; save "the fix"; git rev-parse HEAD`).split(
    "\n",
  );
}

/**
 * The script gets "tests/sum.sh,tests/zero.sh" and prints a line such as "PASSED tests/sum.sh" for
 * each, which the parser turns into a status and a name. sum.sh passes only where THREE from the
 * Dockerfile reaches its environment.
 */
const harness = (id: string) => ({
  [`run_scripts/${id}/run_script.sh`]:
    'for t in $(echo "$1" | tr , " "); do sh "$t" && echo "PASSED $t" || echo "FAILED $t"; done\n',
  [`run_scripts/${id}/parser.py`]: `import json, sys
json.dump({"tests": [dict(zip(("status", "name"), line.split())) for line in open(sys.argv[1])]}, open(sys.argv[3], "w"))\n`,
  [`dockerfiles/base_dockerfile/${id}/Dockerfile`]: "FROM scratch\nENV THREE=3\n",
});

/** What benchmarks take from outside: Docker, the exercises, the data set with its image, and the test scripts. */
export async function openPlayground(
  slugs: string[],
  instanceIds: string[],
  statement = "Adding subtracts.",
) {
  const { path: home, remove } = await makeFolder();
  for (const name of ["calls", "containers", "images"]) mkdirSync(join(home, name));
  for (const slug of slugs)
    writeFiles(join(home, "exercises/javascript/exercises/practice", slug), exercise(slug));
  // Instances after the tenth have a row but no scripts.
  for (const id of instanceIds.slice(0, 10)) writeFiles(join(home, "scripts"), harness(id));
  for (const name of ["exercises", "scripts"]) shellIn(join(home, name))("git init -q; save all");
  const [bug, fix] = makeImage(join(home, "registry/jefzda_sweap-images:sums/app"));
  // The lists are quoted in different ways on purpose of variety: JSON, single quotes, and both
  // mixed in one list. The command before the tests takes only sum.sh from the fix, so add.sh
  // still subtracts.
  const rows = instanceIds.map((instance_id) => ({
    row: {
      instance_id,
      repo: "practice/sums",
      repo_language: "shell",
      base_commit: bug,
      problem_statement: `Issue ${instance_id}: ${statement}`,
      requirements: "add.sh prints the sum.",
      issue_specificity: '["major_bug","edge_case_bug"]',
      issue_categories: "['back_end_knowledge']",
      fail_to_pass: "['tests/sum.sh']",
      pass_to_pass: '["tests/zero.sh"]',
      selected_test_files_to_run: `['tests/sum.sh', "tests/zero.sh"]`,
      before_repo_set_cmd: `git reset --hard ${bug}\ngit checkout ${fix} -- tests/sum.sh`,
      dockerhub_tag: instance_id === "unpublished" ? "gone" : "sums",
    },
  }));
  const server = createServer((request, response) => {
    // A request's URL is only a path, so it needs some base to be parsed. Without an offset the
    // rows start at 0; with 120 rows, offset 100 answers the last 20.
    const offset = Number(new URL(request.url ?? "", "http://rows").searchParams.get("offset"));
    response.end(JSON.stringify({ rows: rows.slice(offset, offset + 100), num_rows_total: rows.length }));
  });
  // Port 0 lets the system choose a free one, which is known only once the server listens.
  await new Promise<void>((listening) => server.listen(0, "127.0.0.1", listening));
  // Connections kept alive would otherwise hold the server open.
  const stopRows = () => server.close().closeAllConnections();
  return {
    home,
    stopRows,
    env: {
      ...GIT_ENV,
      PATH: `${resolve("tests/support/benchmarks")}:${process.env.PATH}`,
      DOCKER_PLAYGROUND: home,
      NODE_PREFIX: dirname(dirname(process.execPath)),
      GIT_CONFIG_COUNT: "1",
      GIT_CONFIG_KEY_0: `url.${join(home, "exercises")}.insteadOf`,
      GIT_CONFIG_VALUE_0: "https://github.com/Aider-AI/polyglot-benchmark",
      VANTRE_SWE_BENCH_SCRIPTS: join(home, "scripts"),
      VANTRE_SWE_BENCH_ROWS: `http://127.0.0.1:${(server.address() as AddressInfo).port}/rows`,
    },
    close: () => {
      stopRows();
      return remove();
    },
  };
}

export async function showBenchmark(
  page: Page,
  name: "Aider Polyglot Benchmark" | "SWE-Bench Pro",
): Promise<void> {
  // Opens the settings only when needed, so this can be called again on the same page.
  if (!(await page.locator("#setting-benchmark").isVisible())) {
    await page.getByRole("button", { name: "Settings", exact: true }).click();
    await page.getByRole("navigation").getByRole("button", { name: "Benchmark" }).click();
  }
  await page.getByRole("radio", { name: "Run Benchmark" }).click();
  // Without the exact match, a longer name that contains "Benchmark" would fit too.
  await page.getByRole("combobox", { name: "Benchmark", exact: true }).selectOption({ label: name });
}

export async function setUpExercises(page: Page): Promise<void> {
  await showBenchmark(page, "Aider Polyglot Benchmark");
  await page.getByRole("button", { name: "Setup requirements" }).click();
  await page.getByText("Requirement setup successful.").waitFor();
}
