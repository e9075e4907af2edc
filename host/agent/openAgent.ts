/**
 * The agent answers a message in one run. `loop/runToolLoop.ts` asks the model and runs the tool calls of its answer,
 * until an answer has no calls.
 *
 * - `runs/`: receives the requests of Vantre's windows
 * - `tools/`: one file for each tool, with its description for the model
 * - `permissions/`: decides whether a call may run, and asks the user if necessary
 * - `commands/`: runs shell commands
 * - `changes/`: finds out which files a command has changed, and keeps what it has taken from the user
 * - `tasks/`: commands in the background, and further agents that the model starts
 */

import type { BackgroundTask, RecordedCalls } from "../../contract";
import type { Chats } from "../chats/chats";
import type { UnsentMessages } from "../chats/unsentMessages";
import type { FileChanges } from "../fileChanges/fileChanges";
import type { LocalTurns } from "../models/localTurns";
import type { CallModel } from "../models/modelCall";
import type { Settings } from "../settings/openSettings";
import type { Vault } from "../settings/openVault";
import { findRecentProjects } from "../settings/recentProjects";
import type { KnownProjects, Project } from "../storage/knownProjects";
import { AUTOMATIC } from "../system/git/automaticCommits";
import type { Threads } from "../threads/threads";
import type { Turns } from "../turns/turns";
import type { TellUser } from "../windows/tellUser";
import type { Windows } from "../windows/windows";
import type { Actor } from "./actor";
import type { AgentHooks } from "./agentHooks";
import { type CommandChanges, openCommandChanges } from "./changes/commandChanges";
import type { MadeDocuments } from "./changes/madeDocuments";
import { SHELL_FUNCTIONS } from "./commands/shellFunctions";
import { createShells, type Shells } from "./commands/shells";
import { historyCommand } from "./history/historyCommand";
import { createChatPaths } from "./paths/chatPaths";
import { createChatModes } from "./permissions/chatModes";
import { createConsent } from "./permissions/consent";
import { type McpRules, openMcpRules } from "./permissions/mcpRules";
import { openPermissionRequests, type PermissionRequests } from "./permissions/permissionRequests";
import { openProjectGrants, type ProjectGrants } from "./permissions/projectPermissions";
import { createResumePermission, type ResumePermission } from "./permissions/resumePermission";
import { createRunLoop, type Working } from "./runLoop";
import { createCallRecords } from "./runs/callRecords";
import { createPromptHooks } from "./runs/promptHooks";
import { createRuns, type Runs } from "./runs/runs";
import { createTurnNews } from "./runs/turnNews";
import { createAgents } from "./tasks/agents";
import { createBackgroundCommands } from "./tasks/backgroundCommands";
import { createErrands } from "./tasks/errands";
import { type Notifications, openNotifications } from "./tasks/notifications";
import { BROKEN_OFF, openTasks, type Tasks } from "./tasks/tasks";
import { createToolTable, onFirstUse, type ToolTable } from "./tools/toolTable";

export interface AgentNeeds {
  dataDir: string;
  known: KnownProjects;
  windows: Windows;
  settings: Settings;
  vault: Vault;
  threads: Threads;
  chats: Chats;
  unsent: UnsentMessages;
  turns: Turns;
  fileChanges: FileChanges;
  callModel: CallModel;
  /**
   * notes that a chat uses a model server; if the server is local, small tasks such as finding titles wait until the
   * chat is done
   */
  beginAt: LocalTurns["begin"];
  hooks: AgentHooks;
  shellVariables: Record<string, string>;
  /** whether chats may read this place outside the project without asking, such as the files of a skill */
  isOpenToRead(place: string, project: Project): Promise<boolean>;
  reportDamage: TellUser;
}

type FilesThatRun = (project: Project) => string[] | Promise<string[]>;

export interface Agent {
  runs: Runs;
  working(): Working[];
  requests: PermissionRequests;
  resumePermission: ResumePermission;
  projectGrants: ProjectGrants;
  mcpRules: McpRules;
  tasks: Tasks;
  notifications: Notifications;
  tools: ToolTable;
  /**
   * Adds files that the host runs without asking. An agent that wants to change one of them needs the same consent as
   * for running a command.
   */
  addFilesThatRun(source: FilesThatRun): void;
  commandChanges: Pick<CommandChanges, "leaveOut">;
  madeDocuments: Pick<MadeDocuments, "makersOf">;
  recordedCalls(project: Project, chatId: string): Promise<RecordedCalls>;
  shells: Shells;
  close(): Promise<void>;
}

/** How many chats `chatPaths` remembers. */
const REMEMBERED_CHATS = 1000;

