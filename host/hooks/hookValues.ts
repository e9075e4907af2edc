import type { HookPayload } from "../../contract";

/** Tools that the hook settings list under another name. */
const OTHER_NAMES = new Map([["SearchWeb", "WebSearch"]]);

const asText = (value: unknown): string => (typeof value === "string" ? value : JSON.stringify(value));

/** Returns the field's values as texts. The list is empty if the event has no such field. */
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
 * Returns what replaces `{{name}}` in a hook's text. Returns undefined for an unknown name, which then stays in the
 * text, since other programs have such templates too.
 */
export function placeholderValue(payload: HookPayload, name: string): string | undefined {
  const texts = fieldTexts(payload, name);
  if (texts.length) return name === "toolName" ? texts[0] : texts.join(" ");
  return KNOWN.has(name) ? "" : undefined;
}

export const fillPlaceholders = (text: string, payload: HookPayload): string =>
  text.replace(/\{\{(\w+)\}\}/g, (whole, name) => placeholderValue(payload, name) ?? whole);
