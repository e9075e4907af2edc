import type { LLMRequestPayload, PermissionMode } from "../../contract";
import type { Caller } from "../channels";
import type { Project } from "../storage/knownProjects";
import type { ChatPaths } from "./paths/chatPaths";
import type { AgentModels } from "./tasks/agentModels";

/** Who runs a tool: a chat, or an agent that works for a chat. */
export interface Actor {
  chatId: string;
  project: Project;
  /** returns the permission mode, which the user may change at any time */
  mode(): PermissionMode;
  paths: ChatPaths;
  /** the page (one loaded window of Vantre) that asked for the chat's reply; missing for an agent */
  page?: Caller;
  /** the models for agents that the chat starts; missing for an agent, since it can't start others */
  models?: AgentModels;
  options?: Pick<LLMRequestPayload, "disableDAGTools" | "skillSearch" | "benchmarkMode">;
  /** set for an agent: its name, and the chat that started it */
  agent?: { name: string; parentChatId: string };
}

/** Returns the chat in which the user follows the work. For an agent, that's the chat that started it. */
export const ownerChat = ({ agent, chatId }: Actor): string => agent?.parentChatId ?? chatId;
