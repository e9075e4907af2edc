import type { FileMentionContext, McpResourceMention } from "../../../contract";
import {
  buildMentionToken,
  type MentionToken,
  type PromptInput,
  promptInputStore,
  type TerminalCapture,
  tokenizeMentions,
  withTypedMentions,
} from "../../chat";
import { pathSep, toRelativePath } from "../../files";
import { nameAmong } from "../mentions/fileMentions";

const LISTS = ["fileMentionContexts", "mcpResourceMentions", "terminalCaptures"] as const;
type Item = FileMentionContext | McpResourceMention | TerminalCapture;

/** The content of a mention, and in which of the message's lists it's stored. */
interface PillContent {
  list: (typeof LISTS)[number];
  item: Item;
}

/**
 * For each chat, the contents of all mentions that its current message has or had. A removed mention can come
 * back by undo or paste, so its content is kept until the message is sent.
 */
const known = new Map<string, Map<string, PillContent>>();

/** A key that is the same for a mention's token and its content. */
function keyOf(pill: Item | MentionToken): string {
  if ("captureId" in pill) return `terminal:${pill.captureId}`;
  if ("uri" in pill) return JSON.stringify([pill.serverName, pill.uri]);
  return "kind" in pill ? `${pill.kind}:${pill.displayName}` : "";
}

function knownIn(chatId: string): Map<string, PillContent> {
  const contents = known.get(chatId) ?? new Map<string, PillContent>();
  const input = promptInputStore.getState().getInput(chatId);
  for (const list of LISTS)
    for (const item of input[list]) if (!contents.has(keyOf(item))) contents.set(keyOf(item), { list, item });
  if (contents.size > 0) known.set(chatId, contents);
  return contents;
}

/** The contents of the mentions in a text, in their order and without repeats. */
function mentionedIn(text: string, contents: ReadonlyMap<string, PillContent>): PillContent[] {
  if (contents.size === 0) return [];
  const keys = new Set(tokenizeMentions(text).map(({ token }) => keyOf(token)));
  return [...keys].flatMap((key) => contents.get(key) ?? []);
}

export const forgetPillContents = (chatId: string): void => void known.delete(chatId);

/** The files that the message mentions or has mentioned. */
export const knownFiles = (chatId: string): FileMentionContext[] =>
  [...knownIn(chatId).values()].flatMap(({ list, item }) =>
    list === "fileMentionContexts" ? (item as FileMentionContext) : [],
  );

/** Stores the contents of the mentions that are in the message's text now, and of no others. */
export function holdPillContents(chatId: string, ...added: PillContent[]): void {
  const contents = knownIn(chatId);
  for (const content of added) contents.set(keyOf(content.item), content);
  if (contents.size === 0) return;
  known.set(chatId, contents);
  const store = promptInputStore.getState();
  const input = store.getInput(chatId);
  const mentioned = mentionedIn(input.text, contents);
  const hold = <List extends PillContent["list"]>(
    list: List,
    persist: (chatId: string, items: PromptInput[List]) => void,
  ) => {
    const items = mentioned.filter((content) => content.list === list).map(({ item }) => item);
    const isSame =
      items.length === input[list].length && items.every((item, index) => item === input[list][index]);
    if (!isSame) persist(chatId, items as PromptInput[List]);
  };
  hold("fileMentionContexts", store.persistFileMentionContexts);
  hold("mcpResourceMentions", store.persistMcpResourceMentions);
  hold("terminalCaptures", store.persistTerminalCaptures);
}

const CLIPBOARD_TYPE = "x-vantre-pills";

/** Adds the contents of copied mentions to the clipboard, since other chats don't know them. */
export function copyPillContents(chatId: string, data: DataTransfer): void {
  const contents = mentionedIn(data.getData("text/plain"), knownIn(chatId));
  if (contents.length > 0) data.setData(CLIPBOARD_TYPE, JSON.stringify(contents));
}

/**
 * Reads the contents of pasted mentions, and returns the pasted text. A file gets a new name in it if the
 * message already mentions another file of that name.
 */
export function pastePillContents(chatId: string, projectPath: string, data: DataTransfer): string {
  let text = data.getData("text/plain");
  const contents = knownIn(chatId);
  for (const { list, item } of readContents(data)) {
    if (!("path" in item)) {
      contents.set(keyOf(item), { list, item });
      continue;
    }
    const file = item as FileMentionContext;
    const files = knownFiles(chatId);
    const relativePath = toRelativePath(file.path, projectPath, pathSep);
    const taken = files.find(({ kind, path }) => kind === file.kind && path === file.path) ?? {
      ...file,
      relativePath,
      displayName: nameAmong({ ...file, relativePath }, files),
    };
    contents.set(keyOf(taken), { list, item: taken });
    text = text.replaceAll(buildMentionToken(file.kind, file.displayName), () =>
      buildMentionToken(file.kind, taken.displayName),
    );
  }
  if (contents.size > 0) known.set(chatId, contents);
  return withoutEmptyPills(text, contents);
}

/** Turns mentions without a known content into plain text: a pill would suggest that the model gets the content. */
function withoutEmptyPills(text: string, contents: ReadonlyMap<string, PillContent>): string {
  let end = 0;
  const pieces = tokenizeMentions(text).flatMap(({ index, length, token }) => {
    const before = text.slice(end, index);
    end = index + length;
    const mention = text.slice(index, end);
    const isWhole = !keyOf(token) || contents.has(keyOf(token));
    return [before, isWhole ? mention : withTypedMentions(mention)];
  });
  return [...pieces, text.slice(end)].join("");
}

/** Reads the contents of mentions from the clipboard, where other programs may have written anything. */
function readContents(data: DataTransfer): PillContent[] {
  try {
    const contents: PillContent[] = JSON.parse(data.getData(CLIPBOARD_TYPE) || "[]");
    return contents.filter(({ list, item }) => LISTS.includes(list) && keyOf(item));
  } catch {
    return [];
  }
}
