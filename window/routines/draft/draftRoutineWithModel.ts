/*
 * Asks the helper model for a routine draft and turns its reply into a Draft. The heuristic draft
 * is made first, because it serves both as the result when the request fails and as the source of
 * single fields that the reply lacks. readDraft cuts the JSON out of the reply and checks it, and
 * normalizeDraftTrigger brings the trigger into a valid shape.
 */
import { clampMinuteInterval, DEFAULT_TRIGGER_TIME, isRecord, type TriggerRow } from "../../../contract";
import { getHelperBeside, startLLMRequest } from "../../context";
import { getErrorMessage, LogCategory, logger } from "../../core";
import { i18n } from "../../i18n";
import { useNotificationQueueStore } from "../../notices";
import { DEFAULT_CRON } from "../editor/triggerRows";
import { defaultModel } from "../parts/defaultModel";
import { draftPrompt } from "./draftPrompt";
import { type Draft, draftRoutineHeuristically, LONGEST_NAME } from "./draftRoutineHeuristically";

const LONGEST_DESCRIPTION = 200;

/**
 * Drafts a routine with the helper model. Without that model or a usable reply, it falls back to the draft made without
 * a model.
 */
export async function draftRoutineWithModel(typed: string): Promise<Draft> {
  const text = typed.trim();
  const fallback = draftRoutineHeuristically(text);
  const modelPreset = getHelperBeside(defaultModel());
  // Empty text returns early, without a request or a notice.
  if (!text) return fallback;
  try {
    // Thrown inside the try, so that a missing model leads to the same log entry, notice and
    // fallback as a failed request.
    if (!modelPreset) throw new Error("there is no model");
    const request = await startLLMRequest({ modelPreset, prompt: draftPrompt(text), disableTools: true });
    return readDraft((await request.response()).text, fallback);
  } catch (error) {
    logger.warn(LogCategory.ROUTINES, "LLM draft failed, using heuristic: {}", getErrorMessage(error));
    useNotificationQueueStore.getState().showTransientToast(i18n.t("routines:list.draftedWithoutAI"), "info");
    return fallback;
  }
}

/** Throws if the reply contains no draft. */
export function readDraft(reply: string, fallback: Draft): Draft {
  // Models may wrap the JSON in a code fence or in prose. The fence's content is preferred, then
  // everything from the first to the last brace is parsed: 'Sure! {"name":"A"} Done.' leaves
  // {"name":"A"}.
  const inside = /```(?:json)?([\s\S]*?)```/i.exec(reply)?.[1] ?? reply;
  const [start, end] = [inside.indexOf("{"), inside.lastIndexOf("}")];
  if (start < 0 || end < start) throw new Error("no JSON object in draft response");
  const given: Record<string, unknown> = JSON.parse(inside.slice(start, end + 1));
  // A missing or null key gives "" and so the fallback's text, but a value of another type rejects
  // the whole draft.
  const textOf = (key: string) => {
    const value = given[key] ?? "";
    if (typeof value !== "string") throw new Error(`"${key}" of the draft is no text`);
    return value.trim();
  };
  const name = (textOf("name") || fallback.name).slice(0, LONGEST_NAME);
  const description = textOf("description").slice(0, LONGEST_DESCRIPTION);
  return {
    name,
    description:
      description && description.toLowerCase() !== name.toLowerCase() ? description : fallback.description,
    instructions: textOf("instructions") || fallback.instructions,
    triggers: [normalizeDraftTrigger(given.trigger)],
  };
}

/** Replaces values of the wrong type with defaults. Other wrong values show up in the editor's preview. */
function normalizeDraftTrigger(value: unknown): TriggerRow {
  const given = isRecord(value) ? value : {};
  // Takes a given value only if it has the type of the default and isn't "". A time of 9 becomes
  // the default time, while a weekday of 5 stays.
  const or = <Value>(key: string, otherwise: Value) =>
    (typeof given[key] === typeof otherwise && given[key] !== "" ? given[key] : otherwise) as Value;
  const time = or<string>("time", DEFAULT_TRIGGER_TIME);
  const { kind } = given;
  switch (kind) {
    case "minutes":
      // Unlike the other values, the interval may come as text: "15" becomes 15. A missing one
      // reaches the clamp as NaN.
      return { kind, params: { interval: clampMinuteInterval(Number(given.interval ?? Number.NaN)) } };
    case "hourly":
      return { kind, params: { minute: or("minute", 0) } };
    case "daily":
    case "weekdays":
      return { kind, params: { time } };
    case "weekly":
      return { kind, params: { time, weekday: or("weekday", 1) } };
    case "custom":
      return { kind, cron: or("cron", DEFAULT_CRON) };
    default:
      return { kind: "daily", params: { time: DEFAULT_TRIGGER_TIME } };
  }
}
