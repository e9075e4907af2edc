import type { HookPayload } from "../../contract";

/** Tools that have another name where the user chooses a hook's tool (`HOOK_TOOL_INPUT_FIELDS`). */
const OTHER_NAMES = new Map([["SearchWeb", "WebSearch"]]);

const asText = (value: unknown): string => (typeof value === "string" ? value : JSON.stringify(value));

/**
 * The values of an event's field, as texts. A hook's condition is met if it fits one of them. The list is empty if the
 * event has no such field.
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
 * The value that replaces `{{name}}` in a hook's text. Undefined for an unknown name. Then the braces stay, since they
 * may belong to something else, such as a Go template.
 */
export function placeholderValue(payload: HookPayload, name: string): string | undefined {
  const texts = fieldTexts(payload, name);
  if (texts.length) return name === "toolName" ? texts[0] : texts.join(" ");
  return KNOWN.has(name) ? "" : undefined;
}

export const fillPlaceholders = (text: string, payload: HookPayload): string =>
  text.replace(/\{\{(\w+)\}\}/g, (whole, name) => placeholderValue(payload, name) ?? whole);
