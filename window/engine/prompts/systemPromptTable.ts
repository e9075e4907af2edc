/** Each template is loaded separately, since a window usually needs only one. */
const templates = {
  coding_agent: () => import("./templates/codingAgent.md?raw"),
  discovery_agent: () => import("./templates/discoveryAgent.md?raw"),
  implementation_agent: () => import("./templates/implementationAgent.md?raw"),
  local_plan_instructions: () => import("./templates/localPlanInstructions.md?raw"),
  studio_chat: () => import("./templates/studioChat.md?raw"),
  studio_coworker: () => import("./templates/studioCoworker.md?raw"),
};
export type PromptKey = keyof typeof templates;

export async function loadSystemPromptTemplate(key: PromptKey): Promise<string> {
  const { default: template } = await templates[key]();
  // The pattern also matches a line break that already has its carriage return, so `\r\n` stays as
  // it is instead of gaining a second `\r`. Trimming removes blank lines at the end, so callers
  // add their own separator.
  return template.trimEnd().replace(/\r?\n/g, "\r\n");
}
