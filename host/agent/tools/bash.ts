/*
 * Runs shell commands, either while the call waits or as a background task. `prepare` judges the
 * command from its text and builds the consent request; nothing is started before `run`. From
 * there a command takes one of three ways: into the background, straight to waitFor if it only
 * reads, or through runAndWait, which also follows what it changes. Following always comes in
 * pairs: a begin before the command starts, and an end function that has to be called once it is
 * over.
 */
import { stripVTControlCharacters } from "node:util";
import { printedText, workingScriptOf } from "../../../contract";
import { startAwakeTimer } from "../../../contract/awakeTimer";
import { withTimeLimit } from "../../async/linkedAbort";
import type { FileChanges } from "../../fileChanges/fileChanges";
import { ownerChat } from "../actor";
import type { CommandChanges } from "../changes/commandChanges";
import { type CollectedOutput, collectOutput } from "../commands/collectOutput";
import { allowablePrograms } from "../commands/commandGrants";
import { findDanger } from "../commands/findDanger";
import { changesNothing, findLastChecks, noticePart, onlyReads } from "../commands/lastChecks";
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
/**
 * Five minutes, counted from when the call is prepared.
 */
const DANGER_ANSWER_MS = 5 * 60_000;
/** Tells the model on Windows to put paths in quotes, since bash drops a backslash outside quotes. */
const SHELL = process.platform === "win32" ? " in Git's bash, where Windows paths need quotes" : "";

export interface BashServices {
  shells: Shells;
  backgroundCommands: BackgroundCommands;
  commandChanges: Pick<CommandChanges, "beginCommand">;
  tasks: Pick<Tasks, "wait" | "get" | "control">;
  fileChanges: WriteKeeper & Pick<FileChanges, "beginCommand" | "checkAfterCommand" | "noteCommandWrites">;
}

/** For commands that change nothing. Whatever has changed while they ran is noted as somebody else's work. */
const notWatched = (services: BashServices): BashServices => ({
  ...services,
  commandChanges: {
    // Keeps the shape of the real `beginCommand`, so followPart and startInBackground needn't know
    // which one they have. The empty list says that this chat has written nothing, and the empty
    // text means there is no note for the model. startInBackground passes no chatId, so nothing is
    // noted there.
    beginCommand: async (_project, _command, chatId) => async () => {
      if (chatId) await services.fileChanges.noteCommandWrites(chatId, []).catch(() => {});
      return "";
    },
  },
});

export const createBash = (services: BashServices): Tool => ({
  name: "Bash",
  description: `Runs a shell command in the project folder${SHELL}. Each call starts there anew. Chaining, pipes, redirections and $NAME work; $(…), backticks and <(…) don't. A command that takes longer than ${DEFAULT_SECONDS} s is stopped: give it a longer timeout, or run it in the background, where servers belong. What a command leaves running is ended with it. mv and cp replace files of the same name without a word: check that before you bring files together.`,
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
  // The order matters: an empty command and one with a substitution are refused first, so the
  // later steps only judge commands whose text shows what they do.
  async prepare({ command, timeout = DEFAULT_SECONDS, background = false }, context) {
    const { parts, substitution } = skimCommand(command);
    if (!parts.length) throw new ToolError("The command is empty.");
    if (substitution)
      throw new ToolError(
        `Commands with ${substitution} aren't run, because what they do can't be told beforehand. Run the inner command first and put its output in, or use a pipe or a file.`,
      );
    const dangerReason = findDanger(command, context.project.folder);
    // A dangerous command gets no programs, and its script isn't looked up either. Its consent
    // request thus names nothing to allow and never has `isCovered`.
    const programs = dangerReason ? [] : await allowablePrograms(command, context);
    // An agent can write a script that makes a document. If the user has approved the script's text, running it needs
    // no further question until the text changes.
    const script = dangerReason ? undefined : workingScriptOf(command);
    const isCovered = script !== undefined && (await mayStart(context.paths, context.paths.resolve(script)));
    const seconds = readSeconds(timeout);
    const isWatched = !changesNothing(command, programs);
    // Chosen once and used for both the background and the waiting way, so that both treat the
    // command alike.
    const used = isWatched ? services : notWatched(services);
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
      run: async () => {
        if (background) return startInBackground(command, context, used);
        // Needs no following at all, so this way skips followPart and the work it does before and
        // after a command.
        if (onlyReads(programs)) return waitFor(command, seconds, context, services.shells);
        // Undefined, either because nothing is watched or because no checks were found, makes
        // runAndWait fall back to the whole text.
        const checksStart = isWatched ? await findLastChecks(command, context) : undefined;
        return runAndWait(command, seconds, context, used, checksStart);
      },
    };
  },
});

