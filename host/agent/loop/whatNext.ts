import { ANSWER_CUT, ANSWER_EMPTY, ANSWER_MISSING, GETS_NOWHERE, PROVIDER_DECLINED } from "../../../contract";
import type { Answer, AnswerCall } from "./answer";
import type { CallsEnd } from "./runCalls";

/**
 * An agent works in rounds. In each round the model gives an answer, and the tool calls in this answer are carried out.
 * After each round, `whatNext` decides whether there is another one.
 */
export interface Round {
  answer: Pick<Answer, "text" | "reasoning" | "reason" | "explanation">;
  calls?: Pick<CallsEnd, "results" | "hasRun" | "endsRun"> & { asked: AnswerCall[] };
  /** the tool whose call was cut off at the output limit */
  cutTool?: string;
  /** whether the answer ended with a corrupted token in place of a call */
  endsCorrupted?: boolean;
  /** whether a message of the user is waiting to be read */
  userWrote: boolean;
  isFirst: boolean;
  /** whether the model has written any text in this run */
  hasSpoken: boolean;
  /** whether the run has reached its limit of tool calls */
  isUsedUp: boolean;
  /** a text with which a tool reminds the model of something before the run ends */
  reminder?: string;
  /** whether an answer that was cut at the output limit is continued */
  finishesAnswers: boolean;
}

export type Next =
  /**
   * Asks the model again. If `words` are given, it gets them as a message. If `continues` is set, what it writes next
   * belongs to the same answer. `hidden` is the end of its last text that the user shouldn't see.
   */
  | { step: "ask"; words?: string; continues?: boolean; hidden?: string }
  | { step: "done"; ranOut?: boolean }
  | { step: "fail"; message: string };

/** What must be known of the earlier rounds. */
export interface Past {
  counts: Partial<Record<RuleName, number>>;
  /**
   * The calls of the last round and their results, as one text. It's empty if the calls did anything other
   * than read files. If the next round's text is the same, the model makes no progress.
   */
  read: string;
}

export const NO_PAST: Past = { counts: {}, read: "" };

type RuleName =
  | "declined"
  | "ended"
  | "stuck"
  | "usedUp"
  | "cutInCall"
  | "newToRead"
  | "brokenOff"
  | "cutInText"
  | "calledInText"
  | "reminded"
  | "answered"
  | "silent"
  | "saidBefore";

interface Rule {
  name: RuleName;
  /**
   * Whether the rule applies to this round. If so, the rule's count goes up by one, or by the returned number. `isVain`
   * is true if the round has brought no progress.
   */
  concerns(round: Round & { isVain: boolean }): boolean | number;
  /**
   * Decides what happens, given how often the rule has applied so far. If it returns undefined, the next rules decide.
   */
  next(round: Round, count: number): Next | undefined;
  /**
   * Set if the rule's count lasts for the whole run. All other counts begin again at zero when the model makes
   * progress.
   */
  countsWholeRun?: true;
}

const ask = (words?: string): Next => ({ step: "ask", words });
const goOn = (words?: string): Next => ({ step: "ask", words, continues: true });
const fail = (message: string): Next => ({ step: "fail", message });
const DONE: Next = { step: "done" };

const CUT_IN_CALL = (tool: string): string =>
  `Your last message was cut off at the output limit, in the middle of a call of ${tool}. That call wasn't made. Do it in several smaller ones: for a long file, write its beginning first and then add to it.`;
const cutInText = (why: string): string =>
  `Your last message was cut off ${why}. Go on exactly where it stopped, and repeat nothing.`;
const CUT_AT_LIMIT = cutInText("at the output limit");
const BROKEN_OFF = cutInText("by a lost connection, and none of its calls was made");
const CALLED_IN_TEXT =
  "Your last message ended with a tool call written as text or corrupted, so nothing was executed. Re-issue that call using the native tool-calling mechanism.";
/** Matches the calls at the end of an answer that the model wrote as text. */
const CALLS_IN_TEXT = /(?:<tool_call>(?:(?!<tool_call>).)*<\/tool_call>\s*)+$/is;
const GO_ON_OR_END =
  "Your last message was empty. If you still have work to do, issue the next tool call now. If you are done, say so in a sentence.";

/**
 * The rules that decide what happens after a round. They are tried in this order. The first rule that applies and whose
 * `next` returns a step decides.
 */
