import {
  ANSWER_CUT,
  ANSWER_EMPTY,
  GETS_NOWHERE,
  type ModelPreset,
  PROVIDER_DECLINED,
  type RequestUsage,
  TOOL_CANCELLED_BY_USER,
} from "../../../contract";
import type { Hooks } from "../../hooks/openHooks";
import type { CallModel, ModelMessage, ModelTool } from "../../models/modelCall";
import type { Actor } from "../actor";
import type { Consent } from "../permissions/consent";
import type { Tool } from "../tools/tool";
import type { Answer } from "./answer";
import { askModel, PromptTooLong, RunFailure } from "./askModel";
import { asRequest, Conversation, hasResults, requestsIn, withText } from "./conversation";
import type { Emit } from "./events";
import { fitContext, learnWindow } from "./fitContext";
import { Headway } from "./headway";
import { isPromptCut } from "./isPromptCut";
import { keepAlive } from "./keepAlive";
import { linkedAbort } from "./linkedAbort";
import { LoopFailure } from "./loopFailure";
import { keepOutput } from "./moveLongText";
import { runCalls } from "./runCalls";
import type { Steering } from "./steering";
import { textTokens } from "./tokenSize";
import { createUsageTotals, type UsageTotals } from "./usage";

export interface ToolLoop {
  callModel: CallModel;
  /** read again before each round, since its budget may change */
  preset: ModelPreset;
  helper?: ModelPreset | null;
  messages: ModelMessage[];
  /** nobody to act for: the model answers in plain text */
  actor?: Actor;
  consent: Consent;
  hooks: Pick<Hooks, "run">;
  /** whose hooks see the user's messages, also where there is no actor */
  projectDir?: string;
  /** asked before each round, since tools come and go */
  tools(): Promise<Tool[]>;
  steering: Steering;
  signal: AbortSignal;
  emit: Emit;
  /** gets what a command needs ready while the model writes its call */
  warmUp(): void;
  /** nobody is there who would try again after a failure */
  isUnattended?: boolean;
  /** ends the loop after so many calls */
  mostCalls?: number;
  /** an answer that was cut at its limit goes on here; a window sees to that itself */
  finishesAnswers?: boolean;
}

export interface LoopEnd {
  usage: RequestUsage;
  /** what the model said last */
  text: string;
  calls: number;
  ranOut: boolean;
}

const GO_ON_OR_END =
  "Your last message was empty. If you still have work to do, issue the next tool call now. If you are done, say so in a sentence.";

const CUT_IN_CALL = (tool: string): string =>
  `Your last message was cut off at the output limit, in the middle of a call of ${tool}. That call wasn't made. Do it in several smaller ones: for a long file, write its beginning first and then add to it.`;

const cutInText = (why: string): string =>
  `Your last message was cut off ${why}. Go on exactly where it stopped, and repeat nothing.`;
const CUT_AT_LIMIT = cutInText("at the output limit");
const BROKEN_OFF = cutInText("by a lost connection, and none of its calls was made");
const MOST_CUT_TEXTS = 10;
/** A model that needs so long for its thoughts rarely comes to an answer. */
const SILENT_COUNTS_AS = 3;

/**
 * Calls the model, runs the tools it asks for and calls it again, until it asks for none. Ends quietly
 * when the signal ends it.
 */
