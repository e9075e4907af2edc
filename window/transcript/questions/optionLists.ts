import { isRecord, type ResponseContentItem, type ToolPayload } from "../../../contract";

/** How the entries of a list begin. They can stand in one line, after a sentence. */
const ENTRY_START =
  /(?:^|\n|(?<=[.:?]\s))[^\S\n]*(?:[-*]\s+|(?:[A-Z]|\d{1,2})[).]\s+|Option\s+[A-Z\d]+:\s*)/g;
/** The question or the words that lead to the list. */
const LEAD_IN = /(?:^|(?<=\.)|(?<=\n\n))[^.?\n]*[?:]\s*$/;
/** So much of an entry has to stand in the dialog, or the reader would miss it. */
const LEAST_REPEATED = 0.5;

const wordsOf = (text: string): string[] => text.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? [];

/** What the dialog says of each option. */
const optionsOf = (questions: unknown): string[][] =>
  (Array.isArray(questions) ? questions : []).flatMap((item) =>
    isRecord(item) && typeof item.question === "string" && Array.isArray(item.options)
      ? item.options.map((option) =>
          isRecord(option) ? wordsOf(`${option.label} ${option.description ?? ""}`) : [],
        )
      : [],
  );

const questionsOf = ({ args, permissionInfo }: ToolPayload): unknown =>
  args?.questions ?? (permissionInfo?.type === "question" ? permissionInfo.questions : undefined);

/** The options among which the item lets the user choose. */
function offeredOptions(item: ResponseContentItem): string[][] {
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
    const lineEnd = text.indexOf("\n", index + mark.length);
    const end = lineEnd < 0 ? next : Math.min(next, lineEnd);
    return { start: index, end, words: wordsOf(text.slice(index + mark.length, end)) };
  });
}

const repeats = (option: readonly string[], { words }: Entry): boolean =>
  words.length > 0 && words.filter((word) => option.includes(word)).length / words.length >= LEAST_REPEATED;

/** Takes away lists whose every entry is an option of its own; all other text stays. */
function withoutOptionList(text: string, options: readonly string[][]): string {
  const lists: Entry[][] = [];
  for (const entry of findEntries(text)) {
    const before = lists.at(-1)?.at(-1);
    if (before && !text.slice(before.end, entry.start).trim()) lists.at(-1)?.push(entry);
    else lists.push([entry]);
  }
  let rest = text;
  for (const list of lists.reverse()) {
    const named = new Set(list.map((entry) => options.find((option) => repeats(option, entry))));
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
