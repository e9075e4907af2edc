/**
 * When a conversation gets too long for the model, a summary replaces its older messages. For this, these messages are
 * turned into a text, which a model then summarises. The text consists of "steps", such as a tool call or its result.
 */

import {
  frameSummary,
  getUsableInputWindow,
  type ModelPreset,
  readSummaryFrame,
  stripThinkTags,
  withoutSummaryTags,
} from "../../../contract";
import { startAwakeTimer } from "../../../contract/awakeTimer";
import { withTimeLimit } from "../../async/linkedAbort";
import type { CallModel, ModelMessage, ModelUsage } from "../../models/modelCall";
import { askModel, type Question } from "./askModel";
import { blocksOf, type Conversation, hasResults, requestsIn } from "./conversation";
import { messageTokens, shownText, textTokens } from "./tokenSize";

/**
 * In characters. If the text is too long for the model that summarises it, its steps are shortened, but no step gets
 * shorter than this. If that isn't enough, the oldest steps are left out.
 */
const LEAST_SHOWN = 200;
/**
 * The text may fill this part of the model's context window. The rest is a reserve, since the text's size is only
 * estimated.
 */
const INPUT_SHARE = 0.75;
const USUAL_WINDOW = 50_000;
const LONGEST_LIST = 4000;
/** time limit for the whole summary, however many models try to write it */
const WAIT_MS = 5 * 60_000;
/**
 * If a model sends nothing for this long, it's given up. The shorter time applies if another model can take its place.
 */
const SILENCE_MS = 2 * 60_000;
const HELPER_SILENCE_MS = 60_000;
/** In characters. A summary is written to make room in the conversation, so it mustn't be long itself. */
const LONGEST_SUMMARY = 12_000;

const instructions = (words: number): string =>
  `You summarise the work of a coding agent, so that it can go on without the earlier messages. Write down, in this order: what was asked for and any rule that was given; what was decided and why; what was done, with every file that was written; what is known that later steps need (names, values, error texts); what is left to do. Leave out greetings and the text of files. The agent reads nothing else of what you summarise. Write at most ${words} words.`;

export interface SummaryServices {
  callModel: CallModel;
  preset: ModelPreset;
  /** writes the summary if the first model can't, for whatever reason */
  standIn?: ModelPreset;
  signal: AbortSignal;
  onUsage(usage: ModelUsage, preset: ModelPreset): void;
}

/** A range of messages that one summary could replace. */
export interface Foldable {
  from: number;
  to: number;
  /** how much room the summary would make; the user's requests in these messages aren't counted, since they are kept */
  tokens: number;
}

/**
 * Finds the older messages that a summary can replace. Two kinds of messages stay: those that the model hasn't answered
 * yet, and before them the newest ones, up to a size of `kept` tokens.
 */
export function findFoldable({ messages, unreadFrom }: Conversation, kept: number): Foldable {
  const from = messages.findIndex(({ role }) => role !== "system");
  // If the unread messages hold the results of tool calls, the message with these calls must stay too.
  const hasUnreadResults = messages.slice(unreadFrom).some(hasResults);
  let to = Math.max(from, hasUnreadResults ? unreadFrom - 1 : unreadFrom);
  let size = messages.slice(to, unreadFrom).reduce((sum, message) => sum + messageTokens(message), 0);
  for (let index = to - 1; index > from; index--) {
    size += messageTokens(messages[index]);
    if (size > kept) break;
    if (!hasResults(messages[index])) to = index;
  }
  const folded = messages.slice(from, to);
  const tokens = folded.reduce((sum, message) => sum + messageTokens(message), 0);
  return { from, to, tokens: tokens - messageTokens({ role: "user", content: requestsIn(folded) }) };
}

/**
 * Replaces older messages with a single one, which holds the user's requests word for word, and a summary of the rest.
 * Returns the summary.
 *
 * If no model manages to write a summary, a list of the newest steps takes its place.
 */
