import { isRecord, type ResponseContentItem, type ToolPayload } from "../../../contract";

/** The start of a list entry. Entries can also follow one another in one line. */
const ENTRY_START =
  /(?:^|\n|(?<=[.:?]\s))[^\S\n]*(?:[-*]\s+|(?:[A-Z]|\d{1,2})[).]\s+|Option\s+[A-Z\d]+:\s*)/g;
/** The sentence that introduces the list. */
const LEAD_IN = /(?:^|(?<=\.)|(?<=\n\n))[^.?\n]*[?:]\s*$/;
/** An entry continues in the indented lines below it. */
const ENTRY_END = /\n(?![^\S\n]+\S)/g;

/** The words and symbols of a text. Symbols count, since "C++" isn't "C". */
const wordsOf = (text: string): string[] =>
  text.toLowerCase().match(/[\p{L}\p{M}\p{N}]+|[\p{Sc}\p{Sm}\p{So}#%]/gu) ?? [];

/** The words with which the dialog shows an option. */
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

/** The options that this part of the reply offers to the user. */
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

/** Whether a list entry only repeats the option's name and, in the same order, words of its description. */
function isOption({ words }: Entry, { name, details }: Option): boolean {
  if (name.length === 0 || name.some((word, place) => words[place] !== word)) return false;
  let from = 0;
  return words.slice(name.length).every((word) => {
    from = details.indexOf(word, from) + 1;
    return from > 0;
  });
}

/** Removes each list whose entries are all options of the dialog. */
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

/** Removes lists of options from the text before a question, since the question's dialog shows the options. */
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
