/*
 * Holds the agents in a map that starts empty, is filled by `registerAgents` and is read through
 * `agentRegistry.get`. Registering again replaces the instances, and with them the current tasks
 * that a `CodingAgent` remembers.
 */
import { LogCategory, logger } from "../../core";
import { CodingAgent } from "./codingAgent";
import { GroupNameGenerationAgent } from "./groupNameGenerationAgent";
import { TitleGenerationAgent } from "./titleGenerationAgent";

/** The window's agents by name. One instance of each serves all chats. */
export interface RegisteredAgents {
  CodingAgent: CodingAgent;
  TitleGenerationAgent: TitleGenerationAgent;
  GroupNameGenerationAgent: GroupNameGenerationAgent;
}

const agents = new Map<string, RegisteredAgents[keyof RegisteredAgents]>();

export const agentRegistry = {
  /** Returns undefined before `registerAgents` was called. */
  get: <Name extends keyof RegisteredAgents>(name: Name): RegisteredAgents[Name] | undefined =>
    agents.get(name) as RegisteredAgents[Name] | undefined,
};

export function registerAgents(): void {
  // The key is the agent's own `name`, and `get` casts by that key, so each name must equal its
  // property in `RegisteredAgents`.
  for (const agent of [new CodingAgent(), new TitleGenerationAgent(), new GroupNameGenerationAgent()])
    agents.set(agent.name, agent);
  logger.info(LogCategory.CHAT, "[AgentRegistry] Registered agents: {}", [...agents.keys()].join(", "));
}
