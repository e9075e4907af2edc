import { type Context, createContext, Script } from "node:vm";
import { extraHookConditions, type Hook, type HookPayload, selectedHookTool } from "../../contract";
import { fieldTexts } from "./hookValues";

const LONGEST_MATCH_MS = 100;
/** Texts up to this length are matched without a time limit, unless the pattern fits `MAY_EXPLODE`. */
const SHORT_TEXT = 200;
/** Finds patterns that may take very long even on a short text. */
const MAY_EXPLODE = /\)[*+{]|([*+?}].*){4}/s;

let guarded: { context: Context; script: Script } | undefined;

/** Some patterns would take for ever, so there is a time limit. */
function matchesInTime(pattern: string, text: string): boolean {
  const expression = new RegExp(pattern);
  // Matching with a time limit starts a thread, which costs more than most matches.
  if (text.length <= SHORT_TEXT && !MAY_EXPLODE.test(pattern)) return expression.test(text);
  guarded ??= { context: createContext(), script: new Script("expression.test(text)") };
  Object.assign(guarded.context, { expression, text });
  return guarded.script.runInContext(guarded.context, { timeout: LONGEST_MATCH_MS });
}

/**
 * A hook is an action that the user has set for an event, such as the end of a tool call. Returns whether the hook's
 * conditions are true for this event. Throws an error if the hook has a regular expression that is invalid or takes too
 * long.
 */
export function matchesHook(hook: Hook, payload: HookPayload): boolean {
  if (hook.event !== payload.event) return false;
  // The whole name must match: a hook for "Write" doesn't apply to "TodoWrite".
  const tool = selectedHookTool(hook);
  if (tool && !fieldTexts(payload, "toolName").includes(tool)) return false;
  return extraHookConditions(hook).every(({ field, pattern, isRegex }) =>
    fieldTexts(payload, field).some((text) =>
      isRegex ? matchesInTime(pattern, text) : text.includes(pattern),
    ),
  );
}