export async function runToolLoop(loop: ToolLoop): Promise<LoopEnd> {
  const { preset, steering, signal, actor } = loop;
  const alive = keepAlive((event) => {
    // Its arguments are still on their way. An answer without calls starts no process.
    if (event.toolCallStart) loop.warmUp();
    loop.emit(event);
  });
  const { emit } = alive;
  const usage = createUsageTotals(preset);
  const conversation = new Conversation(withRequest(loop.messages), 0);
  const headway = new Headway();
  let last: Answer | undefined;
  let text = "";
  let calls = 0;
  let rounds = 0;
  let correctiveIssued = false;
  let isReminded = false;
  let cutTexts = 0;
  let brokenOff = 0;
  /** what an answer has said that goes on in the next */
  let begun = "";
  let kept = 0;
  const keepText =
    actor && ((callId: string, text: string) => keepOutput(actor.paths, `${callId}-${++kept}`, text));

  /** Messages of the user enter here, between two calls of the model. */
  const takeInjections = async (): Promise<void> => {
    const injections = steering.take();
    if (!injections.length) return;
    headway.reset();
    for (const { blocks, typed: prompt } of injections) {
      const added =
        prompt &&
        (await loop.hooks.run({ event: "user_message_submitted", prompt }, loop.projectDir, signal));
      conversation.add(asRequest({ role: "user", content: withText(blocks, added) }));
    }
    emit({ userInjectionApplied: true, appliedInjectionIds: injections.map(({ id }) => id) });
  };

  /** Runs something that the user's next message may break off. */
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

  /** Sends the conversation, and sends it again as long as a refusal for its length makes it shorter. */
  async function ask(tools: ModelTool[], notes: string): Promise<Answer> {
    const { callModel, helper } = loop;
    for (;;) {
      await fitContext(conversation, preset, { callModel, helper, usage, emit, signal, keepText });
      const messages = withNotes(conversation.messages, notes);
      const isPatient = loop.isUnattended === true || rounds > 1;
      const question = { callModel, preset, messages, tools, alive, isPatient, brokenOff, count };
      try {
        return await steered((signal) => askModel({ ...question, signal }));
      } catch (error) {
        if (!(error instanceof PromptTooLong)) throw error;
        learnWindow(error.message, conversation, preset);
      }
    }
  }

  const finish = (ranOut = false): LoopEnd => ({
    usage: {
      ...usage.final(finishReasonOf(last)),
      ...(correctiveIssued ? { silentEosCorrectiveIssued: true } : {}),
    },
    text,
    calls,
    ranOut,
  });

  try {
    while (!signal.aborted) {
      const tools = new Map((await loop.tools()).map((tool) => [tool.name, tool]));
      if (signal.aborted) break;
      const offered = [...tools.values()].map(forModel);
      const notes = notesOn([...tools.values()]);
      conversation.setOverhead(textTokens(JSON.stringify(offered)) + textTokens(notes));
      await takeInjections();
      rounds++;
      const answer = await ask(offered, notes);
      last = answer;
      const before = begun;
      begun = "";
      if (answer.text) text = before + answer.text;
      // Or the user has broken it off, with a message.
      brokenOff = answer.reason === undefined && steering.isEmpty ? brokenOff + 1 : 0;
      const cutTool = answer.discardCutCall();
      const cutNote = cutTool && actor && !hasFilledWindow(answer, preset) ? CUT_IN_CALL(cutTool) : undefined;
      answer.discardCalls(signal.aborted || answer.reason === undefined);
      if (signal.aborted) break;
      if (answer.reason === "content-filter") {
        // Calls that a filter cut short may lack the end of their arguments.
        answer.discardCalls(true);
        throw new RunFailure([PROVIDER_DECLINED, answer.explanation].filter(Boolean).join(": "));
      }

      if (answer.calls.length && actor) {
        const asked = answer.calls;
        const end = await steered((signal) =>
          runCalls(asked, { tools, actor, consent: loop.consent, hooks: loop.hooks, emit }, signal),
        );
        const { results, left, endsRun } = end;
        calls += results.length;
        cutTexts = 0;
        if (left.length) {
          answer.keepCalls(asked.filter((call) => !left.includes(call)));
          emit({ toolCallDiscard: { toolCallIds: left.map(({ id }) => id) } });
        }
        addAnswer(answer, conversation);
        if (results.length) conversation.add({ role: "user", content: withText(results, cutNote) });
        emit({ usageUpdate: usage.live() });
        if (endsRun) break;
        if (headway.isStuck(asked, end, cutNote !== undefined)) throw new RunFailure(GETS_NOWHERE);
        if (loop.mostCalls !== undefined && calls >= loop.mostCalls) return finish(true);
        continue;
      }

      answer.discardCalls(true);
      addAnswer(answer, conversation);
      emit({ usageUpdate: usage.live() });
      if (!steering.isEmpty) continue;
      if (brokenOff) {
        begun = answer.text ? text : before;
        if (answer.text) conversation.add({ role: "user", content: BROKEN_OFF });
        continue;
      }
      if (cutNote) {
        if (headway.isStuck([], { results: [], hasRun: false }, true)) throw new RunFailure(GETS_NOWHERE);
        conversation.add({ role: "user", content: cutNote });
        continue;
      }
      if (loop.finishesAnswers && answer.reason === "length") {
        cutTexts += answer.text.trim() ? 1 : SILENT_COUNTS_AS;
        if (cutTexts > MOST_CUT_TEXTS) throw new RunFailure(ANSWER_CUT);
        begun = answer.text ? text : before;
        conversation.add({ role: "user", content: CUT_AT_LIMIT });
        continue;
      }
      const reminder = [...tools.values()].find((tool) => tool.reminder)?.reminder;
      if (reminder && !isReminded && answer.reason === "stop") {
        isReminded = true;
        conversation.add({ role: "user", content: reminder });
        continue;
      }
      if (answer.text.trim() || answer.reason !== "stop") break;
      if (rounds > 1 && !correctiveIssued) {
        correctiveIssued = true;
        // A text that broke off at its very end needs nothing more, and is still the answer.
        begun = before;
        conversation.add({ role: "user", content: GO_ON_OR_END });
        continue;
      }
      if (text.trim() || answer.reasoning) break;
      throw new RunFailure(ANSWER_EMPTY);
    }
    return finish();
  } catch (error) {
    if (signal.aborted) return finish();
    throw new LoopFailure(error, usage.final(undefined));
  } finally {
    alive.stop();
  }
}

/** Whoever sends a single task needn't mark it. */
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

/** What the givers of tools say about them. */
export const notesOn = (tools: readonly Tool[]): string =>
  [...new Set(tools.flatMap(({ notes }) => notes ?? []))].join("\n\n");

/** They follow the instructions, so that a conversation begins alike in every round. */
export function withNotes(messages: ModelMessage[], notes: string): ModelMessage[] {
  if (!notes) return messages;
  const first = messages.findIndex(({ role }) => role !== "system");
  return messages.toSpliced(first < 0 ? messages.length : first, 0, { role: "system", content: notes });
}

/** Then the answer had no room because of the prompt, and making the call smaller wouldn't help. */
const hasFilledWindow = ({ usage }: Answer, { max_tokens = 0 }: ModelPreset): boolean =>
  max_tokens > 0 && (usage.inputTokens ?? 0) + (usage.outputTokens ?? 0) >= max_tokens - 2;

function addAnswer(answer: Answer, conversation: Conversation): void {
  const message = answer.message();
  if (message) conversation.add(message);
}

/** Where the provider tells no figures, such as for a broken-off answer, they are estimated. */
function countUsage(
  answer: Answer,
  conversation: Conversation,
  usage: UsageTotals,
  preset: ModelPreset,
): void {
  if (answer.firstPartAt === undefined) return;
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
    streamedMs: performance.now() - answer.firstPartAt,
  });
  if (inputTokens && !isCut) conversation.measured(inputTokens);
}

const finishReasonOf = (answer: Answer | undefined): string | undefined =>
  answer?.calls.length || answer?.reason === "tool-calls" ? "tool_calls" : answer?.reason;
