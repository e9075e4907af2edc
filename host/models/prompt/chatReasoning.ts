import type { JSONObject } from "@ai-sdk/provider";
import { isRecord } from "../../../contract";

/** A model's reasoning, in the fields of the chat completions protocol. */
export type ChatReasoning = {
  reasoning_content?: string;
  reasoning?: string;
  /** signed or encrypted reasoning, as a gateway passes it on */
  reasoning_details?: JSONObject[];
};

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

/** Adds a piece of reasoning. Pieces of one text are joined, since their signature is valid only for the whole. */
function addDetail(details: JSONObject[], piece: JSONObject): void {
  const field = TEXT_FIELDS[String(piece.type)];
  const last = details.at(-1);
  if (!field || !last || last.type !== piece.type || last.index !== piece.index)
    return void details.push({ ...piece });
  for (const [name, value] of Object.entries(piece))
    last[name] = name === field ? `${last[name] ?? ""}${value ?? ""}` : value || (last[name] ?? value);
}
