/** Hooks: the user's rules that add text to what the agent reads, after a prompt or a tool call. */

import { isRecord } from "./records";

export type HookEvent = "user_message_submitted" | "tool_after";
export type HookScope = "global" | "project";

export interface HookMatch {
  /** "prompt", "toolName" or one of the tool's inputs */
  field: string;
  pattern: string;
  /** if not set, the field must contain the pattern as plain text */
  isRegex?: boolean;
}

export type HookAction =
  | { type: "inject"; context: string }
  /** a `timeoutMs` of 0 is no limit */
  | { type: "command"; command: string; timeoutMs?: number };

export interface Hook {
  id: string;
  name: string;
  enabled: boolean;
  event: HookEvent;
  /** only in older hooks; it counts as the first condition */
  match?: HookMatch;
  matches?: HookMatch[];
  action: HookAction;
}

/** The settings key whose value is `{globalHooks}`. */
export const HOOKS_CONFIG = "hooksConfig";
export const DEFAULT_HOOK_TIMEOUT_MS = 10_000;

const isMatch = (value: unknown) =>
  isRecord(value) && typeof value.field === "string" && typeof value.pattern === "string";

export function isHook(value: unknown): value is Hook {
  if (!isRecord(value) || !isRecord(value.action)) return false;
  const { id, name = "", event, match, matches = [], action } = value;
  const work = action.type === "inject" ? action.context : action.type === "command" && action.command;
  return (
    [id, name, work].every((text) => typeof text === "string") &&
    (event === "user_message_submitted" || event === "tool_after") &&
    (!match || isMatch(match)) &&
    Array.isArray(matches) &&
    matches.every(isMatch)
  );
}

/** Returns the valid hooks of a stored list, which may have been edited by hand. */
export const hooksIn = (stored: unknown): Hook[] => (Array.isArray(stored) ? stored.filter(isHook) : []);

/**
 * Returns a changed list to store. Invalid entries, which somebody may still be writing by hand, are kept at the end.
 */
export const hooksToStore = (hooks: Hook[], stored: unknown): unknown[] => [
  ...hooks,
  ...[stored ?? []].flat().filter((one) => !isHook(one)),
];

type Conditioned = Pick<Hook, "event" | "match" | "matches">;

const hookConditions = ({ match, matches = [] }: Conditioned): HookMatch[] =>
  match ? [match, ...matches] : matches;

/** Returns the condition that names one of the tools below, if the hook has one. */
const hookTrigger = (hook: Conditioned): HookMatch | undefined =>
  hook.event === "tool_after"
    ? hookConditions(hook).find(
        ({ field, pattern, isRegex }) =>
          field === "toolName" && !isRegex && Object.hasOwn(HOOK_TOOL_INPUT_FIELDS, pattern),
      )
    : undefined;

export const selectedHookTool = (hook: Conditioned): string | undefined => hookTrigger(hook)?.pattern;

export function extraHookConditions(hook: Conditioned): HookMatch[] {
  const conditions = hookConditions(hook);
  const trigger = hookTrigger(hook);
  const at = trigger ? conditions.indexOf(trigger) : -1;
  return conditions.filter((_, index) => index !== at);
}

/** The tools that are offered as triggers, with their inputs. */
export const HOOK_TOOL_INPUT_FIELDS: Readonly<Record<string, readonly string[] | undefined>> = {
  Bash: ["command"],
  Read: ["file_path"],
  Edit: ["file_path", "old_string", "new_string"],
  Write: ["file_path", "content"],
  Glob: ["pattern"],
  Grep: ["pattern", "path"],
  OpenBrowserTab: ["url"],
  WebSearch: ["query"],
  WebFetch: ["url"],
};

/** What triggered a hook. A command gets it as JSON on its standard input. */
export type HookPayload =
  | { event: "user_message_submitted"; prompt: string }
  | {
      event: "tool_after";
      toolName: string;
      toolInput: Record<string, unknown>;
      output: string;
      success: boolean;
    };

export interface HookTestReport {
  matched: boolean;
  error?: string;
  timedOut: boolean;
  actionType: HookAction["type"];
  resolvedCommand?: string;
  exitCode?: number;
  output: string;
  truncated: boolean;
  /** what the command wrote to stderr */
  complaint?: string;
  payload?: HookPayload;
}

export interface HookRequests {
  /** returns the text that the hooks add */
  "hooks:run"(event: HookEvent, payload: Omit<HookPayload, "event">, project?: string): string;
  "hooks:test"(hook: Hook, project?: string): HookTestReport;
  "hooks:get-project"(project: string): Hook[] | null;
  "hooks:set-project"(project: string, hooks: Hook[]): void;
}
