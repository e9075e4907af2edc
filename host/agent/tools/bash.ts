import { stripVTControlCharacters } from "node:util";
import { type AllowableProgram, printedText, workingScriptOf } from "../../../contract";
import { startAwakeTimer } from "../../../contract/awakeTimer";
import { withTimeLimit } from "../../async/linkedAbort";
import type { FileChanges } from "../../fileChanges/fileChanges";
import { ownerChat } from "../actor";
import { type CollectedOutput, collectOutput } from "../commands/collectOutput";
import { allowablePrograms } from "../commands/commandGrants";
import { findDanger } from "../commands/findDanger";
import type { MadeDocuments } from "../commands/madeDocuments";
import type { CommandEnd, Shells } from "../commands/shells";
import { skimCommand } from "../commands/skimCommand";
import type { BackgroundCommands } from "../tasks/backgroundCommands";
import { readOutput } from "../tasks/readOutput";
import { isOver, type Tasks } from "../tasks/tasks";
import { mayStart } from "./allowedCode";
import type { WriteKeeper } from "./fileChange";
import { MOST_SECONDS, readSeconds } from "./readSeconds";
import { type Tool, type ToolContext, ToolError, type ToolResult } from "./tool";

const DEFAULT_SECONDS = 120;
/**
 * How long a call that starts a background command waits before it answers, so that it can report a command that ends
 * at once.
 */
const FIRST_LOOK_MS = 2000;
const DANGER_ANSWER_MS = 5 * 60_000;
/** Tells the model on Windows to put paths in quotes, since bash drops a backslash outside quotes. */
const SHELL = process.platform === "win32" ? " in Git's bash, where Windows paths need quotes" : "";

export interface BashServices {
  shells: Shells;
  backgroundCommands: BackgroundCommands;
  madeDocuments: Pick<MadeDocuments, "beginCommand">;
  tasks: Pick<Tasks, "wait" | "get" | "control">;
  fileChanges: WriteKeeper & Pick<FileChanges, "beginCommand" | "checkAfterCommand" | "noteCommandWrites">;
}

/** Matches the start of a command that runs a script which could change files, such as `npm run format`. */
const RUNS_SCRIPT = /\brun (?!(build|check|lint|test[\w:-]*|typecheck)$)/;
/**
 * Matches builds and tests that the user can't allow by their first words, since such programs can do much else. A `cd`
 * often comes before them.
 */
const BUILDS =
  /^(cd|dotnet (build|test)|(npx )?playwright test|\S*(gradlew?|mvnw?) (-\S+ |clean )*[\w:]*(build|check|compile|install|package|test|verify)\w*)( |$)/;
/** Matches options with which a check or test also writes files, such as `--fix` and `npm test -- -u`. */
const MENDS = /\s(--fix|--write|-\S*update)|\btest\b.*\s-u\b/;

/**
 * Tests, builds, searches and the like change no sources or documents. What changes in these while they run is the
 * user's work.
 */
const changesNothing = (command: string, programs: readonly AllowableProgram[]): boolean =>
  programs.length > 0 &&
  programs.every(({ words, length }) => length > 0 || BUILDS.test(words.join(" "))) &&
  !programs.some(({ words, length }) => RUNS_SCRIPT.test(words.slice(0, length).join(" "))) &&
  !MENDS.test(command) &&
  !command.includes("artifacts");

/** For commands that change nothing. Whatever has changed while they ran is noted as somebody else's work. */
const notWatched = ({ fileChanges }: BashServices): BashServices["madeDocuments"] => ({
  beginCommand: async (_project, _command, chatId) => async () => {
    if (chatId) await fileChanges.noteCommandWrites(chatId, []).catch(() => {});
    return "";
  },
});

export const createBash = (services: BashServices): Tool => ({
  name: "Bash",
  description: `Runs a shell command in the project folder${SHELL}. Each call starts there anew. Chaining, pipes, redirections and $NAME work; $(…), backticks and <(…) don't. A command that takes longer than ${DEFAULT_SECONDS} s is stopped: give it a longer timeout, or run it in the background, where servers belong. What a command leaves running is ended with it.`,
  parameters: {
    type: "object",
    properties: {
      command: { type: "string" },
      description: { type: "string", description: "What it does, in 5 to 10 words" },
      timeout: { type: "integer", description: `Seconds, at most ${MOST_SECONDS}` },
      background: {
        type: "boolean",
        description: "Answer soon with a task id and the first lines; you're told when the command ends",
      },
    },
    required: ["command", "description"],
  },
  async prepare({ command, timeout = DEFAULT_SECONDS, background = false }, context) {
    const { parts, substitution } = skimCommand(command);
    if (!parts.length) throw new ToolError("The command is empty.");
    if (substitution)
      throw new ToolError(
        `Commands with ${substitution} aren't run, because what they do can't be told beforehand. Run the inner command first and put its output in, or use a pipe or a file.`,
      );
    const dangerReason = findDanger(command, context.project.folder);
    const programs = dangerReason ? [] : await allowablePrograms(command, context);
    // An agent can write a script that makes a document. If the user has approved the script's text, running it needs
    // no further question until the text changes.
    const script = dangerReason ? undefined : workingScriptOf(command);
    const isCovered = script !== undefined && (await mayStart(context.paths, context.paths.resolve(script)));
    const seconds = readSeconds(timeout);
    const used = changesNothing(command, programs)
      ? { ...services, madeDocuments: notWatched(services) }
      : services;
    return {
      consent: {
        type: "bash",
        fullCommand: command,
        programs,
        ...(dangerReason
          ? { dangerous: true, dangerReason, autoDenyDeadline: Date.now() + DANGER_ANSWER_MS }
          : {}),
        ...(isCovered && { isCovered }),
      },
      run: () =>
        background ? startInBackground(command, context, used) : runAndWait(command, seconds, context, used),
    };
  },
});

