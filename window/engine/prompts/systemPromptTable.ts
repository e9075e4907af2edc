import codingAgent from "./templates/codingAgent.md?raw";
import discoveryAgent from "./templates/discoveryAgent.md?raw";
import implementationAgent from "./templates/implementationAgent.md?raw";
import localPlanInstructions from "./templates/localPlanInstructions.md?raw";
import studioChat from "./templates/studioChat.md?raw";
import studioCoworker from "./templates/studioCoworker.md?raw";

const templates = {
  coding_agent: codingAgent,
  discovery_agent: discoveryAgent,
  implementation_agent: implementationAgent,
  local_plan_instructions: localPlanInstructions,
  studio_chat: studioChat,
  studio_coworker: studioCoworker,
};
export type PromptKey = keyof typeof templates;

export const loadSystemPromptTemplate = (key: PromptKey): string =>
  templates[key].trimEnd().replace(/\r?\n/g, "\r\n");
