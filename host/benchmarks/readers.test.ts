/*
 * Checks the benchmarks' text handling without starting a container. Tables of literal strings go
 * through `readList`, `exportsOf` and `judgeTests`, and one test builds an exercise on disk for
 * `readExercise` and `assembleForTests`. The line breaks in the samples matter, because several
 * patterns behind `judgeTests` are anchored to the start of a line or the end of the text.
 */
import { existsSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, it, onTestFinished } from "vitest";
import { writeFiles } from "../../tests/support/benchmarks/playground";
import { makeFolder } from "../../tests/support/vantre";
import { assembleForTests, readExercise } from "./polyglot/exercises";
import { judgeTests } from "./polyglot/runTests";
import { exportsOf } from "./sweBench/harness";
import { readList } from "./sweBench/readList";

it.each([
  ['["a", "b \\"c\\" \\u00e9"]', ["a", 'b "c" é']],
  [`['a, b', "it's", 'say "it\\'s"', 'x\\\\n\\xe9']`, ["a, b", "it's", `say "it's"`, "x\\né"]],
  ["[]", []],
  [null, []],
])("reads the list %s", (text, list) => expect(readList(text)).toEqual(list));

// The backslash and its newline become one space, so A and B share an export with three spaces
// between them. `ENV C 4 5` has no equals sign, so the rest is one value and gets quotes. `RUN
// ENV` doesn't count, since ENV must open the line.
it("reads both forms of a Dockerfile's variables", () =>
  expect(exportsOf('FROM x\nENV A=1 \\\n B="2 3"\nENV C 4 5\nRUN ENV D=6\n')).toEqual([
    'export A=1   B="2 3"',
    'export C="4 5"',
  ]));

it("tests the model's solution against all of the exercise's own tests, without the example", async () => {
  const { path, remove } = await makeFolder();
  onTestFinished(remove);
  // ATest.java stands in both lists and must count as a test only. Cargo.toml and the path leading
  // outside must drop out of the solution too.
  const files = { solution: ["A.java", "ATest.java", "Cargo.toml", "../outside"], test: ["ATest.java"] };
  writeFiles(path, {
    "exercise/.meta/config.json": JSON.stringify({ files }),
    "exercise/ATest.java": '@Disabled("Remove (it)") @Test a @Disabled @Test b',
    "codes/A.java": "solved",
    "codes/ATest.java": "nothing to test",
  });
  const exercise = await readExercise(join(path, "exercise"));
  await assembleForTests(exercise, join(path, "codes"), join(path, "run"));
  expect(exercise.solution).toEqual(["A.java"]);
  expect(await readFile(join(path, "run/A.java"), "utf8")).toBe("solved");
  expect(await readFile(join(path, "run/ATest.java"), "utf8")).toBe(" @Test a  @Test b");
  expect(existsSync(join(path, "run/.meta"))).toBe(false);
});

const RUST = "running 0 tests\n\ntest result: ok. 0 passed; 0 failed; 0 ignored\n";
const GRADLE = "Downloading https://services.gradle.org/distributions/gradle-8.7-bin.zip\n";

// A null exit code stands for a timeout. The first such Java row is still a failed fetch, because
// only progress follows the download line and that is checked before the timeout; in the later row
// Gradle has already started. In the third Rust row "1 passed" doesn't count, since "running 2
// tests" comes after it.
it.each([
  ["python", "collected 2 items\n\na_test.py ..   [100%]\n\n===== 2 passed in 0.01s =====\n", 0, "passed"],
  ["python", "", 0, "test"],
  ["javascript", "Test Suites: 1 passed, 1 total\nTests:       1 skipped, 3 passed, 4 total\n", 0, "passed"],
  ["javascript", "> jest ./*\n", 0, "test"],
  ["rust", `${RUST}\nrunning 12 tests\n\ntest result: ok. 12 passed; 0 failed\n\n${RUST}`, 0, "passed"],
  ["rust", RUST, 0, "test"],
  [
    "rust",
    `running 1 test\n\ntest result: ok. 1 passed; 0 failed\n\n\nrunning 2 tests\n\n${RUST}`,
    0,
    "test",
  ],
  ["rust", "error[E0308]: mismatched types\nerror: could not compile `bob`", 101, "build"],
  ["rust", "error: failed to get `rand` as a dependency of package `bob`", 101, "couldn't be fetched"],
  // The solution printed a text without a newline.
  ["go", "=== RUN   TestBob\ndebug--- PASS: TestBob (0.00s)\nPASS\nok  \tbob\t0.002s\n", 0, "passed"],
  // The solution ended the program during the second test.
  ["go", "=== RUN   TestA\n--- PASS: TestA (0.00s)\n=== RUN   TestB\nok  \tbob\t0.002s\n", 0, "test"],
  [
    "cpp",
    "=======\nAll tests passed (12 assertions in 10 test cases)\n\n[100%] Built target test_bob\n",
    0,
    "passed",
  ],
  [
    "cpp",
    "bob_test.cpp:4: undefined reference to `bob::hey()'\ncollect2: error: ld returned 1 exit status",
    2,
    "build",
  ],
  ["java", "BobTest > shouting PASSED\n\nTests ended: 2 passed\n\nBUILD SUCCESSFUL in 19s\n", 0, "passed"],
  // The solution ended the program during the second test.
  ["java", "BobTest > shouting PASSED\n\nTests ended: 0 passed\n\nBUILD SUCCESSFUL in 19s\n", 0, "test"],
  ["java", `${GRADLE}...10%...20%.`, null, "couldn't be fetched"],
  [
    "java",
    `${GRADLE}\n\tat org.gradle.wrapper.Download.download(Download.java:77)\n`,
    1,
    "couldn't be fetched",
  ],
  ["java", `${GRADLE}...100%\n\nWelcome to Gradle 8.7!\n\n> Task :test\n`, null, "timeout"],
  ["cpp", "/test-scripts/cpp-test.sh: line 8: cmake: command not found", 127, "couldn't be started"],
])("judges %s tests that ended with %j", (language, output, exitCode, verdict) => {
  const judge = () =>
    judgeTests(language, { output, exitCode, timedOut: exitCode === null, wroteTooMuch: false });
  // A verdict starting with "couldn't" is part of the message that `judgeTests` throws; the others
  // are its `failure`, or "passed" if that is undefined.
  if (verdict.startsWith("couldn't")) expect(judge).toThrow(verdict);
  else expect(judge().failure ?? "passed").toBe(verdict);
});
