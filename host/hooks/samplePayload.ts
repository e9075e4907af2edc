import { extraHookConditions, type Hook, type HookPayload, selectedHookTool } from "../../contract";
import type { ArgumentType, Tool } from "../agent/tools/tool";
import { fieldTexts } from "./hookValues";
import { matchesHook } from "./matchHook";

/** Sample inputs for tools, by field. They name no real file, so a hook that changes files can be tested safely. */
const PLAIN: Record<string, string> = {
  prompt: "Please run the tests.",
  command: "npm test",
  file_path: "hook-test/sample.ts",
  old_string: "before",
  new_string: "after",
  content: "sample text",
  pattern: "TODO",
  path: "hook-test",
  url: "https://example.com/",
  query: "sample search",
};

/**
 * When the user tests a hook in the settings, this makes an event to which the hook reacts. The hook's conditions look
 * for certain texts, so the event contains these texts.
 */
export function samplePayload(hook: Hook, tools: Pick<Tool, "name" | "parameters">[]): HookPayload {
  const conditions = extraHookConditions(hook);
  const sampleOf = (name: string) =>
    conditions
      .filter(({ field, isRegex }) => field === name && !isRegex)
      .map(({ pattern }) => pattern)
      .join(" ") ||
    (PLAIN[name] ?? "sample");
  if (hook.event === "user_message_submitted") return { event: hook.event, prompt: sampleOf("prompt") };

  const inputOf = ([name, { type }]: [string, ArgumentType]) =>
    type === "array" ? [sampleOf(name)] : type && type !== "string" ? undefined : sampleOf(name);
  // A hook for an MCP server's tool can be tested even while the server isn't connected.
  const awaited: typeof tools = [
    selectedHookTool(hook),
    ...conditions.map(({ field, pattern }) => (field === "toolName" ? pattern : undefined)),
  ].flatMap((name) =>
    name?.startsWith("mcp__") ? { name, parameters: { type: "object", properties: {} } } : [],
  );
  const samples = [...tools, ...awaited].map(
    ({ name, parameters }): HookPayload => ({
      event: "tool_after",
      toolName: name,
      toolInput: Object.fromEntries(
        Object.entries(parameters.properties).map((one) => [one[0], inputOf(one)]),
      ),
      output: "sample output",
      success: true,
    }),
  );
  const tool = selectedHookTool(hook);
  return (
    samples.find((one) => matchesHook(hook, one)) ??
    samples.find((one) => tool && fieldTexts(one, "toolName").includes(tool)) ??
    samples[0]
  );
}
