import { isRecord, type ResponseContentItem, type ToolPayload } from "../../../contract";

/** How the entries of a list begin. They can stand in one line, after a sentence. */
const ENTRY_START =
  /(?:^|\n|(?<=[.:?]\s))[^\S\n]*(?:[-*]\s+|(?:[A-Z]|\d{1,2})[).]\s+|Option\s+[A-Z\d]+:\s*)/g;
/** The question or the words that lead to the list. */
const LEAD_IN = /(?:^|(?<=\.)|(?<=\n\n))[^.?\n]*[?:]\s*$/;
/** An entry goes on in the lines that are indented below it. */
const ENTRY_END = /\n(?![^\S\n]+\S)/g;

/** The words and signs of a text. Signs count, since "C++" isn't "C" and a warning may be a single sign. */
const wordsOf = (text: string): string[] =>
  text.toLowerCase().match(/[\p{L}\p{M}\p{N}]+|[\p{Sc}\p{Sm}\p{So}#%]/gu) ?? [];

/** What the dialog says of an option. */
interface Option {
  name: string[];
  details: string[];
}

function readOption({ label, description }: Record<string, unknown>): Option {
  const [, name, note] = /^(.*?)(\([^()]*\))?\s*$/s.exec(String(label).replace(ENTRY_START, "")) ?? [];
  return { name: wordsOf(name ?? ""), details: wordsOf(`${note ?? ""} ${description ?? ""}`) };
}

const optionsOf = (questions: unknown): Option[] =>
  (Array.isArray(questions) ? questions : []).flatMap((item) =>
    isRecord(item) && typeof item.question === "string" && Array.isArray(item.options)
      ? item.options.filter(isRecord).map(readOption)
      : [],
  );

const questionsOf = ({ args, permissionInfo }: ToolPayload): unknown =>
  args?.questions ?? (permissionInfo?.type === "question" ? permissionInfo.questions : undefined);

/** The options among which the item lets the user choose. */
function offeredOptions(item: ResponseContentItem): Option[] {
  if (item.type === "tool_event")
    return item.content.toolName === "AskUserQuestion"
      ? optionsOf(questionsOf(item.content.payload ?? {}))
      : [];
  if (item.type !== "tool_group") return [];
  return item.content.tools.flatMap((tool) => {
    const { toolName, payload = {} } = tool.data ?? (tool as unknown as typeof tool.data);
    return toolName === "AskUserQuestion" ? optionsOf(questionsOf(payload) ?? payload.questions) : [];
  });
}

interface Entry {
  start: number;
  end: number;
  words: string[];
}

function findEntries(text: string): Entry[] {
  const starts = [...text.matchAll(ENTRY_START)];
  return starts.map(({ index, 0: mark }, place) => {
    const next = starts[place + 1]?.index ?? text.length;
    ENTRY_END.lastIndex = index + mark.length;
    const end = Math.min(next, ENTRY_END.exec(text)?.index ?? next);
    return { start: index, end, words: wordsOf(text.slice(index + mark.length, end)) };
  });
}

/** Whether an entry names the option and says nothing that the dialog doesn't say of it, in the same order. */
function isOption({ words }: Entry, { name, details }: Option): boolean {
  if (name.length === 0 || name.some((word, place) => words[place] !== word)) return false;
  let from = 0;
  return words.slice(name.length).every((word) => {
    from = details.indexOf(word, from) + 1;
    return from > 0;
  });
}

/** Takes away lists whose every entry is an option of its own; all other text stays. */
function withoutOptionList(text: string, options: readonly Option[]): string {
  const lists: Entry[][] = [];
  for (const entry of findEntries(text)) {
    const before = lists.at(-1)?.at(-1);
    if (before && !text.slice(before.end, entry.start).trim()) lists.at(-1)?.push(entry);
    else lists.push([entry]);
  }
  let rest = text;
  for (const list of lists.reverse()) {
    const named = new Set(list.map((entry) => options.find((option) => isOption(entry, option))));
    if (list.length < 2 || named.has(undefined) || named.size < list.length) continue;
    const after = rest.slice(list.at(-1)?.end).trim();
    rest = `${rest.slice(0, list[0].start).replace(LEAD_IN, "").trim()}${after && "\n\n"}${after}`;
  }
  return rest.trim();
}

/** Takes options out of the texts before a question that offers them. */
export function cleanOptionLists(items: readonly ResponseContentItem[]): readonly ResponseContentItem[] {
  const offers = items.map(offeredOptions);
  if (offers.every(({ length }) => length === 0)) return items;
  return items.map((item, index) => {
    if (item.type !== "raw_text") return item;
    const next = items.findIndex(
      (other, place) => place > index && (other.type === "raw_text" || offers[place].length > 0),
    );
    if (next < 0 || items[next].type === "raw_text") return item;
    const content = withoutOptionList(item.content, offers[next]);
    return content === item.content.trim() ? item : { type: "raw_text", content };
  });
}
