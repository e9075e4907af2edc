/** A chat with this title doesn't have its own title yet. */
export const DEFAULT_CHAT_TITLE = "Chat";

/**
 * Missing and blank titles count as default too, and spaces around the title are ignored.
 */
export const isDefaultChatTitle = (title: string | null | undefined): boolean =>
  !title?.trim() || title.trim() === DEFAULT_CHAT_TITLE;

interface CleanTitleOptions {
  maxLength?: number;
  /** the name of the field with the title, if the model answered with JSON */
  jsonKey?: string;
  fallback?: string;
}

const CUT_MARK = "...";

/**
 * Removes code fences, then tries the text as JSON, and only then takes the first line of plain
 * text, without quotes around it and cut to the maximum length.
 */
export function cleanGeneratedTitle(
  text: string,
  { maxLength = 100, jsonKey, fallback = "" }: CleanTitleOptions = {},
): string {
  // Each fenced block is replaced by its content, so JSON inside a fence can be parsed in the next
  // step.
  const unfenced = text.trim().replace(/```(?:json|text)?\s*\n?([\s\S]*?)\n?```/g, "$1");
  const written = readJsonTitle(unfenced, jsonKey);
  // An answer such as "Fix the login" with its double quotes is itself valid JSON, so it already
  // leaves here without them.
  if (written !== undefined) return written;
  const [line] = withoutQuotes(unfenced).split("\n");
  const title = line.trim();
  // The mark counts towards the limit: with 100, a line of 150 letters keeps 97 and gets three
  // dots.
  if (title.length > maxLength) return title.slice(0, maxLength - CUT_MARK.length) + CUT_MARK;
  return title || fallback;
}

function readJsonTitle(text: string, jsonKey?: string): string | undefined {
  // Plain text makes `JSON.parse` throw. That is an ordinary case, and `undefined` tells the
  // caller to go on with the text.
  try {
    const value: unknown = JSON.parse(text);
    if (typeof value === "string") return value;
    // `null` is valid JSON but can't be indexed, hence the check of `value`.
    const field = jsonKey && value ? (value as Record<string, unknown>)[jsonKey] : undefined;
    return typeof field === "string" ? field : undefined;
  } catch {
    return undefined;
  }
}

/**
 * The backreference requires the same mark at both ends, so a text with a quote at only one end
 * stays whole.
 */
const withoutQuotes = (text: string): string => (/^(["'])[\s\S]*\1$/.test(text) ? text.slice(1, -1) : text);

const TITLE_PROMPT = [
  'Generate a short and descriptive title (max 5 words) for a chat based on the following user message. Avoid using quotation marks. Focus on the main topic or intent of the message. Do NOT explain the title or add any additional text. The response should only contain the short title which should not include the word "chat".',
  "",
  'If the user message references a GitHub issue number (e.g. /issue_plan 5, /fix 12), the title MUST start with "Issue #N – " followed by a short description (e.g. "Issue #5 – Plan", "Issue #12 – Fix").',
  "",
  "<user_instructions>",
  "{{USER_PROMPT}}",
  "</user_instructions>",
  "",
  "/no_think",
];

/**
 * The placeholder is compared as a whole line and not replaced within a string, so "$" sequences
 * in the message have no special meaning.
 */
export const buildChatTitlePrompt = (message: string): string =>
  TITLE_PROMPT.map((line) => `${line === "{{USER_PROMPT}}" ? message : line}\r\n`).join("");
