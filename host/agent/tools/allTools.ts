/*
 * Puts together the list of tools from the services of the host. The factories mostly receive just
 * the services their tool works with; Bash gets the whole set, and a few tools that need no
 * service are imported ready-made. Tools that deal with the same things share the same objects:
 * those for tasks get one `tasks`, and several of them one `notifications`, so that what one tool
 * does to a task is what the next one sees.
 */
import type { Chats } from "../../chats/chats";
import type { Vault } from "../../settings/openVault";
import type { Project } from "../../storage/knownProjects";
import type { Threads } from "../../threads/threads";
import type { Windows } from "../../windows/windows";
import type { MadeDocuments } from "../changes/madeDocuments";
import type { Agents } from "../tasks/agents";
import type { Errands } from "../tasks/errands";
import type { Notifications } from "../tasks/notifications";
import type { Tasks } from "../tasks/tasks";
import { askUserQuestion } from "./askUserQuestion";
import { type BashServices, createBash } from "./bash";
import { createCheckTaskOutput } from "./checkTaskOutput";
import { createEdit } from "./edit";
import { endTurn } from "./endTurn";
import { globTool } from "./glob";
import { createGrep } from "./grep";
import { createListTasks } from "./listTasks";
import { createMessageAgent } from "./messageAgent";
import { createNotebookEdit } from "./notebookEdit";
import { createRead } from "./read";
import { createReadRange } from "./readRange";
import { createSearchHistory } from "./searchHistory";
import { createSearchWeb } from "./searchWeb";
import { createSpawnAgent } from "./spawnAgent";
import { createStartNewChat } from "./startNewChat";
import { createStopTask } from "./stopTask";
import { todoWrite } from "./todoWrite";
import type { Tool } from "./tool";
import { createWaitForTask } from "./waitForTask";
import { createWebFetch } from "./webFetch";
import { createWrite } from "./write";

/**
 * Extends BashServices so that the whole object can go to createBash as it is.
 */
export interface ToolServices extends BashServices {
  windows: Windows;
  vault: Vault;
  threads: Threads;
  chats: Chats;
  /**
   * Narrows the type inherited from BashServices, which has only `wait`, `get` and `control`. The
   * task tools need the full object.
   */
  tasks: Tasks;
  notifications: Notifications;
  agents: Agents;
  errands: Errands;
  recentProjects(): Promise<Project[]>;
  madeDocuments: Pick<MadeDocuments, "writeOver" | "holdsUnkept">;
}

export const allTools = (services: ToolServices): Tool[] => {
  const { fileChanges, windows, vault, threads, chats, tasks, notifications, agents, errands } = services;
  // Made before the list because createReadRange builds on the finished tool. Both entries
  // therefore use this one instance.
  const read = createRead(threads);
  return [
    read,
    createReadRange(read),
    createWrite(fileChanges, services.madeDocuments),
    createEdit(fileChanges, services.madeDocuments),
    createNotebookEdit(fileChanges),
    createBash(services),
    createGrep(threads),
    globTool,
    createWebFetch(threads),
    createSearchWeb(vault),
    askUserQuestion,
    todoWrite,
    createSpawnAgent(agents, errands),
    createWaitForTask(tasks, notifications),
    createCheckTaskOutput(tasks, notifications),
    createListTasks(tasks),
    createStopTask(tasks, notifications),
    createMessageAgent(tasks),
    createStartNewChat(windows, chats, errands),
    createSearchHistory(chats, services.recentProjects),
    endTurn,
  ];
};
