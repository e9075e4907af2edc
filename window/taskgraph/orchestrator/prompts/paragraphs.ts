/**
 * Joins optional pieces of text into prompts. Falsy pieces are dropped, so callers can write
 * `list.length && section`; arrays are flattened by one level only, and deeper ones would be
 * joined with commas.
 */
type Text = string | false | null | undefined | 0;

export const lines = (...texts: (Text | Text[])[]): string => texts.flat().filter(Boolean).join("\n");

export const paragraphs = (...texts: (Text | Text[])[]): string => texts.flat().filter(Boolean).join("\n\n");

export const bullets = (items: readonly string[]): string => items.map((item) => `- ${item}`).join("\n");

/**
 * The limit applies to the text alone: 2500 characters become the first 2000 plus the mark.
 */
export const cut = (text: string, length = 2000, joint = "\n"): string =>
  text.length > length ? `${text.slice(0, length)}${joint}... (truncated)` : text;

export const fenced = (text: string): string => `\`\`\`\n${cut(text)}\n\`\`\``;

export const outputSection = (heading: string, output: string | undefined): Text =>
  output && `${heading}\n${fenced(output)}`;

export const interrupted = (kind: "discovery" | "implementation", goOn: string): string =>
  lines(
    `This ${kind} task was interrupted when Vantre was stopped or restarted — it did NOT finish.`,
    "Your progress so far is in the conversation above. Continue where you left off; do not start over.",
    goOn,
  );
