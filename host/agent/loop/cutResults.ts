import { type ContentBlock, splitNews } from "../../../contract";
import { blocksOf, type Conversation, requestsIn, type ToolResultBlock } from "./conversation";
import { blockTokens, lengthOf, textTokens } from "./tokenSize";

/**
 * Saves the whole text of a result that will be cut. Returns the path of the file, so that the model can read the rest
 * there.
 */
export type KeepText = (callId: string, text: string) => Promise<string>;

interface Cut {
  /**
   * The column at which the text begins, since it can begin in the middle of a line. It's only set if the text consists
   * of numbered lines of a file.
   */
  column?: number;
  keep(text: string): Promise<string | undefined>;
}

/**
 * Texts with fewer tokens aren't cut. Each cut leaves a note that says where to read on, and this note takes about as
 * many tokens.
 */
const SHORT_TOKENS = 200;
const READS_LINES = new Set(["Read", "ReadRange"]);
/** the number that `Read` and `ReadRange` put before each line of a file */
const NUMBERED = /^ *(\d+)\t/;

/**
 * Shortens the tool results that the model hasn't read yet, until the whole conversation has at most `budget` tokens.
 * Where a result is cut, a note tells the model how to read on.
 */
export async function cutResults(
  conversation: Conversation,
  budget: number,
  keepText?: KeepText,
): Promise<void> {
  const first = conversation.unreadFrom;
  const unread = conversation.messages.slice(first);
  const parts = unread.flatMap(blocksOf).flatMap((one) => (one.type === "tool_result" ? partsOf(one) : []));
  const long = parts.map(blockTokens).filter((tokens) => tokens > SHORT_TOKENS);
  // How many tokens the long results may still take together.
  let room =
    long.reduce((sum, tokens) => sum + tokens, 0) -
    (conversation.tokens - budget) -
    // room for the note that each cut leaves
    long.length * SHORT_TOKENS;
  // A result can end with news for the model, such as that a background task has ended. The model is told such news
  // only once, so it is kept if there's room.
  const told = parts.reduce((sum, part) => sum + textTokens(newsIn(part)), 0);
  const keepsNews = told < room;
  if (keepsNews) room -= told;

  const calls = new Map(
    blocksOf(conversation.messages[first - 1] ?? { role: "user", content: "" }).map((block) =>
      block.type === "tool_use" ? [block.id, block] : [undefined, undefined],
    ),
  );

  const shorten = async (part: ContentBlock, callId: string): Promise<ContentBlock> => {
    const tokens = blockTokens(part);
    if (tokens <= SHORT_TOKENS) return part;
    if (tokens <= room) {
      room -= tokens;
      return part;
    }
    if (part.type !== "text") {
      room = 0;
      return { type: "text", text: `[The ${part.type} doesn't fit beside the rest. Ask for it alone.]` };
    }
    const call = calls.get(callId);
    const text = await cutText(splitNews(part.text)[0], room, {
      column: call && READS_LINES.has(call.name) ? Number(call.input.column) || 1 : undefined,
      keep: async (text) => keepText?.(callId, text).catch(() => undefined),
    });
    room = 0;
    return { type: "text", text: keepsNews ? text + newsIn(part) : text };
  };

  for (const [index, message] of unread.entries()) {
    const content: ContentBlock[] = [];
    for (const block of blocksOf(message)) {
      if (block.type !== "tool_result") {
        content.push(block);
        continue;
      }
      const parts: ContentBlock[] = [];
      for (const part of partsOf(block)) parts.push(await shorten(part, block.tool_use_id));
      const [only] = parts;
      const isText = typeof block.content === "string" && only?.type === "text";
      content.push({ ...block, content: isText ? only.text : parts });
    }
    conversation.replace(first + index, { ...message, content });
  }
}

/**
 * Shortens the user's long requests, except the newest, until the conversation has at most `budget` tokens.
 * Without this, the conversation could stay too long for the model.
 */
export async function cutEarlierRequests(
  conversation: Conversation,
  budget: number,
  keepText?: KeepText,
): Promise<void> {
  const { messages } = conversation;
  const newest = messages.findLastIndex((message) => requestsIn([message]).length > 0);
  for (const [index, message] of messages.slice(0, Math.max(0, newest)).entries())
    for (const block of requestsIn([message])) {
      const excess = conversation.tokens - budget;
      if (excess <= 0) return;
      const tokens = blockTokens(block);
      if (block.type !== "text" || tokens <= SHORT_TOKENS) continue;
      const text = await cutText(block.text, tokens - excess - SHORT_TOKENS, {
        keep: async (whole) => keepText?.("request", whole).catch(() => undefined),
      });
      const content = blocksOf(messages[index]).map((one) => (one === block ? { ...block, text } : one));
      conversation.replace(index, { ...message, content });
    }
}

const partsOf = ({ content }: ToolResultBlock): ContentBlock[] =>
  Array.isArray(content) ? content : [{ type: "text", text: String(content) }];

const newsIn = (part: ContentBlock): string => (part.type === "text" ? splitNews(part.text)[1] : "");

async function cutText(text: string, tokens: number, { column: first, keep }: Cut): Promise<string> {
  const most = lengthOf(text, tokens);
  const lines = text.slice(0, Math.max(0, text.lastIndexOf("\n", most)));
  const shown = lines || text.slice(0, most);
  const next = first ? NUMBERED.exec(text.slice(lines ? lines.length + 1 : 0)) : null;
  const file = next ? undefined : await keep(text);
  if (!next && !file) return `${shown}\n[Cut here, since no more fits.]`;
  const line = next ? next[1] : lines ? lines.split("\n").length + 1 : 1;
  const column = lines ? 0 : shown.length - (next && first ? next[0].length - (first - 1) : 0);
  const place = `offset ${line}${column > 0 ? ` and column ${column + 1}` : ""}`;
  return file
    ? `${shown}\n[Cut here, since no more fits. The whole text is in ${file}; go on there with ${place}.]`
    : `${shown}\n[Cut here, since no more fits; go on with ${place}.]`;
}
