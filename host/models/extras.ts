/**
 * What a request can do without, when a server refuses it. "bare answers" are earlier answers that come back
 * without reasoning, and "words after results" the user's where the assistant has said nothing to a call's result:
 * a server that refuses those gets more, not less.
 */
export type Extra =
  | "sampling"
  | "reasoning"
  | "summary"
  | "thoughts"
  | "returned reasoning"
  | "bare answers"
  | "usage"
  | "words after results"
  | "pictures of tools";

/** Words of refusals, the narrower ones first. */
const REFUSALS: [Extra, RegExp][] = [
  // an account without the right to see summaries, of a vendor that otherwise gives them
  ["summary", /reasoning.?summar/i],
  [
    "bare answers",
    /reasoning.content.{0,60}(must be passed|is missing|is required)|missing.{0,20}reasoning.content/i,
  ],
  // signed or encrypted reasoning that no longer fits, such as after a shortened history
  ["thoughts", /signature|encrypted.content|thinking.{0,20} blocks?\b|bound to a different/i],
  ["words after results", /role.{0,3}user.{0,3} after role.{0,3}tool|roles must alternate/i],
  ["usage", /stream_options|include_usage/],
  [
    "pictures of tools",
    /images?( input)? (is|are) not supported|n[o']t support.{0,9} images?\b|not a multi-?modal|variant .image_url|for image input/i,
  ],
  ["reasoning", /reasoning.?effort/i],
  ["returned reasoning", /reasoning(?!.?effort)/i],
  ["reasoning", /reasoning|thinking|effort/i],
  ["sampling", /temperature|top_p/i],
];

/** What a refusal names of the things that the request may have held. */
export function refusedExtra(
  status: number | undefined,
  text: string,
  wasSent: (extra: Extra) => boolean,
): Extra | undefined {
  if (status !== 400 && status !== 422) return undefined;
  return REFUSALS.find(([extra, words]) => words.test(text) && wasSent(extra))?.[0];
}

/** The ways in which servers word it. What is taken off a whole window says nothing of the model's own limit. */
const MOST_TOKENS =
  /(?:\d > |<= ?|\bat most |\bup to |less than or equal to |between \d+ and |\[\d+, ?|\b(?:exceeds?|greater than|larger than) (?:the )?|(?:maximum|limit)(?: allowed| value)* (?:of|is) )[`'"]?(\d+)\b(?! -)/i;

/** Below this an answer would end before it has said anything. */
const SHORTEST_ANSWER = 256;

/**
 * A shorter answer that the server would give. A gateway holds the whole limit against the credit; others refuse one
 * that their model can't reach. Both tell which they would take.
 */
export function acceptedLimit(status: number | undefined, text: string): number | undefined {
  if ((status === 400 || status === 422) && /max(_completion|_output|_new)?_tokens/.test(text)) {
    const most = Number(MOST_TOKENS.exec(text)?.[1]);
    return most >= SHORTEST_ANSWER ? most : undefined;
  }
  const afforded = status === 402 ? Number(/can only afford (\d+)/i.exec(text)?.[1]) : 0;
  // The credit shrinks while other requests run.
  return afforded >= SHORTEST_ANSWER ? Math.floor(afforded * 0.9) : undefined;
}
