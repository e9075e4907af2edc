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

/** What a pill stands for, and the list of the message in which it goes. */
interface PillContent {
  list: (typeof LISTS)[number];
  item: Item;
}

/**
 * By chat, all that a pill of the message being written has stood for. One that was cut out or deleted can come back,
 * so it's kept until the message is sent. The message itself has only what its text mentions.
 */
const known = new Map<string, Map<string, PillContent>>();

/** A key that is the same for a pill's token and for what the pill stands for. */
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

/** In the order of their pills, each once. */
function mentionedIn(text: string, contents: ReadonlyMap<string, PillContent>): PillContent[] {
  if (contents.size === 0) return [];
  const keys = new Set(tokenizeMentions(text).map(({ token }) => keyOf(token)));
  return [...keys].flatMap((key) => contents.get(key) ?? []);
}

export const forgetPillContents = (chatId: string): void => void known.delete(chatId);

/** The files that pills of this message name, or named. */
export const knownFiles = (chatId: string): FileMentionContext[] =>
  [...knownIn(chatId).values()].flatMap(({ list, item }) =>
    list === "fileMentionContexts" ? (item as FileMentionContext) : [],
  );

/** Gives every pill of the message what it stands for, and the message nothing else. */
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

/** Another chat doesn't know what the copied pills stand for, nor does this one after a reload. */
export function copyPillContents(chatId: string, data: DataTransfer): void {
  const contents = mentionedIn(data.getData("text/plain"), knownIn(chatId));
  if (contents.length > 0) data.setData(CLIPBOARD_TYPE, JSON.stringify(contents));
}

/** Takes what pasted pills stand for. Answers the text, in which a name that means another file here is changed. */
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
    text = text.replaceAll(
      buildMentionToken(file.kind, file.displayName),
      buildMentionToken(file.kind, taken.displayName),
    );
  }
  if (contents.size > 0) known.set(chatId, contents);
  return withoutEmptyPills(text, contents);
}

/** A pill of unknown content becomes plain text, or it would promise what the model doesn't get. */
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

/** Reads what pasted pills stand for. Other programs can have written anything there. */
function readContents(data: DataTransfer): PillContent[] {
  try {
    const contents: PillContent[] = JSON.parse(data.getData(CLIPBOARD_TYPE) || "[]");
    return contents.filter(({ list, item }) => LISTS.includes(list) && keyOf(item));
  } catch {
    return [];
  }
}
