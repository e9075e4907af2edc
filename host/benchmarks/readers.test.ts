import { existsSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, it, onTestFinished } from "vitest";
import { writeFiles } from "../../tests/support/benchmarks/playground";
import { makeFolder } from "../../tests/support/vantre";
import { assembleForTests, readExercise } from "./polyglot/exercises";
import { exportsOf } from "./sweBench/harness";
import { readList } from "./sweBench/readList";

it.each([
  ['["a", "b \\"c\\" \\u00e9"]', ["a", 'b "c" é']],
  [`['a, b', "it's", 'say "it\\'s"', 'x\\\\n\\xe9']`, ["a, b", "it's", `say "it's"`, "x\\né"]],
  ["[]", []],
  [null, []],
])("reads the list %s", (text, list) => expect(readList(text)).toEqual(list));

it("reads both forms of a Dockerfile's variables", () =>
  expect(exportsOf('FROM x\nENV A=1 \\\n B="2 3"\nENV C 4 5\nRUN ENV D=6\n')).toEqual([
    'export A=1   B="2 3"',
    'export C="4 5"',
  ]));

it("tests the model's solution against all of the exercise's own tests, without the example", async () => {
  const { path, remove } = await makeFolder();
  onTestFinished(remove);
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
