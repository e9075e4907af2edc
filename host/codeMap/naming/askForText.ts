/*
 * Sends a task and a text to a model without offering it tools, joins the streamed text parts, and
 * returns the answer with its cost.
 */
import { type ModelPreset, stripThinkTags } from "../../../contract";
import { withTimeLimit } from "../../async/linkedAbort";
import { shortAnswerLimit } from "../../models/callOptions";
import type { CallModel } from "../../models/modelCall";
import { priceOf } from "../../models/priceOf";

/** The longest wait for an answer, which is enough for a small model on a slow machine. */
const WAIT_MS = 180_000;

interface Question {
  preset: ModelPreset;
  task: string;
  material: string;
  signal?: AbortSignal;
  onText?(soFar: string): void;
}

export async function askForText(
  callModel: CallModel,
  { preset, task, material, signal: stop, onText }: Question,
) {
  const signal = stop ? withTimeLimit(stop, WAIT_MS) : AbortSignal.timeout(WAIT_MS);
  const messages = [
    { role: "system" as const, content: task },
    { role: "user" as const, content: material },
  ];
  let text = "";
  let cost = 0;
  for await (const part of callModel({
    preset,
    messages,
    tools: [],
    signal,
    maxOutputTokens: shortAnswerLimit(preset),
  })) {
    // The cost stays 0 if no finish part comes or if `priceOf` has no price for the model.
    if (part.type === "finish") cost = priceOf(part.usage, preset) ?? 0;
    if (part.type !== "text") continue;
    text += part.text;
    // The tags are stripped from the whole text each time, since a tag can be split between two
    // parts.
    onText?.(stripThinkTags(text));
  }
  // If the stream just ends after a stop or timeout, the cut-off text must not pass for an answer.
  signal.throwIfAborted();
  return { text: stripThinkTags(text).trim(), cost };
}