/**
 * The environment variables of commands. NO_COLOR keeps programs from printing colour codes, which would only cost the
 * model tokens.
 */
const environmentOf = ({ project }: ToolContext) => ({ VANTRE_PROJECT: project.folder, NO_COLOR: "1" });

async function startInBackground(
  command: string,
  context: ToolContext,
  { backgroundCommands, madeDocuments, tasks }: BashServices,
): Promise<ToolResult> {
  const { id, outputFile } = await backgroundCommands.start({
    command,
    env: environmentOf(context),
    cwd: context.project.folder,
    chatId: context.chatId,
    toolCallId: context.callId,
    outputFile: () => context.paths.outputFile(`${context.callId}.txt`),
    // Not called for a server, which runs until it's stopped: what has changed meanwhile is the user's work.
    whenEnded: await madeDocuments.beginCommand(context.project, command),
  });
  const { signal } = context;
  await tasks.wait(id, withTimeLimit(signal, FIRST_LOOK_MS));
  if (signal.aborted) await tasks.control(id)?.stop();
  signal.throwIfAborted();
  const task = { task_id: id, outputFile };
  const printed = stripVTControlCharacters((await readOutput(outputFile)).text).trimEnd();
  const record = tasks.get(id);
  if (record && isOver(record)) {
    const text = `It has ended already, with exit code ${record.exitCode ?? "unknown"}.\n${printed || "(no output)"}`;
    if (record.status !== "completed") throw new ToolError(text, { outputFile, outputLineCount: 0 });
    return { raw: text, task };
  }
  return {
    raw: task,
    task,
    forModel: `It runs in the background as task ${id}; its output goes to ${outputFile}. You'll be told when it ends. CheckTaskOutput shows what it has printed, WaitForTask waits for it, StopTask ends it.\n${printed ? `It has printed so far:\n${printed}` : "It has printed nothing yet."}`,
  };
}

async function runAndWait(
  text: string,
  seconds: number,
  context: ToolContext,
  { shells, fileChanges, madeDocuments }: BashServices,
): Promise<ToolResult> {
  const chatId = ownerChat(context);
  await fileChanges.beginCommand(chatId).catch(() => {});
  try {
    const whenEnded = await madeDocuments.beginCommand(context.project, text, chatId);
    return await waitFor(text, seconds, context, shells, whenEnded);
  } finally {
    await fileChanges.checkAfterCommand(chatId).catch(() => {});
  }
}

async function waitFor(
  text: string,
  seconds: number,
  context: ToolContext,
  shells: Shells,
  whenEnded: () => Promise<string>,
): Promise<ToolResult> {
  const { signal, project, callId } = context;
  signal.throwIfAborted();
  const command = shells.run({ text, cwd: project.folder, env: environmentOf(context) });
  const finish = collectOutput(command, () => context.paths.outputFile(`${callId}.txt`), context.showOutput);
  let late = false;
  const timer = startAwakeTimer(seconds * 1000, () => {
    late = true;
    command.stop();
  });
  signal.addEventListener("abort", command.stop, { once: true });
  try {
    const end = await command.ended;
    const output = await finish();
    const note = await whenEnded();
    // If the command was stopped, the model only gets what was shown.
    if (note) context.showOutput(`${note}\n`);
    signal.throwIfAborted();
    return answer(end, output, note, late ? seconds : undefined);
  } finally {
    timer.stop();
    signal.removeEventListener("abort", command.stop);
  }
}

function answer(end: CommandEnd, output: CollectedOutput, note: string, stoppedAfter?: number): ToolResult {
  const { outputFile, isFileCut, outputLineCount = 0 } = output;
  const printed = stripVTControlCharacters(printedText(output) ?? "");
  const notes = [
    outputFile &&
      `[The ${isFileCut ? "beginning of the" : "whole"} output, ${outputLineCount} lines, is in ${outputFile}]`,
    end.leftProcesses && "[What the command left running was ended. Run servers with background: true.]",
    note,
  ].filter(Boolean);
  const text = [printed || "(no output)", ...notes].join("\n");
  if (!stoppedAfter && end.code === 0) return { raw: output, forModel: text };
  const failure = stoppedAfter
    ? `The command didn't end within ${stoppedAfter} s and was stopped. Give it a longer timeout or run it with background: true.`
    : `Exit code ${end.code ?? "unknown: the shell was ended"}`;
  throw new ToolError(`${failure}\n${text}`, outputFile ? { outputFile, outputLineCount } : undefined);
}
