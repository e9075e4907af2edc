import type { SeenMessage, SeenRequest } from "./script";

/** What the program itself says in a user's place. */
const REMINDER =
  /^(Your (last|previous) message|You haven't called|<(task-notification|summary|conversation_summary)>)/;
const SUMMARY = /<(?:conversation_)?summary>\n/g;
const PROGRAMS_FRAME = /<(system-reminder|conversation_summary)>|^\[File edited: |ARTIFACT REGISTRY/m;
const REPLACED = /^\[\w+: .* — .*(not shown: .* omitted|contents omitted).*\]$/s;
/** Shorter thoughts can be chance. */
const LEAST_THOUGHT = 40;

/** One turn of an agent, as the calls that it made tell it from others. */
interface Turn {
  /** what the user asked for, with how often it stood in the first request that held it */
  asked: Map<string, number>;
}

/**
 * Reads every request of an agent as the model does, and notes where it wouldn't be told the truth. So no test
 * can pass while the model loses its task or reads what nobody said.
 */
export function createModelReader(windowOf: (model: string) => number | undefined) {
  /** by what the model said and called last: its calls' ids are the program's own */
  const turns = new Map<string, Turn[]>();
  /** results that some answered request held whole */
  const read = new Set<string>();
  const thoughts = new Set<string>();
  /** thoughts that the model has said as well, for instance when it quoted a file that held them */
  const saidAloud = new Set<string>();
  const problems: string[] = [];

  return {
    problems,

    read(request: SeenRequest, tokens: number): void {
      const { messages, model, tools } = request;
      if (!tools.length) return;
      const note = (problem: string) => problems.push(`request ${request.number}: ${problem}`);
      const fresh = messages.slice(messages.findLastIndex(({ role }) => role === "assistant") + 1);
      const results = fresh.flatMap((message) => message.results);

      const window = windowOf(model);
      if (window && tokens > window) note(`${tokens} tokens for a window of ${window}`);

      for (const { id, text } of results)
        if (REPLACED.test(text) && !read.has(id)) note(`the model never saw the result in place of ${text}`);

      const summaries = messages.flatMap(({ role, text }) =>
        role === "user" ? (text.match(SUMMARY) ?? []) : [],
      );
      if (summaries.length > 1) note(`${summaries.length} summaries`);

      for (const { role, text } of messages)
        for (const thought of thoughts)
          if (role === "assistant" && text.includes(thought) && !saidAloud.has(thought))
            note(`a thought is told as said: ${thought.slice(0, 80)}`);

      for (const { role, text } of messages)
        if (role === "assistant" && PROGRAMS_FRAME.test(text))
          note(`the program's words stand as the model's: ${text.slice(0, 80)}`);

      // Two chats can have had the same answer.
      const candidates = (results.length && turns.get(keyOf(messages.at(-1 - fresh.length)))) || [];
      const complaints = candidates.map((turn) => complaintsOf(turn, messages, fresh));
      const best = complaints.findIndex(({ length }) => length === 0);
      const turn = candidates[Math.max(0, best)] ?? { asked: new Map() };
      if (best < 0) complaints[0]?.forEach(note);
      for (const text of wordsOf(fresh)) turn.asked.set(text, countOf(text, messages));
      request.turn = turn;
    },

    /** The model has answered, so it has read the request. */
    answered({ messages, turn }: SeenRequest, answer: Pick<SeenMessage, "text" | "calls">, thought: string) {
      for (const { results } of messages)
        for (const { id, text } of results) if (!REPLACED.test(text)) read.add(id);
      const key = keyOf(answer);
      if (turn) turns.set(key, [...(turns.get(key) ?? []).filter((one) => one !== turn), turn as Turn]);
      if (thought.length >= LEAST_THOUGHT) thoughts.add(thought.trim());
      for (const known of thoughts) if (answer.text.includes(known)) saidAloud.add(known);
    },
  };
}

const keyOf = (said: Pick<SeenMessage, "text" | "calls"> | undefined): string =>
  JSON.stringify([said?.text.trim(), said?.calls.map(({ name, input }) => [name, input])]);

function complaintsOf({ asked }: Turn, messages: SeenMessage[], fresh: SeenMessage[]): string[] {
  return [...asked].flatMap(([text, once]) => {
    const now = countOf(text, messages);
    return now >= 1 && now <= once + countOf(text, fresh)
      ? []
      : [`the user's words stand there ${now} times: ${text.slice(0, 80)}`];
  });
}

/** What stands after a summary is new; what stands before it began the chat. */
function wordsOf(fresh: SeenMessage[]): string[] {
  const texts = fresh.flatMap((message) => message.texts);
  return texts
    .slice(texts.findLastIndex((text) => text.includes("summary>\n")) + 1)
    .filter((text) => text.trim() && !REMINDER.test(text));
}

const countOf = (words: string, messages: SeenMessage[]): number =>
  messages.reduce(
    (sum, { role, texts }) => sum + (role === "user" ? texts.filter((text) => text === words).length : 0),
    0,
  );
