/*
 * Converts hooks between their stored form and the editor's draft, and also validates drafts and
 * describes hooks in words. A stored hook keeps its tool as a condition on `toolName`; hookToDraft
 * takes that out into a field of its own, and draftToHook puts it back as the first match. The
 * contract's table of input fields for each tool decides which tools and fields the editor offers.
 */
import {
  extraHookConditions,
  HOOK_TOOL_INPUT_FIELDS,
  type Hook,
  type HookAction,
  type HookEvent,
  type HookMatch,
  selectedHookTool,
} from "../../../contract";

export type HookBody = Pick<Hook, "event" | "match" | "matches" | "action">;

/** The editor's copy of a hook. It keeps the texts of both actions while the user switches between them. */
export interface HookDraft {
  name: string;
  event: HookEvent;
  toolName?: string;
  conditions: HookMatch[];
  actionType: HookAction["type"];
  context: string;
  command: string;
  timeoutMs?: number;
}

export const HOOK_TOOLS = Object.keys(HOOK_TOOL_INPUT_FIELDS);
/**
 * The union of all tools' fields, in order of first appearance. The Set removes the names that
 * several tools share.
 */
const HOOK_INPUT_FIELDS = [
  ...new Set(Object.values(HOOK_TOOL_INPUT_FIELDS).flatMap((fields) => fields ?? [])),
];

const HOOK_FIELD_LABELS: Record<string, string | undefined> = {
  toolName: "tool name",
  file_path: "file path",
  old_string: "old text",
  new_string: "new text",
  url: "URL",
  prompt: "the prompt",
};

/**
 * A field without a label is shown by its own name: `file_path` becomes "file path", while
 * `command` stays as it is.
 */
export const hookFieldLabel = (field: string): string => HOOK_FIELD_LABELS[field] ?? field;

/** The fields that a condition can check. */
export function fieldOptions({ event, toolName }: Pick<HookDraft, "event" | "toolName">): readonly string[] {
  if (event === "user_message_submitted") return ["prompt"];
  // Without a tool, or with one that has no field list, the condition may check the tool's name or
  // any known input field.
  return HOOK_TOOL_INPUT_FIELDS[toolName ?? ""] ?? ["toolName", ...HOOK_INPUT_FIELDS];
}

export const emptyHookDraft = (): HookDraft => ({
  name: "",
  event: "user_message_submitted",
  conditions: [],
  actionType: "inject",
  context: "",
  command: "",
});

/**
 * Spreading the action's texts over an empty draft leaves the other action's text as "", so both
 * inputs have a string to show.
 */
export function hookToDraft(hook: HookBody & { name?: string }): HookDraft {
  const { type: actionType, ...texts } = hook.action;
  return {
    ...emptyHookDraft(),
    name: hook.name ?? "",
    event: hook.event,
    toolName: selectedHookTool(hook),
    conditions: extraHookConditions(hook),
    actionType,
    ...texts,
  };
}

/**
 * The draft has no id or enabled flag, so the caller supplies them.
 */
export function draftToHook(draft: HookDraft, { id, enabled }: Pick<Hook, "id" | "enabled">): Hook {
  const { event, toolName, context, command, timeoutMs } = draft;
  // The tool goes first, and not at all for a prompt event. Conditions with a blank field or
  // pattern are dropped; trimming is only for this test, so kept patterns retain their spaces.
  // "Bash" with a `command` condition and a blank row gives two matches.
  const matches = [
    ...(event === "tool_after" && toolName ? [{ field: "toolName", pattern: toolName }] : []),
    ...draft.conditions.filter(({ field, pattern }) => field.trim() && pattern.trim()),
  ];
  // Saves only the chosen action's text. Comparing timeoutMs with undefined keeps a timeout of 0.
  return {
    id,
    name: draft.name.trim(),
    enabled,
    event,
    ...(matches.length > 0 && { matches }),
    action:
      draft.actionType === "inject"
        ? { type: "inject", context }
        : { type: "command", command, ...(timeoutMs !== undefined && { timeoutMs }) },
  };
}

/**
 * Plain text can't be broken: "(" is fine for "contains" but fails to compile as a regular
 * expression.
 */
export function isBrokenRegex({ pattern, isRegex }: HookMatch): boolean {
  try {
    if (isRegex) new RegExp(pattern);
    return false;
  } catch {
    return true;
  }
}

/**
 * A missing timeout defaults to 0 and passes; -1, 1.5 and NaN are bad.
 */
export const isBadTimeout = (timeoutMs = 0): boolean => !Number.isInteger(timeoutMs) || timeoutMs < 0;

/**
 * Only the chosen action has to be filled in. Blank conditions don't block saving, because
 * draftToHook drops them.
 */
export const isDraftValid = ({ actionType, context, command, timeoutMs, conditions }: HookDraft): boolean =>
  !conditions.some(isBrokenRegex) &&
  (actionType === "inject" ? context.trim() !== "" : command.trim() !== "" && !isBadTimeout(timeoutMs));

/** Describes a hook in one sentence, which is always in English. */
export function describeHook(hook: HookBody): string {
  const conditions = extraHookConditions(hook);
  const action = hook.action.type === "inject" ? "send a message to the agent" : "run a command";
  const isPrompt = hook.event === "user_message_submitted";
  const [first] = conditions;
  // A single plain condition on the prompt reads better as one phrase. Other hooks get the general
  // form, with event and conditions joined by "and".
  if (isPrompt && conditions.length === 1 && first.field === "prompt" && !first.isRegex)
    return `When you submit a prompt containing “${first.pattern}” → ${action}`;
  const tool = selectedHookTool(hook);
  const event = isPrompt ? "you submit a prompt" : tool ? `the ${tool} tool runs` : "any tool runs";
  const phrases = conditions.map(
    ({ field, pattern, isRegex }) =>
      `${hookFieldLabel(field)} ${isRegex ? "matches" : "contains"} “${pattern}”`,
  );
  return `When ${[event, ...phrases].join(" and ")} → ${action}`;
}
