import type { LLMRequestPayload, PermissionMode } from "../../contract";
import type { Caller } from "../channels";
import type { Project } from "../storage/knownProjects";
import type { ChatPaths } from "./paths/chatPaths";
import type { AgentModels } from "./tasks/agentModels";

/** On whose behalf tools run: a chat, or an agent that works for one. */
export interface Actor {
  chatId: string;
  project: Project;
  /** looked up at every call, since the user may change it at any time */
  mode(): PermissionMode;
  paths: ChatPaths;
  page?: Caller;
  models?: AgentModels;
  /** what the window said about tools; agents get their chat's. A wish, never a right. */
  options?: Pick<LLMRequestPayload, "disableDAGTools" | "skillSearch" | "benchmarkMode">;
  /** an agent asks in its own chat; what is allowed to it holds for the chat that started it */
  agent?: { name: string; parentChatId: string };
}

/** The chat that the user follows the work in. */
export const ownerChat = ({ agent, chatId }: Actor): string => agent?.parentChatId ?? chatId;
