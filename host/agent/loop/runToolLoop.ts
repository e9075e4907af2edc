import { type ModelPreset, type RequestUsage, TOOL_CANCELLED_BY_USER } from "../../../contract";
import { linkedAbort } from "../../async/linkedAbort";
import type { CallModel, ModelMessage, ModelTool } from "../../models/modelCall";
import type { Project } from "../../storage/knownProjects";
import type { Actor } from "../actor";
import type { AgentHooks } from "../agentHooks";
import type { Consent } from "../permissions/consent";
import type { Tool } from "../tools/tool";
import type { Answer } from "./answer";
import { askModel, PromptTooLong, RunFailure } from "./askModel";
import { asRequest, Conversation, hasResults, requestsIn, withText } from "./conversation";
import type { Emit } from "./events";
import { fitContext, learnWindow } from "./fitContext";
import { isPromptCut } from "./isPromptCut";
import { LoopFailure } from "./loopFailure";
import { keepOutput } from "./moveLongText";
import { runCalls } from "./runCalls";
import type { Steering } from "./steering";
import { textTokens } from "./tokenSize";
import { createUsageTotals, type UsageTotals } from "./usage";
import { NO_PAST, type Round, whatNext } from "./whatNext";

export interface ToolLoop {
  callModel: CallModel;
  /** The model's settings. Read them before each request, since the limits may change during the run. */
  preset: ModelPreset;
  /** the user's model for small work, such as summaries */
  helper?: ModelPreset | null;
  messages: ModelMessage[];
  /** the agent that the tools run for; without one, the model only answers in text */
  actor?: Actor;
  consent: Consent;
  hooks: Pick<AgentHooks, "run">;
  /** The project whose hooks are told of the user's messages. It's given separately, since there may be no `actor`. */
  project?: Project;
  /** called before each request to the model, since the available tools can change */
  tools(): Promise<Tool[]>;
  steering: Steering;
  /** returns what the model hasn't been told yet, such as the end of a background task */
  news?(): Promise<string>;
  signal: AbortSignal;
  emit: Emit;
  /** prepares a shell while the model is still writing a tool call */
  warmUp(): void;
  /** whether nobody is there to try again after a failure */
  isUnattended?: boolean;
  /** the number of tool calls after which the loop ends */
  mostCalls?: number;
  /** whether an answer that was cut at the output limit is continued */
  finishesAnswers?: boolean;
}

export interface LoopEnd {
  usage: RequestUsage;
  /** the model's last text */
  text: string;
  calls: number;
  /** whether the loop ended because of `mostCalls` */
  ranOut: boolean;
}

/**
 * Asks the model and runs the tool calls in its answers, again and again, until `whatNext` or the signal ends the loop.
 */
