import type { JSONObject } from "@ai-sdk/provider";
import { isRecord } from "../../../contract";

/** The reasoning of an answer over chat completions, in the fields that it came in. */
export type ChatReasoning = {
  reasoning_content?: string;
  reasoning?: string;
  /** a gateway's record of what the vendor behind it signed or encrypted */
  reasoning_details?: JSONObject[];
};

/** Adds what one chunk of the stream holds. */
export function gatherChatReasoning(gathered: ChatReasoning, chunk: unknown): void {
  const delta: unknown = (chunk as { choices?: { delta?: unknown }[] } | null)?.choices?.[0]?.delta;
  if (!isRecord(delta)) return;
  for (const field of ["reasoning_content", "reasoning"] as const)
    if (typeof delta[field] === "string" && delta[field])
      gathered[field] = (gathered[field] ?? "") + delta[field];
  if (!Array.isArray(delta.reasoning_details)) return;
  for (const piece of delta.reasoning_details.filter(isRecord) as JSONObject[]) {
    gathered.reasoning_details ??= [];
    addDetail(gathered.reasoning_details, piece);
  }
}

const TEXT_FIELDS: Record<string, string | undefined> = {
  "reasoning.text": "text",
  "reasoning.summary": "summary",
};

/** Adds a piece to the record. The signature of a text comes with its last piece, and holds only for the whole. */
function addDetail(details: JSONObject[], piece: JSONObject): void {
  const field = TEXT_FIELDS[String(piece.type)];
  const last = details.at(-1);
  if (!field || !last || last.type !== piece.type || last.index !== piece.index)
    return void details.push({ ...piece });
  for (const [name, value] of Object.entries(piece))
    last[name] = name === field ? `${last[name] ?? ""}${value ?? ""}` : value || (last[name] ?? value);
}
