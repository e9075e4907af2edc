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
  /** the kind of event in which its reasoning came first; the other kind would only repeat it */
  reasoningEvent?: string;
}

const SUMMARY = "response.reasoning_summary_text.delta";
const REASONING = "response.reasoning_text.delta";

/**
 * Changes other servers' streams of the Responses interface so that the package can read them: an item keeps the id
 * it began with, and reasoning in full comes as its summary would.
 */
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
    if (event.item_id) event.item_id = item.id;
    if (event.item) event.item.id = item.id;
    if (event.type !== SUMMARY && event.type !== REASONING) return event;
    item.reasoningEvent ??= event.type;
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