const RULES: Rule[] = [
  {
    // The provider declined to answer, and would do so again.
    name: "declined",
    concerns: ({ answer }) => answer.reason === "content-filter",
    next: ({ answer }) => fail([PROVIDER_DECLINED, answer.explanation].filter(Boolean).join(": ")),
  },
  {
    // A tool or the user has ended the run, or nobody was there to give consent.
    name: "ended",
    concerns: ({ calls }) => calls?.endsRun === true,
    next: () => DONE,
  },
  {
    // The model makes no progress, but each round costs money. A round whose call was cut off at the output limit costs
    // most, so it counts as seven.
    name: "stuck",
    concerns: ({ isVain, cutTool, calls }) => isVain && (cutTool && !calls?.hasRun ? 7 : 1),
    next: (_, count) => (count >= 25 ? fail(GETS_NOWHERE) : undefined),
  },
  {
    name: "usedUp",
    concerns: ({ isUsedUp }) => isUsedUp,
    next: () => ({ step: "done", ranOut: true }),
  },
  {
    // The model can't see that its call was cut off, and would write an equally long one again.
    name: "cutInCall",
    concerns: ({ cutTool }) => cutTool !== undefined,
    next: ({ cutTool = "" }) => ask(CUT_IN_CALL(cutTool)),
  },
  {
    // The model hasn't read the results of its calls yet, or the user's new message.
    name: "newToRead",
    concerns: ({ calls, userWrote }) => calls !== undefined || userWrote,
    next: () => ask(),
  },
  {
    // The answer was interrupted, so the model continues it. `askModel` gives up if that happens too often.
    name: "brokenOff",
    concerns: ({ answer }) => answer.reason === undefined,
    next: ({ answer }) => goOn(answer.text ? BROKEN_OFF : undefined),
  },
  {
    // If the model was cut off before it wrote any text, it will hardly ever finish. So such a round counts as 34, and
    // the third one ends the run.
    name: "cutInText",
    concerns: ({ answer, finishesAnswers }) =>
      finishesAnswers && answer.reason === "length" && (answer.text.trim() ? 1 : 34),
    next: ({ answer }, count) =>
      count > 100 || isGoingRound(answer.text) ? fail(ANSWER_CUT) : goOn(CUT_AT_LIMIT),
  },
  {
    // Models that write a call as text believe that it was made, and end their answer.
    name: "calledInText",
    concerns: ({ answer, endsCorrupted }) => endsCorrupted === true || /<\/tool_call>\s*$/i.test(answer.text),
    next: ({ answer, endsCorrupted }, count) => {
      // An answer can also end with an example of a call, so the model is asked only once.
      if (!endsCorrupted)
        return count === 1
          ? { step: "ask", words: CALLED_IN_TEXT, hidden: CALLS_IN_TEXT.exec(answer.text)?.[0] }
          : undefined;
      return count > 3 || isCorrectionOff() ? fail(ANSWER_MISSING) : ask(CALLED_IN_TEXT);
    },
  },
  {
    // The model is reminded only once, since it may have a reason to end anyway.
    name: "reminded",
    concerns: ({ reminder, answer }) => reminder !== undefined && answer.reason === "stop",
    next: ({ reminder }, count) => (count === 1 ? ask(reminder) : undefined),
    countsWholeRun: true,
  },
  {
    name: "answered",
    concerns: ({ answer }) => answer.text.trim() !== "" || answer.reason !== "stop",
    next: () => DONE,
  },
  {
    // Some models say nothing after a call although they have more to do. They continue when asked.
    name: "silent",
    concerns: ({ isFirst }) => !isFirst,
    next: (_, count) => (count === 1 ? goOn(GO_ON_OR_END) : undefined),
    countsWholeRun: true,
  },
  {
    // An empty answer isn't a failure if the model has written text earlier, or has at least thought.
    name: "saidBefore",
    concerns: ({ hasSpoken, answer }) => hasSpoken || answer.reasoning !== "",
    next: () => DONE,
  },
];

/** Pass the returned `past` to the next call of this function. */
export function whatNext(round: Round, past: Past): { next: Next; past: Past } {
  const { calls, cutTool, userWrote } = round;
  const read = calls ? readBy(calls) : past.read;
  const isVain = cutTool !== undefined || (calls !== undefined && (!calls.hasRun || isSame(read, past.read)));
  const isAhead = calls !== undefined && !isVain;
  const counts = { ...past.counts };
  if (isAhead || userWrote)
    for (const { name, countsWholeRun } of RULES) if (!countsWholeRun) delete counts[name];
  for (const rule of RULES) {
    const weight = Number(rule.concerns({ ...round, isVain }));
    if (!weight) continue;
    const count = (counts[rule.name] ?? 0) + weight;
    counts[rule.name] = count;
    const next = rule.next(round, count);
    if (next) return { next, past: { counts, read } };
  }
  return { next: fail(ANSWER_EMPTY), past };
}

const isCorrectionOff = (): boolean =>
  /^\s*(1|true)\s*$/i.test(process.env.VANTRE_DISABLE_MINIMAX_AUTOCONTINUE ?? "");

/** Some models repeat the same few sentences, and would never stop. */
function isGoingRound(text: string): boolean {
  const last = text.slice(-200);
  return last.length === 200 && text.slice(-12_000).split(last).length > 10;
}

/** Repeating a call of these tools returns nothing new. Other tools may be repeated to wait for something. */
const READS_FILES = new Set(["Read", "ReadRange", "Grep", "Glob"]);

const readBy = ({ asked, results }: NonNullable<Round["calls"]>): string =>
  asked.every(({ name }) => READS_FILES.has(name))
    ? JSON.stringify([asked.map(({ name, input }) => [name, input]), results.map(({ content }) => content)])
    : "";

const isSame = (read: string, before: string): boolean => read !== "" && read === before;