/**
 * The environment variables of commands. NO_COLOR keeps programs from printing colour codes, which would only cost the
 * model tokens.
 */
const environmentOf = ({ project }: ToolContext) => ({ VANTRE_PROJECT: project.folder, NO_COLOR: "1" });

/**
 * Starts the command as a task, gives it up to two seconds and then answers with what is known:
 * the result if it has ended, otherwise the task id and the first output.
 */
async function startInBackground(
  command: string,
  context: ToolContext,
  { backgroundCommands, commandChanges, tasks }: BashServices,
): Promise<ToolResult> {
  const { id, outputFile } = await backgroundCommands.start({
    command,
    env: environmentOf(context),
    cwd: context.project.folder,
    chatId: context.chatId,
    toolCallId: context.callId,
    outputFile: () => context.paths.outputFile(`${context.callId}.txt`),
    whenEnded: await commandChanges.beginCommand(context.project, command),
  });
  const { signal } = context;
  await tasks.wait(id, withTimeLimit(signal, FIRST_LOOK_MS));
  // The background command doesn't end with this call by itself. If the user stops the call during
  // the first look, the task must be stopped here, before the throw leaves the function.
  if (signal.aborted) await tasks.control(id)?.stop();
  signal.throwIfAborted();
  const task = { task_id: id, outputFile };
  const printed = stripVTControlCharacters((await readOutput(outputFile)).text).trimEnd();
  const record = tasks.get(id);
  if (record && isOver(record)) {
    const text = `It has ended already, with exit code ${record.exitCode ?? "unknown"}.\n${printed || "(no output)"}`;
    // A failure has to be thrown, as in `answer`, so that the model doesn't take it for a success.
    if (record.status !== "completed") throw new ToolError(text, { outputFile, outputLineCount: 0 });
    return { raw: text, task };
  }
  return {
    raw: task,
    task,
    forModel: `It runs in the background as task ${id}; its output goes to ${outputFile}. You'll be told when it ends. CheckTaskOutput shows what it has printed, WaitForTask waits for it, StopTask ends it.\n${printed ? `It has printed so far:\n${printed}` : "It has printed nothing yet."}`,
  };
}

/**
 * Runs a command in the foreground and follows its changes in up to two parts. With a text of 20
 * characters and `checksStart` 12, characters 0 to 11 are followed as the command and 12 to 19 as
 * checks. With the default the first part is the whole text and there is no second one.
 */
async function runAndWait(
  text: string,
  seconds: number,
  context: ToolContext,
  services: BashServices,
  /** where in the text the last checks begin, which change nothing */
  checksStart = text.length,
): Promise<ToolResult> {
  // Has to be finished before waitFor starts the shell, or early changes would be missed.
  const endChanges = await followPart(text.slice(0, checksStart), context, services);
  let checking: Promise<() => Promise<string>> | undefined;
  /** The last checks count as a command of their own, so what the user saves while they run stays theirs. */
  const beginChecks = () => {
    // Ends the first part before it begins the second, so the two never overlap. If the notice
    // doesn't come, `checking` stays undefined and `end` closes only the first part.
    checking = endChanges().then(() => followPart(text.slice(checksStart), context, notWatched(services)));
    // Keeps a failure from counting as an unhandled rejection while nobody waits for it yet. `end`
    // awaits the same promise and still gets the error.
    checking.catch(() => {});
  };
  const marked = checksStart < text.length ? noticePart(text, checksStart, beginChecks) : undefined;
  // Looking for the notice ends first, because until then `checking` may still be set. The note
  // returned is that of the first part; the checks' own is always empty.
  async function end(): Promise<string> {
    await marked?.endLooking();
    const endChecks = await checking;
    await endChecks?.();
    return endChanges();
  }
  try {
    return await waitFor(marked?.text ?? text, seconds, context, services.shells, end);
  } finally {
    // waitFor calls `end` itself when the command has ended, but not if it throws before that. The
    // second call after a normal run does no harm to the first part, as its end function keeps its
    // promise.
    await end();
  }
}

