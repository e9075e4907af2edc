import {
  CALL_AFTER_DENIAL,
  CALL_AFTER_FAILED_WRITE,
  CALL_BROKEN_OFF,
  CALL_STOPPED,
  CALL_UNANSWERED,
  CANCELLED_FOR_MESSAGE,
  type ContentBlock,
  findOutputFilePath,
  hostText,
  type PermissionInfo,
  printedText,
  TOOL_CANCELLED_BY_USER,
  type ToolPayload,
} from "../../../contract";
import { endsWithin, linkedAbort } from "../../async/linkedAbort";
import type { Actor } from "../actor";
import type { AgentHooks } from "../agentHooks";
import type { Consent, Decision } from "../permissions/consent";
import { HOST_QUITS, PAGE_GONE } from "../permissions/permissionRequests";
import { checkArguments } from "../tools/checkArguments";
import { readTextFile } from "../tools/fileText";
import {
  Denied,
  type PreparedCall,
  type Tool,
  type ToolContext,
  ToolError,
  type ToolResult,
} from "../tools/tool";
import type { AnswerCall } from "./answer";
import { withText } from "./conversation";
import type { Emit } from "./events";
import { liveOutput } from "./liveOutput";
import { moveLongText } from "./moveLongText";
import { resultText } from "./tokenSize";

/**
 * When the user stops a chat, a running command has this long to end. Vantre's window expects that everything has ended
 * after three seconds.
 */
const COMMANDS_END_MS = 2500;

/** If a call is stopped, the model gets this many characters from the end of its output. */
const MOST_PRINTED = 4000;

export interface CallServices {
  tools: Map<string, Tool>;
  actor: Actor;
  consent: Consent;
  hooks: Pick<AgentHooks, "run">;
  emit: Emit;
  /** returns what the model hasn't been told yet, such as the end of a background task */
  news?(): Promise<string>;
  /**
   * Aborted when the user sends a message during the call. A tool that only waits for something then ends, so that the
   * model can read the message.
   */
  userWrote?: AbortSignal;
}

type ResultBlock = Extract<ContentBlock, { type: "tool_result" }>;

export interface CallsEnd {
  results: ResultBlock[];
  /** The calls that never began. They have no results, so they must be removed from the model's message. */
  left: AnswerCall[];
  /**
   * Whether the model must not go on after these calls: a tool or the user has ended its work, or nobody was there to
   * give consent.
   */
  endsRun: boolean;
  /** whether at least one call was carried out, or answered by the user */
  hasRun: boolean;
}

interface Outcome {
  block: ResultBlock;
  payload: ToolPayload;
  endsRun?: boolean;
  /** whether the tool ran, successfully or not */
  ran?: boolean;
}

/** what the calls of one answer share */
interface Siblings {
  answerId: string;
  /** Whether the user has denied one of the calls. All later calls that need consent are then denied too. */
  hasDenial: boolean;
  /** Whether a file couldn't be written. A later command could then run an old script with the same name. */
  hasFailedWrite: boolean;
}

const NOT_RUN = [CALL_AFTER_DENIAL, CALL_AFTER_FAILED_WRITE];
const WRITES_FILE = ["Write", "Edit", "NotebookEdit"];

/**
 * Runs the tool calls that a model has made in one answer, one after the other. If several calls in a row only read
 * something, they run at the same time.
 */
export async function runCalls(
  calls: AnswerCall[],
  services: CallServices,
  signal: AbortSignal,
): Promise<CallsEnd> {
  const siblings: Siblings = { answerId: calls[0]?.id, hasDenial: false, hasFailedWrite: false };
  const done: Outcome[] = [];
  while (done.length < calls.length && !signal.aborted && !done.some(({ endsRun }) => endsRun)) {
    const next = done.length;
    let end = next + 1;
    if (readsOnly(calls[next], services)) while (end < calls.length && readsOnly(calls[end], services)) end++;
    const outcomes = await Promise.all(
      calls.slice(next, end).map((call) => runCall(call, siblings, services, signal)),
    );
    for (const [index, outcome] of outcomes.entries()) {
      siblings.hasFailedWrite ||=
        outcome.block.is_error === true && WRITES_FILE.includes(calls[next + index].name);
      done.push(outcome.ran ? await withHooks(calls[next + index], outcome, services, signal) : outcome);
    }
  }
  const last = done.at(-1);
  const news = last && !signal.aborted && (await services.news?.().catch(() => ""));
  if (news) done.splice(-1, 1, withWords(last, news, services));
  return {
    results: done.map(({ block }) => block),
    left: calls.slice(done.length),
    endsRun: done.some(({ endsRun }) => endsRun),
    hasRun: done.some(({ block, ran }) => ran || !block.is_error),
  };
}

