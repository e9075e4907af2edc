import { isRecord, type ResponseContentItem, type ToolPayload } from "../../../contract";

/** Forms in which models write the options of a question that the dialog shows anyway. */
const OPTION_LIST_PATTERNS: readonly RegExp[] = [
  /(?:^|(?<=[.:?]\s)|(?<=\n))\s*A[).]\s[\s\S]*?B[).]\s[\s\S]*$/,
  /(?:^|(?<=[.:?]\s)|(?<=\n))\s*1[).]\s[\s\S]*?2[).]\s[\s\S]*$/,
  /(?:(?:^|\n)-\s+\*\*[^*\n]+\*\*[:\s][^\n]+){2,}/g,
  /(?:(?:^|\n+)Option\s+[A-Z\d]+:[^\n]+){2,}/g,
];
/** The question or the words that lead to the list. */
const LEAD_IN = /(?:^|(?<=\.)|(?<=\n\n))[^.?\n]*[?:]\s*$/;

const asksWithOptions = (questions: unknown): boolean =>
  Array.isArray(questions) &&
  questions.some(
    (item) =>
      isRecord(item) &&
      typeof item.question === "string" &&
      Array.isArray(item.options) &&
      item.options.length > 0,
  );

const questionsOf = ({ args, permissionInfo }: ToolPayload): unknown =>
  args?.questions ?? (permissionInfo?.type === "question" ? permissionInfo.questions : undefined);

/** Whether the item asks the user to choose. */
function hasOptionQuestionTool(item: ResponseContentItem): boolean {
  if (item.type === "tool_event")
    return (
      item.content.toolName === "AskUserQuestion" && asksWithOptions(questionsOf(item.content.payload ?? {}))
    );
  if (item.type !== "tool_group") return false;
  return item.content.tools.some((tool) => {
    const { toolName, payload = {} } = tool.data ?? (tool as unknown as typeof tool.data);
    return toolName === "AskUserQuestion" && asksWithOptions(questionsOf(payload) ?? payload.questions);
  });
}

function withoutOptionList(text: string): string {
  const shorter = OPTION_LIST_PATTERNS.reduce((rest, pattern) => rest.replace(pattern, ""), text);
  const tidy = shorter.replace(/\n{3,}/g, "\n\n").trim();
  return shorter === text ? tidy : tidy.replace(LEAD_IN, "").trim();
}

/** Takes options out of the texts before a question that offers them. */
export function cleanOptionLists(items: readonly ResponseContentItem[]): readonly ResponseContentItem[] {
  if (!items.some(hasOptionQuestionTool)) return items;
  return items.map((item, index) => {
    if (item.type !== "raw_text") return item;
    const next = items
      .slice(index + 1)
      .find((other) => other.type === "raw_text" || hasOptionQuestionTool(other));
    if (!next || next.type === "raw_text") return item;
    const content = withoutOptionList(item.content);
    return content === item.content ? item : { type: "raw_text", content };
  });
}
