import {
  extraHookConditions,
  HOOK_TOOL_INPUT_FIELDS,
  type Hook,
  type HookPayload,
  selectedHookTool,
} from "../../contract";

/** The file doesn't exist, so that a test of a hook that changes files changes none. */
const PLAIN: Record<string, string> = {
  prompt: "Please run the tests.",
  toolName: "Bash",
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

/** An event to try a hook on. Its fields hold what the hook's "contains" conditions look for. */
export function samplePayload(hook: Hook): HookPayload {
  const conditions = extraHookConditions(hook);
  const sampleOf = (name: string) =>
    conditions
      .filter(({ field, isRegex }) => field === name && !isRegex)
      .map(({ pattern }) => pattern)
      .join(" ") ||
    (PLAIN[name] ?? "sample");
  if (hook.event === "user_message_submitted") return { event: hook.event, prompt: sampleOf("prompt") };

  const asked = conditions.map(({ field }) => field).filter((field) => field !== "toolName");
  const [fitting] =
    Object.entries(HOOK_TOOL_INPUT_FIELDS).find(([, has]) => asked.every((field) => has?.includes(field))) ??
    [];
  const named = conditions.some(({ field }) => field === "toolName");
  const toolName = selectedHookTool(hook) ?? (named || !fitting ? sampleOf("toolName") : fitting);
  const fields = new Set([...(HOOK_TOOL_INPUT_FIELDS[toolName] ?? []), ...asked]);
  const toolInput = Object.fromEntries([...fields].map((field) => [field, sampleOf(field)]));
  return { event: hook.event, toolName, toolInput, output: "sample output", success: true };
}