export async function runToolLoop(loop: ToolLoop): Promise<LoopEnd> {
  const { preset, steering, signal, actor } = loop;
  const emit: Emit = (event) => {
    if (event.toolCallStart) loop.warmUp();
    loop.emit(event);
  };
  const usage = createUsageTotals(preset);
  const conversation = new Conversation(withRequest(loop.messages), 0);
  let past = NO_PAST;
  let last: Answer | undefined;
  let text = "";
  /** the text so far of an answer that the model is asked to continue */
  let begun = "";
  let calls = 0;
  let kept = 0;
  const keepText =
    actor && ((callId: string, text: string) => keepOutput(actor.paths, `${callId}-${++kept}`, text));

  /** The user can write further messages while the model works. This adds the new ones to the conversation. */
  const takeInjections = async (): Promise<void> => {
    const injections = steering.take();
    if (!injections.length) return;
    for (const { blocks, typed: prompt } of injections) {
      const added =
        prompt && (await loop.hooks.run({ event: "user_message_submitted", prompt }, loop.project, signal));
      conversation.add(asRequest({ role: "user", content: withText(blocks, added) }));
    }
    emit({ userInjectionApplied: true, appliedInjectionIds: injections.map(({ id }) => id) });
  };

  /** Runs `work`, and interrupts it if the user wants a waiting message to be read at once. */
  async function steered<T>(work: (signal: AbortSignal) => Promise<T>): Promise<T> {
    const abort = linkedAbort(signal);
    const release = steering.during(() => abort.abort(TOOL_CANCELLED_BY_USER));
    try {
      return await work(abort.signal);
    } finally {
      release();
      abort.release();
    }
  }

  const count = (answer: Answer) => countUsage(answer, conversation, usage, preset);

  /** Asks the model. If the server refuses the conversation as too long, shortens it and asks again. */
  async function ask(tools: Tool[]): Promise<Answer> {
    const { callModel, helper } = loop;
    const offered = tools.map(forModel);
    const notes = notesOn(tools);
    conversation.setOverhead(textTokens(JSON.stringify(offered)) + textTokens(notes));
    await takeInjections();
    for (;;) {
      await fitContext(conversation, preset, { callModel, helper, usage, emit, signal, keepText });
      const question = {
        callModel,
        preset,
        messages: withNotes(conversation.messages, notes),
        tools: offered,
        emit,
        isPatient: loop.isUnattended === true || last !== undefined,
        brokenOff: past.counts.brokenOff ?? 0,
        count,
      };
      try {
        return await steered((signal) => askModel({ ...question, signal }));
      } catch (error) {
        if (!(error instanceof PromptTooLong)) throw error;
        learnWindow(error.message, conversation, preset);
      }
    }
  }

  async function run(answer: Answer, tools: Map<string, Tool>): Promise<Round["calls"]> {
    const asked = answer.calls;
    if (!asked.length || !actor) return undefined;
    const end = await steered((signal) =>
      runCalls(asked, { ...loop, tools, actor, emit, userWrote: steering.userWrote }, signal),
    );
    calls += end.results.length;
    if (end.left.length) {
      answer.keepCalls(asked.filter((call) => !end.left.includes(call)));
      emit({ toolCallDiscard: { toolCallIds: end.left.map(({ id }) => id) } });
    }
    return { ...end, asked };
  }

  const finish = (ranOut = false): LoopEnd => ({
    usage: usage.final(finishReasonOf(last)),
    text,
    calls,
    ranOut,
  });

  try {
    while (!signal.aborted) {
      const tools = new Map((await loop.tools()).map((tool) => [tool.name, tool]));
      if (signal.aborted) break;
      const isFirst = !last;
      const answer = await ask([...tools.values()].filter(({ isUnlisted }) => !isUnlisted));
      last = answer;
      const endsCorrupted = answer.takeBack(CORRUPTED_CALL);
      begun += answer.text;
      if (answer.text) text = begun;
      const cutTool = answer.discardCutCall();
      // An interrupted answer may hold calls with incomplete arguments.
      const isWhole = answer.reason !== undefined && answer.reason !== "content-filter";
      answer.discardCalls(signal.aborted || !isWhole || !actor);
      if (signal.aborted) break;

      const ran = await run(answer, tools);
      emit({ usageUpdate: usage.live() });

      const round: Round = {
        answer,
        calls: ran,
        cutTool: actor && cutTool,
        endsCorrupted,
        userWrote: !steering.isEmpty,
        isFirst,
        hasSpoken: text.trim() !== "",
        isUsedUp: loop.mostCalls !== undefined && calls >= loop.mostCalls,
        reminder: [...tools.values()].find((tool) => tool.reminder)?.reminder,
        finishesAnswers: loop.finishesAnswers === true,
      };
      const decision = whatNext(round, past);
      past = decision.past;
      const { next } = decision;
      if (next.step === "done") return finish(next.ranOut);
      if (next.step === "fail") throw new RunFailure(next.message);
      if (next.hidden) {
        text = text.slice(0, -next.hidden.length);
        emit({ textTakenBack: next.hidden });
      }
      if (!ran) emit({ textGoesOn: next.continues === true });
      if (!next.continues) begun = "";
      const message = answer.message();
      if (message) conversation.add(message);
      const told = ran?.results.length ? withText(ran.results, next.words) : next.words;
      if (told) conversation.add({ role: "user", content: told });
    }
    return finish();
  } catch (error) {
    if (signal.aborted) return finish();
    throw new LoopFailure(error, usage.final(undefined));
  }
}

/** MiniMax models sometimes put a corrupted token where a tool call should end. */
const CORRUPTED_CALL = /\]<\]minimax\[>\[(?:\s*<\/(?:invoke|tool_call|minimax:tool_call)>)*[\s.]*$/;

/**
 * When a conversation gets too long, a summary replaces its older messages. This marks the user's request, so that it
 * isn't replaced. An agent that a chat has started gets its task in a message, and this message counts as the request.
 */
function withRequest(messages: ModelMessage[]): ModelMessage[] {
  const last = messages.findLastIndex((message) => message.role === "user" && !hasResults(message));
  return last < 0 || requestsIn(messages).length
    ? [...messages]
    : messages.with(last, asRequest(messages[last]));
}

export const forModel = ({ name, description, parameters }: Tool): ModelTool => ({
  name,
  description,
  parameters: parameters as unknown as Record<string, unknown>,
});

export const notesOn = (tools: readonly Tool[]): string =>
  [...new Set(tools.flatMap(({ notes }) => notes ?? []))].join("\n\n");

/**
 * Inserts the tools' usage notes after the system messages, always in the same place, so that the provider's cache
 * stays valid.
 */
export function withNotes(messages: ModelMessage[], notes: string): ModelMessage[] {
  if (!notes) return messages;
  const first = messages.findIndex(({ role }) => role !== "system");
  return messages.toSpliced(first < 0 ? messages.length : first, 0, { role: "system", content: notes });
}

/** Adds the tokens of an answer to those of the whole run. Estimates the numbers that the provider doesn't report. */
function countUsage(
  answer: Answer,
  conversation: Conversation,
  usage: UsageTotals,
  preset: ModelPreset,
): void {
  if (!answer.hasBegun) return;
  const { inputTokens, outputTokens, cachedInputTokens = 0 } = answer.usage;
  const promptTokens = inputTokens ?? conversation.tokens;
  const isCut = isPromptCut(inputTokens, conversation, preset);
  usage.add({
    isCut,
    usage: {
      ...answer.usage,
      inputTokens: promptTokens,
      outputTokens: outputTokens ?? textTokens(answer.text + answer.reasoning),
      cachedInputTokens,
    },
    estimated: inputTokens === undefined || outputTokens === undefined,
  });
  if (inputTokens && !isCut) conversation.measured(inputTokens);
}

const finishReasonOf = (answer: Answer | undefined): string | undefined =>
  answer?.calls.length || answer?.reason === "tool-calls" ? "tool_calls" : answer?.reason;