export async function summarize(
  conversation: Conversation,
  { from, to, tokens }: Foldable,
  { preset, standIn, signal: stop, ...services }: SummaryServices,
): Promise<string | undefined> {
  const folded = conversation.messages.slice(from, to);
  const steps = folded.map((message) => transcribe(message, conversation.putAside));
  // The summary has at most one character for each token that it replaces. Most tokens are several characters long, so
  // it takes much less room than the messages.
  const most = Math.min(LONGEST_SUMMARY, Math.floor(tokens));
  const signal = withTimeLimit(stop, WAIT_MS);
  const ask = async (preset: ModelPreset, isHelper: boolean): Promise<string> => {
    if (signal.aborted) return "";
    const end = new AbortController();
    const giveUp = () => end.abort();
    const watch = startAwakeTimer(isHelper ? HELPER_SILENCE_MS : SILENCE_MS, giveUp);
    return askForSummary(steps.flat(), most, {
      ...services,
      preset,
      signal: AbortSignal.any([signal, end.signal]),
      onSign: watch.refresh,
      // A helper that fails isn't asked again, since the other model can write the summary at once.
      onRetry: isHelper ? giveUp : watch.refresh,
    })
      .catch(() => "")
      .finally(watch.stop);
  };
  const written = (standIn && (await ask(preset, true))) || (await ask(standIn ?? preset, false));
  if (stop.aborted) return undefined;
  const summary = clip(withoutSummaryTags(written) || withoutSummaryTags(listSteps(folded, steps)), most);
  conversation.fold(from, to, {
    role: "user",
    content: [...requestsIn(folded), { type: "text", text: frameSummary(summary) }],
  });
  return summary;
}

/** Returns an empty text if no complete summary came. */
async function askForSummary(
  steps: string[],
  most: number,
  {
    callModel,
    preset,
    signal,
    onUsage,
    onSign,
    onRetry,
  }: Omit<SummaryServices, "standIn"> & { onSign(): void; onRetry(): void },
): Promise<string> {
  const text = joinWithin((getUsableInputWindow(preset) || USUAL_WINDOW) * INPUT_SHARE, steps);
  const question: Question = {
    callModel,
    preset,
    messages: [
      { role: "system", content: instructions(Math.max(100, Math.floor(most / 8))) },
      { role: "user", content: text },
    ],
    tools: [],
    emit: ({ transientRetry, rateLimitWait }) => {
      if (transientRetry?.kind === "silent") return;
      if (transientRetry || rateLimitWait) onRetry();
      else onSign();
    },
    signal,
    isPatient: true,
    brokenOff: 0,
    count: ({ usage }) => onUsage(usage, preset),
  };
  let answer = await askModel(question);
  while (answer.reason === undefined && !signal.aborted) {
    question.brokenOff++;
    answer = await askModel(question);
  }
  // A summary ends with what is left to do. Without its end it's useless.
  return [undefined, "length", "content-filter"].includes(answer.reason)
    ? ""
    : stripThinkTags(answer.text).trim();
}

function listSteps(messages: ModelMessage[], steps: string[][]): string {
  const earlier = messages
    .flatMap(blocksOf)
    .flatMap((block) => (block.type === "text" && readSummaryFrame(block.text)) || []);
  const done = steps
    .filter((_, index) => messages[index].role === "assistant")
    .flat()
    .map((step) => clip(step, LEAST_SHOWN));
  return [...earlier, "The newest steps since then:", done.join("\n").slice(-LONGEST_LIST)].join("\n\n");
}

/** Shortens a text by removing its middle, which says the least. */
const clip = (text: string, most: number): string =>
  text.length > most ? `${text.slice(0, most / 2)}…${text.slice(-most / 2)}` : text;

/** Joins the texts, and shortens the longest first until all fit into `room` tokens. */
function joinWithin(room: number, texts: string[]): string {
  let joined = texts.join("\n");
  for (let longest = joined.length / 2; textTokens(joined) > room && longest > LEAST_SHOWN; longest /= 2)
    joined = texts.map((text) => clip(text, longest)).join("\n");
  const excess = textTokens(joined) / room;
  return excess > 1 ? `…${joined.slice(-joined.length / excess)}` : joined;
}

/**
 * The conversation holds only short notes in place of some old tool results. `putAside` has the whole
 * results, and the returned text contains these.
 */
const transcribe = (message: ModelMessage, putAside: ReadonlyMap<string, unknown>): string[] =>
  blocksOf(message).map((block) => {
    switch (block.type) {
      case "text":
        return `${message.role === "user" ? "User" : "Agent"}: ${block.text}`;
      case "tool_use":
        return `Agent calls ${block.name} ${JSON.stringify(block.input)}`;
      case "tool_result":
        return `${block.is_error ? "It failed" : "Result"}: ${shownText(putAside.get(block.tool_use_id) ?? block.content)}`;
      default:
        return `[${block.type}]`;
    }
  });