const readsOnly = ({ name }: AnswerCall, { tools }: CallServices): boolean =>
  tools.get(name)?.readsOnly === true;

async function withHooks(
  { name, input }: AnswerCall,
  outcome: Outcome,
  services: CallServices,
  signal: AbortSignal,
): Promise<Outcome> {
  const { is_error } = outcome.block;
  const content = outcome.block.content as string | ContentBlock[];
  const output =
    typeof content === "string"
      ? content
      : content.map((part) => (part.type === "text" ? part.text : "")).join("\n");
  const added = await services.hooks.run(
    { event: "tool_after", toolName: name, toolInput: input ?? {}, output, success: !is_error },
    services.actor.project,
    signal,
  );
  return added ? withWords(outcome, added, services) : outcome;
}

/** Adds `words` to the result that the model gets. The user sees the result without them. */
function withWords({ block, payload, ...outcome }: Outcome, words: string, { emit }: CallServices): Outcome {
  const content = block.content as string | ContentBlock[];
  const whole = typeof content === "string" ? `${content}\n\n${words}` : withText(content, words);
  const told = { ...payload, ...toldOf(payload, whole) };
  emit({ toolResult: told });
  return { ...outcome, block: { ...block, content: whole }, payload: told };
}

/**
 * Returns the text that the model gets instead of this result when it answers later messages. In it, pictures and files
 * are replaced by notes that say how to see them again.
 */
function toldOf(payload: ToolPayload, content: string | ContentBlock[]): Pick<ToolPayload, "told"> {
  const file = findOutputFilePath(payload);
  const again = file ? `Read ${file}` : "Repeat the call";
  const told =
    typeof content === "string"
      ? content
      : content
          .map((part) =>
            part.type === "text" ? part.text : `[This ${part.type} is sent once. ${again} to see it.]`,
          )
          .join("\n");
  return told === (payload.error ?? printedText(payload.raw) ?? payload.raw) ? {} : { told };
}

/** Runs one call, and reports it to the window. Every failure becomes a text for the model. */
async function runCall(
  call: AnswerCall,
  siblings: Siblings,
  services: CallServices,
  parent: AbortSignal,
): Promise<Outcome> {
  const { actor, consent, emit } = services;
  const { id, name } = call;
  const args = call.input ?? {};
  const abort = linkedAbort(parent);
  const { signal } = abort;
  const live = liveOutput((chunk) =>
    emit({ toolDelta: { toolCallId: id, delta: { type: "partial", payload: { chunk } } } }),
  );
  let isAsking = false;
  const decide = async (info: PermissionInfo, prepared?: PreparedCall) => {
    const asking = { id, name, args, followsDenial: siblings.hasDenial };
    isAsking = true;
    const decision = await consent.decide(info, asking, actor, signal, (asked) => report(prepared, asked));
    isAsking = false;
    siblings.hasDenial ||= decision.kind === "denied" && decision.byUser === true;
    return decision;
  };
  const askFirst = async (info: PermissionInfo) => {
    const decision = await decide(info);
    if (decision.kind === "denied") throw new Denied(decision.reason, decision.endsRun);
    // The window was told of the call together with this question. `prepare` may now find out more about the call, so
    // the window is told again later.
    isReported = false;
  };
  let printed = "";
  const showOutput = (text: string) => {
    printed = (printed + text).slice(-MOST_PRINTED);
    live.add(text);
  };
  const { userWrote } = services;
  const context: ToolContext = { ...actor, callId: id, signal, userWrote, askFirst, showOutput };

  let isReported = false;
  let ran = false;
  const report = (prepared?: PreparedCall, asked?: PermissionInfo) => {
    if (isReported) return;
    isReported = true;
    const { resolvedPath, subject, change } = prepared ?? {};
    const permissionInfo = change ?? asked;
    emit({
      toolCall: {
        toolCallId: id,
        name,
        args,
        answerId: siblings.answerId,
        meta: { call_id: id, ...(resolvedPath && { resolvedPath }), ...(subject && { subject }) },
        ...(permissionInfo ? { permissionInfo } : {}),
        ...(asked ? { permissionRequired: true } : {}),
      },
    });
  };
  const finish = (
    result: ToolPayload,
    content: string | ContentBlock[],
    more: Partial<Outcome> = {},
  ): Outcome => {
    live.stop();
    report();
    const payload = { toolCallId: id, ...result, ...toldOf(result, content) };
    emit({ toolResult: payload });
    const failed = payload.error !== undefined;
    const outputFile = findOutputFilePath(payload);
    return {
      block: {
        type: "tool_result",
        tool_use_id: id,
        content,
        ...(outputFile && { outputFile }),
        ...(failed && { is_error: true }),
      },
      payload,
      ran,
      ...more,
    };
  };
  const fail = (error: string) => finish({ error }, error);
  const deny = (error: string, endsRun?: boolean) =>
    finish({ error, ending: NOT_RUN.includes(error) ? "notRun" : "denied" }, error, { endsRun });

  try {
    if (siblings.hasFailedWrite && name === "Bash")
      return deny(siblings.hasDenial ? CALL_AFTER_DENIAL : CALL_AFTER_FAILED_WRITE);
    const prepared = await prepare(call, services, context);
    const { consent: info } = prepared;
    const decision: Decision = info ? await decide(info, prepared) : { kind: "run" };

    switch (decision.kind) {
      case "denied":
        return deny(decision.reason, decision.endsRun);
      case "answered":
        return finish({ raw: decision.result }, decision.result, { endsRun: decision.endsRun });
      // The tool wanted to change a file. The user accepted only parts of the change, and the window has already
      // written these.
      case "settled":
        return finish(
          { raw: decision.result },
          await withPresentText(decision.result, prepared.resolvedPath, context),
        );
    }
    signal.throwIfAborted();
    // The project's folder may have been renamed while the user was deciding.
    if (info) expectProject(actor);
    report(prepared);
    ran = true;
    const graceMs = readsOnly(call, services) ? 0 : COMMANDS_END_MS;
    const result = await moveLongText(
      await endsWithin(graceMs, signal, prepared.run(decision.isApproved)),
      name,
      context,
    );
    return finish({ raw: result.raw, ...result.task }, contentOf(result), { endsRun: result.endsRun });
  } catch (error) {
    if (signal.aborted) {
      const error = whyStopped(signal.reason, isAsking);
      const why = error === TOOL_CANCELLED_BY_USER ? CANCELLED_FOR_MESSAGE : error;
      return finish(
        { error, ending: "stopped", ...(printed && { printed }) },
        printed ? `${why}\nIt had printed:\n${printed}` : why,
      );
    }
    if (error instanceof Denied) return deny(error.message, error.endsRun);
    if (!(error instanceof ToolError)) return fail(`${name} failed: ${(error as Error).message || error}`);
    const { message, output, raw } = error;
    return finish({ error: message, ...output, ...(raw === undefined ? {} : { raw }) }, message);
  } finally {
    live.stop();
    abort.release();
  }
}

