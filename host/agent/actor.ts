import type { LLMRequestPayload, PermissionMode } from "../../contract";
import type { Caller } from "../channels";
import type { Project } from "../storage/knownProjects";
import type { ChatPaths } from "./paths/chatPaths";
import type { AgentModels } from "./tasks/agentModels";

/** Who runs a tool: a chat, or an agent that works for a chat. */
export interface Actor {
  chatId: string;
  project: Project;
  /** looked up at every call, since the user may change it at any time */
  mode(): PermissionMode;
  paths: ChatPaths;
  /** the page that runs the chat's turn; an agent has none */
  page?: Caller;
  /** missing for an agent, which can't start others */
  models?: AgentModels;
  /** options that choose the tools to offer, but give no rights; an agent has the options of its chat */
  options?: Pick<LLMRequestPayload, "disableDAGTools" | "skillSearch" | "benchmarkMode">;
  /** set for an agent: it asks for consent in its own chat, but the user's yes counts for the chat that started it */
  agent?: { name: string; parentChatId: string };
}

/** The chat in which the user follows the work: for an agent, the one that started it. */
export const ownerChat = ({ agent, chatId }: Actor): string => agent?.parentChatId ?? chatId;