/** Notes what a command or a part of it changes. Call the returned function when that has ended. */
async function followPart(
  part: string,
  context: ToolContext,
  { fileChanges, commandChanges }: BashServices,
): Promise<() => Promise<string>> {
  // The changes count for the chat that ownerChat names, which needn't be `context.chatId`.
  const chatId = ownerChat(context);
  const check = () => fileChanges.checkAfterCommand(chatId).catch(() => {});
  await fileChanges.beginCommand(chatId).catch(() => {});
  try {
    const whenEnded = await commandChanges.beginCommand(context.project, part, chatId);
    let ended: Promise<string> | undefined;
    // `??=` makes later calls return the first promise, so the end is worked out once. `check`
    // runs whether `whenEnded` succeeds or fails.
    return () => (ended ??= whenEnded().finally(check));
  } catch (error) {
    // No end function reaches the caller in this case, so the check that belongs to
    // `fileChanges.beginCommand` has to happen here.
    await check();
    throw error;
  }
}

async function waitFor(
  text: string,
  seconds: number,
  context: ToolContext,
  shells: Shells,
  whenEnded = async () => "",
): Promise<ToolResult> {
  const { signal, project, callId } = context;
  // An abort listener added to a signal that is already aborted never fires, so the command would
  // run on. There is no `await` between this line and the listener, so no abort can slip in
  // between.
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
    // Runs before the abort is thrown, so the changes of a stopped command are recorded too.
    const note = await whenEnded();
    // If the command was stopped, the model only gets what was shown.
    if (note) context.showOutput(`${note}\n`);
    signal.throwIfAborted();
    return answer(end, output, note, late ? seconds : undefined);
  } finally {
    timer.stop();
    // `once` removes the listener only if it fires. Without this line each finished command would
    // stay attached to the signal.
    signal.removeEventListener("abort", command.stop);
  }
}

/**
 * Turns the end of a command into a result or a ToolError. Only exit code 0 within the time limit
 * is a success; after a stop for time the code no longer counts. The output goes into the error as
 * well, since the model needs it to see what went wrong.
 */
function answer(end: CommandEnd, output: CollectedOutput, note: string, stoppedAfter?: number): ToolResult {
  const { outputFile, isFileCut, outputLineCount = 0 } = output;
  const printed = stripVTControlCharacters(printedText(output) ?? "");
  const notes = [
    outputFile &&
      `[The ${isFileCut ? "beginning of the" : "whole"} output, ${outputLineCount} lines, is in ${outputFile}]`,
    end.leftProcesses && "[What the command left running was ended. Run servers with background: true.]",
    note,
  ].filter(Boolean);
  // Empty entries were filtered out above, so a silent command without notes gives just "(no
  // output)".
  const text = [printed || "(no output)", ...notes].join("\n");
  if (!stoppedAfter && end.code === 0) return { raw: output, forModel: text };
  const failure = stoppedAfter
    ? `The command didn't end within ${stoppedAfter} s and was stopped. Give it a longer timeout or run it with background: true.`
    : `Exit code ${end.code ?? "unknown: the shell was ended"}`;
  throw new ToolError(`${failure}\n${text}`, outputFile ? { outputFile, outputLineCount } : undefined);
}
