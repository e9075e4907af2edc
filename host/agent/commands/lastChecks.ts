import { randomUUID } from "node:crypto";
import { existsSync } from "node:fs";
import { rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { AllowableProgram } from "../../../contract";
import { shellQuote } from "../../system/quote";
import { allowablePrograms } from "./commandGrants";
import type { Surroundings } from "./leadsOut";
import { skimCommand } from "./skimCommand";

/** Matches the start of a command that writes no files. */
const READS =
  /^(awk|basename|cat|cd|cut|df|dirname|du|echo|[ef]?grep|find|head|jq|ls|nl|pwd|realpath|rg|sed -n|sleep|sort|stat|tail|tr|true|uname|uniq|wc|which|git( --no-pager)? (blame|diff|log|ls-files|rev-parse|show|status))( |$)/;
/** Matches the start of a command that runs a script which could change files, such as `npm run format`. */
const RUNS_SCRIPT = /\brun (?!(build|check|lint|test[\w:-]*|typecheck)$)/;
/**
 * Matches builds and tests that the user can't allow by their first words, since such programs can do much else. A `cd`
 * often comes before them.
 */
const BUILDS =
  /^(cd|dotnet (build|test)|(npx )?playwright test|\S*(gradlew?|mvnw?) (-\S+ |clean )*[\w:]*(build|check|compile|install|package|test|verify)\w*)( |$)/;
/** Matches checks and tests that are often started in the project's own environment, as in `uv run pytest`. */
const CHECKS =
  /^((uv|poetry|pipenv|pdm|hatch) run |bundle exec )?(python3? -m )?(pytest|mypy|ruff check|rspec)( |$)/;
/** Matches options with which a check or test also writes files, such as `--fix` and `npm test -- -u`. */
const MENDS = /\s(--fix|--write|-\S*update)|\btest\b.*\s-u\b/;
/** After these separators, a command begins that the shell runs on its own, and not together with the one before. */
const BEGINS_ANEW = /^\)?(&&|[;\n])\n*$/;
const LOOK_MS = 50;

const startOf = ({ words, length }: AllowableProgram): string => words.slice(0, length).join(" ");

/** Whether a command writes no files at all. Then the review needn't look at any before and after it. */
export const onlyReads = (programs: readonly AllowableProgram[]): boolean =>
  programs.length > 0 && programs.every((program) => READS.test(startOf(program)));

/**
 * Tests, builds, searches and the like change no sources or documents. What changes in these while they run is the
 * user's work.
 */
export const changesNothing = (command: string, programs: readonly AllowableProgram[]): boolean =>
  programs.length > 0 &&
  programs.every(
    ({ words, length }) => length > 0 || [BUILDS, CHECKS].some((kind) => kind.test(words.join(" "))),
  ) &&
  !programs.some((program) => RUNS_SCRIPT.test(startOf(program))) &&
  !MENDS.test(command) &&
  !command.includes("artifacts");

/**
 * Agents often change files and test that in one command, such as `sed -i s/a/b/ a.js && npm test`. Returns where the part
 * begins that changes nothing more, here `npm test`.
 */
export async function findLastChecks(
  command: string,
  surroundings: Surroundings,
): Promise<number | undefined> {
  let found: number | undefined;
  for (const { words, start, separatorBefore } of skimCommand(command).parts.slice(1).reverse()) {
    // A commit takes up the changes before it, so they're looked at together.
    if (words[0] === "git" && words.includes("commit")) break;
    const rest = command.slice(start);
    if (!changesNothing(rest, await allowablePrograms(rest, surroundings))) break;
    // `$?` is the exit code of what comes before, so `noticePart` mustn't put anything in between.
    if (BEGINS_ANEW.test(separatorBefore) && !words.some((word) => word.includes("$?"))) found = start;
  }
  return found;
}

/**
 * Lets a command tell when it has come to the part that begins at `start`. Run the returned `text` instead of the command,
 * and call `endLooking` when it has ended.
 */
export function noticePart(command: string, start: number, begins: () => void) {
  const mark = join(tmpdir(), `vantre-${randomUUID()}`);
  const looking = setInterval(() => {
    if (!existsSync(mark)) return;
    clearInterval(looking);
    begins();
  }, LOOK_MS).unref();
  return {
    text: `${command.slice(0, start)}{ : >${shellQuote(mark)}; :; } 2>/dev/null && ${command.slice(start)}`,
    endLooking: () => {
      clearInterval(looking);
      return rm(mark, { force: true }).catch(() => {});
    },
  };
}
