import type { HookPayload } from "../../contract";

/** Maps a tool's name to another name, by which the settings of hooks can also refer to this tool. */
const OTHER_NAMES = new Map([["SearchWeb", "WebSearch"]]);

const asText = (value: unknown): string => (typeof value === "string" ? value : JSON.stringify(value));

/**
 * A hook is an action that the user has set for an event, such as the end of a tool call. `payload` describes the
 * event. This returns the values of one of its fields as texts, or an empty list if the event has no such field.
 */
export function fieldTexts(payload: HookPayload, field: string): string[] {
  if (payload.event === "user_message_submitted") return field === "prompt" ? [payload.prompt] : [];
  const { toolName, toolInput, output, success } = payload;
  if (field === "toolName") return [toolName, OTHER_NAMES.get(toolName) ?? []].flat();
  if (field === "output") return [output];
  if (field === "success") return [String(success)];
  const value = Object.hasOwn(toolInput, field) ? toolInput[field] : undefined;
  return value === undefined || value === null ? [] : [value].flat().map(asText);
}

const KNOWN = new Set(
  "prompt toolName output success command file_path old_string new_string content pattern path url query".split(
    " ",
  ),
);

/**
 * Returns the text that replaces `{{name}}` in a hook's command or message. If no event has a field of this name,
 * returns undefined, and `{{name}}` stays as it is: it may be meant for the program that the hook starts.
 */
export function placeholderValue(payload: HookPayload, name: string): string | undefined {
  const texts = fieldTexts(payload, name);
  if (texts.length) return name === "toolName" ? texts[0] : texts.join(" ");
  return KNOWN.has(name) ? "" : undefined;
}

export const fillPlaceholders = (text: string, payload: HookPayload): string =>
  text.replace(/\{\{(\w+)\}\}/g, (whole, name) => placeholderValue(payload, name) ?? whole);
