/** What a request can do without, when a server refuses it. */
export type Extra = "sampling" | "reasoning" | "summary" | "thoughts";

/** Words of refusals, the narrower ones first. */
const REFUSALS: [Extra, RegExp][] = [
  // an account without the right to see summaries, of a vendor that otherwise gives them
  ["summary", /reasoning.?summar/i],
  // signed or encrypted reasoning that no longer fits, such as after a shortened history
  ["thoughts", /signature|encrypted.content|thinking.{0,20} blocks?\b|bound to a different/i],
  ["reasoning", /reasoning|thinking|effort/i],
  ["sampling", /temperature|top_p/i],
];

export function refusedExtra(status: number | undefined, text: string): Extra | undefined {
  if (status !== 400 && status !== 422) return undefined;
  return REFUSALS.find(([, words]) => words.test(text))?.[0];
}
