/** What a server may refuse in a request. The request is then sent again in another form. */
export type Extra =
  | "sampling"
  | "reasoning"
  | "summary"
  /** signed or encrypted reasoning of earlier answers */
  | "thoughts"
  /** plain reasoning of earlier answers */
  | "returned reasoning"
  /** earlier answers without reasoning; after a refusal, they get dots as reasoning */
  | "bare answers"
  | "usage"
  /** a user's message right after a tool's result; after a refusal, an invented answer is put between them */
  | "words after results"
  | "pictures of tools";

/** How servers word each refusal. The first match counts, so narrower patterns come first. */
const REFUSALS: [Extra, RegExp][] = [
  ["summary", /reasoning.?summar/i],
  [
    "bare answers",
    /reasoning.content.{0,60}(must be passed|is missing|is required)|missing.{0,20}reasoning.content/i,
  ],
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

export function refusedExtra(
  status: number | undefined,
  text: string,
  wasSent: (extra: Extra) => boolean,
): Extra | undefined {
  if (status !== 400 && status !== 422) return undefined;
  return REFUSALS.find(([extra, words]) => words.test(text) && wasSent(extra))?.[0];
}

/** Finds the highest accepted limit in a refusal. A number before a minus is skipped: it's the whole context window. */
const MOST_TOKENS =
  /(?:\d > |<= ?|\bat most |\bup to |less than or equal to |between \d+ and |\[\d+, ?|\b(?:exceeds?|greater than|larger than) (?:the )?|(?:maximum|limit)(?: allowed| value)* (?:of|is) )[`'"]?(\d+)\b(?! -)/i;

const SHORTEST_ANSWER = 256;

/** Returns the output limit that the server would accept, if its refusal names one. */
export function acceptedLimit(status: number | undefined, text: string): number | undefined {
  if ((status === 400 || status === 422) && /max(_completion|_output|_new)?_tokens/.test(text)) {
    const most = Number(MOST_TOKENS.exec(text)?.[1]);
    return most >= SHORTEST_ANSWER ? most : undefined;
  }
  const afforded = status === 402 ? Number(/can only afford (\d+)/i.exec(text)?.[1]) : 0;
  // Leaves a tenth, since other requests use up credit too.
  return afforded >= SHORTEST_ANSWER ? Math.floor(afforded * 0.9) : undefined;
}