export async function openAgent(needs: AgentNeeds): Promise<Agent> {
  const { dataDir, known, windows, settings, chats, turns, hooks, reportDamage } = needs;
  const modes = createChatModes(chats);
  const [tasks, notifications, requests, mcpRules, commandChanges] = await Promise.all([
    openTasks(dataDir, windows),
    openNotifications(dataDir, windows, reportDamage),
    openPermissionRequests(dataDir, windows, settings, modes, needs.unsent, reportDamage),
    openMcpRules(dataDir, reportDamage),
    openCommandChanges(dataDir, reportDamage, needs.fileChanges, needs.threads),
  ]);
  const { madeDocuments } = commandChanges;
  for (const { id, name, type, sessionId, status } of tasks.interrupted)
    await notifications.add(
      {
        sessionId,
        taskId: id,
        type: type === "agent" ? "agent_completed" : "process_completed",
        outcome: status,
        summary: `${name} ${BROKEN_OFF}`,
      },
      true,
    );
  const projectGrants = openProjectGrants(dataDir, reportDamage);
  const shells = createShells(
    { ...SHELL_FUNCTIONS, ...(await historyCommand(dataDir)), ...needs.shellVariables },
    // With automatic commits, the agent is told to commit too. So the user's review treats these commits alike.
    (): Record<string, string> =>
      settings.preferences().autoCommitEnabled ? { VANTRE_COMMITS_AS: AUTOMATIC } : {},
  );
  const consent = createConsent(requests, chats, projectGrants, mcpRules);

  const filesThatRun: FilesThatRun[] = [hooks.filesThatRun];

  /**
   * One `ChatPaths` object for each chat. It's kept from one message to the next, since it remembers which files the
   * chat has read.
   */
  const chatPaths = new Map<string, Actor["paths"]>();
  const pathsOf = (project: Project, chatId: string): Actor["paths"] => {
    const key = `${project.folder}\0${chatId}`;
    const paths = chatPaths.get(key) ?? makePaths(project, chatId);
    chatPaths.delete(key);
    chatPaths.set(key, paths);
    if (chatPaths.size > REMEMBERED_CHATS) chatPaths.delete(chatPaths.keys().next().value as string);
    return paths;
  };
  const makePaths = (project: Project, chatId: string): Actor["paths"] => {
    const allowed = async () => (await projectGrants.load(project)).allowedDirectories;
    const { folder } = project;
    return createChatPaths(
      folder,
      {
        isProjectThere: () => known.isThere(project) && project.folder === folder,
        toolOutput: () => chats.folder(project, chatId).toolOutput,
      },
      allowed,
      dataDir,
      (place) => needs.isOpenToRead(place, project),
      async () => (await Promise.all(filesThatRun.map((source) => source(project)))).flat(),
      needs.fileChanges.presentPath,
    );
  };

  const errands = createErrands(turns);
  const working = new Set<Working>();
  const runLoop = createRunLoop({
    working,
    beginAt: needs.beginAt,
    errands,
    callModel: needs.callModel,
    consent,
    hooks,
    warmUp: shells.warmUp,
    table: () => tools,
  });
  const agents = createAgents({ windows, turns, settings, chats, tasks, notifications, runLoop, pathsOf });
  const tools = createToolTable(
    onFirstUse(async () => {
      const builtIn = (await import("./tools/allTools")).allTools({
        ...needs,
        shells,
        tasks,
        notifications,
        agents,
        errands,
        commandChanges,
        madeDocuments,
        backgroundCommands: createBackgroundCommands(shells, tasks, notifications),
        recentProjects: () => findRecentProjects(settings, known),
      });
      return () => builtIn;
    }),
  );
  const callRecords = createCallRecords(chats);
  const runs = createRuns({
    callRecords,
    windows,
    turns,
    runLoop,
    pathsOf,
    modes,
    withPromptHooks: createPromptHooks(hooks, turns),
    newsOf: createTurnNews({ ...needs, notifications }),
  });
  const resumePermission = createResumePermission({
    windows,
    requests,
    consent,
    hooks,
    tools,
    modes,
    pathsOf,
    callRecords,
  });

  turns.onPermissionResponse(requests.answer);
  turns.onStop(async (chatId, { keepBackgroundTasks, by }) => {
    if (!keepBackgroundTasks) notifications.hush(chatId);
    requests.deny(chatId);
    resumePermission.abortChat(chatId);
    const turn = turns.running(chatId);
    // Without a running reply, the user's Stop is the button for the agents in the background.
    const isStopped = ({ createdAt, type }: BackgroundTask) =>
      !by || (turn ? createdAt >= turn.startedAt : type === "agent");
    await Promise.all([
      runs.abortChat(chatId),
      keepBackgroundTasks ? undefined : tasks.stopAll(chatId, isStopped),
    ]);
  });

  return {
    runs,
    working: () => [...working],
    requests,
    resumePermission,
    projectGrants,
    mcpRules,
    tasks,
    notifications,
    tools,
    addFilesThatRun: (source) => void filesThatRun.push(source),
    recordedCalls: async (project, chatId) => {
      await runs.waitForStopped(chatId);
      return {
        ...(await callRecords.read(project, chatId)),
        askingCallId: requests.pending(chatId)?.toolCall?.id,
      };
    },
    commandChanges,
    madeDocuments,
    shells,
    close: async () => {
      await Promise.all([runs.abortAll(), tasks.close()]);
      await Promise.all([shells.stopAll(), tasks.saved()]);
    },
  };
}
