import type { ModelPreset } from "../../../contract";
import type { CallModel, ModelMessage, ModelUsage } from "../../models/modelCall";
import { blocksOf, type Conversation } from "./conversation";
import { messageTokens, resultText } from "./tokenSize";

const LONGEST_RESULT = 500;
const LONGEST_REQUEST = 8000;
const WAIT_MS = 3 * 60_000;

const INSTRUCTIONS = `You summarise the work of a coding agent, so that it can go on without the earlier messages. Write down, in this order: what the user asked for and any rule they gave; what was decided and why; what was done, with every file that was written; what is known that later steps need (names, values, error texts); what is left to do. Leave out greetings and the text of files. The agent reads nothing else of what you summarise.`;

export interface SummaryServices {
  callModel: CallModel;
  preset: ModelPreset;
  signal: AbortSignal;
  onUsage(usage: ModelUsage): void;
}

/**
 * Puts a summary in the place of the older messages and keeps the newest ones, up to a share of the
 * window. Answers false when there is nothing to fold or no summary came.
 */
export async function summarize(
  conversation: Conversation,
  kept: number,
  services: SummaryServices,
): Promise<boolean> {
  const { messages } = conversation;
  const from = messages.findIndex(({ role }) => role !== "system");
  const to = findCut(messages, kept);
  if (from < 0 || to - from < 2) return false;
  const folded = messages.slice(from, to);
  const summary = await askForSummary(folded, services);
  if (!summary) return false;
  const request = lastRequest(messages.slice(to)) ? undefined : lastRequest(folded);
  conversation.fold(from, to, {
    role: "user",
    content: `<summary>\nThe earlier part of this conversation was summarised to save room. Files on disk are as you left them; read what you need again.\n\n${summary}\n</summary>${request ? `\n\nThe user's request, word for word:\n${request}` : ""}`,
  });
  return true;
}

/** The newest messages stay; a result never stays without its call. */
function findCut(messages: ModelMessage[], kept: number): number {
  let cut = messages.length;
  for (let size = 0, index = messages.length - 1; index > 0; index--) {
    size += messageTokens(messages[index]);
    if (size > kept && cut < messages.length) break;
    if (!blocksOf(messages[index]).some(({ type }) => type === "tool_result")) cut = index;
  }
  return cut;
}

function lastRequest(messages: ModelMessage[]): string | undefined {
  const asked = messages.findLast(
    (message) => message.role === "user" && !blocksOf(message).some(({ type }) => type === "tool_result"),
  );
  const text = asked && blocksOf(asked).flatMap((block) => (block.type === "text" ? [block.text] : []));
  return text?.join("\n").slice(0, LONGEST_REQUEST);
}

async function askForSummary(
  messages: ModelMessage[],
  { callModel, preset, signal, onUsage }: SummaryServices,
): Promise<string> {
  const room = Math.max(20_000, ((preset.max_tokens ?? 100_000) / 2) * 3);
  const text = joinWithin(room, messages.map(transcribe));
  let summary = "";
  for await (const part of callModel({
    preset,
    messages: [
      { role: "system", content: INSTRUCTIONS },
      { role: "user", content: text },
    ],
    tools: [],
    signal: AbortSignal.any([signal, AbortSignal.timeout(WAIT_MS)]),
  })) {
    if (part.type === "text") summary += part.text;
    if (part.type !== "finish") continue;
    onUsage(part.usage);
    // A cut summary would lose what stands after the cut.
    return part.reason === "length" || part.reason === "content-filter" ? "" : summary.trim();
  }
  return "";
}

/** The longest texts lose their middle, so that what was said first is still heard. */
function joinWithin(room: number, texts: string[]): string {
  let joined = texts.join("\n\n");
  for (let longest = room / 2; joined.length > room && longest > LONGEST_RESULT; longest /= 2) {
    const clip = (text: string) =>
      text.length > longest ? `${text.slice(0, longest / 2)}…${text.slice(-longest / 2)}` : text;
    joined = texts.map(clip).join("\n\n");
  }
  return joined.length > room ? `…${joined.slice(-room)}` : joined;
}

function transcribe(message: ModelMessage): string {
  return blocksOf(message)
    .map((block) => {
      switch (block.type) {
        case "text":
          return `${message.role === "user" ? "User" : "Agent"}: ${block.text}`;
        case "tool_use":
          return `Agent calls ${block.name} ${JSON.stringify(block.input).slice(0, LONGEST_RESULT)}`;
        case "tool_result":
          return `${block.is_error ? "It failed" : "Result"}: ${resultText(block.content).slice(0, LONGEST_RESULT)}`;
        default:
          return `[${block.type}]`;
      }
    })
    .join("\n");
}
