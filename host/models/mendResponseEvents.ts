import { withLines } from "./withLines";

interface ResponseEvent {
  type?: string;
  output_index?: number;
  item_id?: string;
  item?: { id?: string };
  summary_index?: number;
}

interface Item {
  id?: string;
  /**
   * Some servers send all reasoning twice, in events of two types. This is the type that came first; events of the
   * other type are ignored.
   */
  reasoningEvent?: string;
}

const SUMMARY = "response.reasoning_summary_text.delta";
const REASONING = "response.reasoning_text.delta";

/** Corrects the events of servers that imitate OpenAI's Responses API, so that the AI SDK can read them. */
export function mendResponseEvents(response: Response): Response {
  const items = new Map<number | undefined, Item>();
  let latest: Item | undefined;

  function mend(event: ResponseEvent): ResponseEvent {
    if (event.type === "response.output_item.added") {
      latest = { id: event.item?.id };
      items.set(event.output_index, latest);
      return event;
    }
    const item = items.get(event.output_index) ?? latest;
    if (!item) return event;
    // The AI SDK expects the same id in all events of an item.
    if (event.item_id) event.item_id = item.id;
    if (event.item) event.item.id = item.id;
    if (event.type !== SUMMARY && event.type !== REASONING) return event;
    item.reasoningEvent ??= event.type;
    // The AI SDK reads reasoning only as a summary.
    return item.reasoningEvent === event.type
      ? { summary_index: 0, ...event, type: SUMMARY }
      : { type: "repeated" };
  }

  function mendLine(line: string): string {
    if (!line.startsWith("data:")) return line;
    try {
      return `data: ${JSON.stringify(mend(JSON.parse(line.slice("data:".length))))}`;
    } catch {
      return line;
    }
  }

  return withLines(response, mendLine);
}