function whyStopped(reason: unknown, isAsking: boolean): string {
  if (reason === TOOL_CANCELLED_BY_USER) return reason;
  if (reason === PAGE_GONE || reason === HOST_QUITS) return CALL_BROKEN_OFF;
  return isAsking ? CALL_UNANSWERED : CALL_STOPPED;
}

function prepare(
  { name, input }: AnswerCall,
  { tools }: CallServices,
  context: ToolContext,
): PreparedCall | Promise<PreparedCall> {
  const tool = tools.get(name);
  if (!tool) {
    const listed = [...tools.values()].filter(({ isUnlisted }) => !isUnlisted).map(({ name }) => name);
    if (name.startsWith("mcp__") && listed.includes("tool_search"))
      throw new ToolError(`You have no tool "${name}" yet. Find it with tool_search.`);
    throw new ToolError(`There is no tool "${name}". You have: ${listed.join(", ")}.`);
  }
  if (!input)
    throw new ToolError(
      "The arguments of this call aren't a JSON object that can be read. Write the call again.",
    );
  expectProject(context);
  return tool.prepare(tool.judgesArguments ? input : checkArguments(tool.parameters, input), context);
}

/**
 * Throws an error if the project's folder was renamed or moved. Without this check, a tool that writes a file would
 * create the old folder again.
 */
function expectProject({ paths }: Actor): void {
  if (!paths.isProjectThere()) throw new ToolError(hostText("projectGone", { folder: paths.resolve(".") }));
}

const contentOf = ({ raw, forModel }: ToolResult): string | ContentBlock[] =>
  forModel ?? (resultText(raw) || "(no output)");

/**
 * Adds the file's present text to a result. The model needs it, since the user may have accepted only parts of its
 * change.
 */
export async function withPresentText(
  result: string,
  path: string | undefined,
  { paths }: Actor,
): Promise<string> {
  if (!path) return result;
  const text = await readTextFile(path, paths.label(path)).catch(() => null);
  await paths.noteRead(path);
  return text === null ? `${result}\nThe file doesn't exist now.` : `${result}\nThe file now holds:\n${text}`;
}
