import { type Context, createContext, Script } from "node:vm";
import { extraHookConditions, type Hook, type HookPayload, selectedHookTool } from "../../contract";
import { fieldTexts } from "./hookValues";

const LONGEST_MATCH_MS = 100;
/** Texts up to this length have no time limit, unless the pattern has a repeated group or many repetitions. */
const SHORT_TEXT = 200;
const MAY_EXPLODE = /\)[*+{]|([*+?}].*){4}/s;

let guarded: { context: Context; script: Script } | undefined;

/**
 * Tests a regular expression with a time limit. Some expressions take for ever on some texts, and the text comes from
 * a model or a web page.
 */
function matchesInTime(pattern: string, text: string): boolean {
  const expression = new RegExp(pattern);
  // The time limit starts a thread, which costs more than most matches.
  if (text.length <= SHORT_TEXT && !MAY_EXPLODE.test(pattern)) return expression.test(text);
  guarded ??= { context: createContext(), script: new Script("expression.test(text)") };
  Object.assign(guarded.context, { expression, text });
  return guarded.script.runInContext(guarded.context, { timeout: LONGEST_MATCH_MS });
}

/** Whether a hook applies to an event. Throws if its regular expression is invalid or takes too long. */
export function matchesHook(hook: Hook, payload: HookPayload): boolean {
  if (hook.event !== payload.event) return false;
  // The stored condition says "contains", but the tool's name must be equal: "Write" doesn't mean TodoWrite.
  const tool = selectedHookTool(hook);
  if (tool && !fieldTexts(payload, "toolName").includes(tool)) return false;
  return extraHookConditions(hook).every(({ field, pattern, isRegex }) =>
    fieldTexts(payload, field).some((text) =>
      isRegex ? matchesInTime(pattern, text) : text.includes(pattern),
    ),
  );
}
