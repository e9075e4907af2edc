/**
 * Some servers refuse certain parts of a request to a model. These are such parts. After a refusal, the
 * request is sent again without this part, or with the part in another form.
 */
export type Extra =
  | "sampling"
  | "reasoning"
  | "summary"
  /** the model's reasoning for its earlier answers, signed or encrypted */
  | "thoughts"
  /** the model's reasoning for its earlier answers, as plain text */
  | "returned reasoning"
  /** earlier answers that are sent without their reasoning; after a refusal, "..." is sent as the reasoning */
  | "bare answers"
  | "usage"
  /**
   * a message of the user that comes right after a tool's result; after a refusal, an invented answer of the model is
   * put between the two
   */
  | "words after results"
  | "pictures of tools";

/**
 * How servers word their refusals of each part. The first pattern that matches counts, so narrower patterns come first.
 */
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

/**
 * Finds the highest number of output tokens that a server accepts, in the text of its refusal. In a text such as "at
 * most 8192 - 500", the first number is the size of the whole context window, so it isn't taken.
 */
const MOST_TOKENS =
  /(?:\d > |<= ?|\bat most |\bup to |less than or equal to |between \d+ and |\[\d+, ?|\b(?:exceeds?|greater than|larger than) (?:the )?|(?:maximum|limit)(?: allowed| value)* (?:of|is) )[`'"]?(\d+)\b(?! -)/i;

const SHORTEST_ANSWER = 256;

/**
 * Called when a server has refused a request, perhaps because it allowed the model too many output tokens. If the
 * refusal says how many would be accepted, returns this number.
 */
export function acceptedLimit(status: number | undefined, text: string): number | undefined {
  if ((status === 400 || status === 422) && /max(_completion|_output|_new)?_tokens/.test(text)) {
    const most = Number(MOST_TOKENS.exec(text)?.[1]);
    return most >= SHORTEST_ANSWER ? most : undefined;
  }
  const afforded = status === 402 ? Number(/can only afford (\d+)/i.exec(text)?.[1]) : 0;
  // The user's credit is only enough for this many tokens. A tenth less is asked for, since other requests use up
  // credit too.
  return afforded >= SHORTEST_ANSWER ? Math.floor(afforded * 0.9) : undefined;
}
