import { randomUUID } from "node:crypto";
import type { ModelPreset, TaskStatus } from "../../../contract";
import type { Chats } from "../../chats/chats";
import type { Settings } from "../../settings/openSettings";
import type { Project } from "../../storage/knownProjects";
import type { Turns } from "../../turns/turns";
import type { Windows } from "../../windows/windows";
import type { Actor } from "../actor";
import { Steering } from "../loop/steering";
import type { RunLoop } from "../runLoop";
import type { Notifications } from "./notifications";
import { reportAgent } from "./reportAgent";
import { Slots } from "./slots";
import type { Tasks } from "./tasks";
import { workAgent } from "./workAgent";

interface NewAgent {
  name: string;
  prompt: string;
  background: boolean;
  preset: ModelPreset;
  fallbackReason?: string;
  mostCalls?: number;
  toolCallId: string;
  parent: Actor;
}

/** What the chat that started an agent stores about it: how far it has come, and its result. */
export interface AgentRecord {
  task_id: string;
  status: TaskStatus | "backgrounded" | "budget_exhausted";
  name: string;
  session_id: string;
  result?: string;
  /**
   * A file with the whole result. If the conversation becomes too long, the result may be cut there, but the model can
   * still read this file.
   */
  outputFile?: string;
  error?: string;
  tool_history?: unknown[];
  metadata?: Record<string, unknown>;
}

interface StartedAgent {
  record: AgentRecord;
  ended: Promise<AgentRecord>;
  /**
   * Resolves when the user moves the agent to the background. The chat then goes on without waiting for the agent's
   * result.
   */
  backgrounded: Promise<void>;
  stop(): Promise<void>;
}

/** Starts agents. An agent is a model that works on one task for a chat, in a conversation of its own. */
export interface Agents {
  start(agent: NewAgent): StartedAgent;
}

export interface AgentServices {
  windows: Windows;
  turns: Turns;
  settings: Settings;
  chats: Chats;
  tasks: Tasks;
  notifications: Notifications;
  runLoop: RunLoop;
  pathsOf(project: Project, chatId: string): Actor["paths"];
}

export function createAgents(services: AgentServices): Agents {
  const { settings, tasks } = services;
  const slots = new Slots(() => settings.preferences().subagentMaxConcurrent);

  return {
    start({ background, fallbackReason, toolCallId, ...agent }) {
      const { name, preset, parent } = agent;
      const chatId = randomUUID();
      const taskId = `agent-${chatId.slice(0, 8)}`;
      const abort = new AbortController();
      const steering = new Steering();
      const startedAt = new Date();
      const work = { ...agent, taskId, chatId, startedAt, steering, signal: abort.signal };
      let endCallsWait = () => {};
      const backgrounded = new Promise<void>((resolve) => {
        endCallsWait = resolve;
      });
      const stop = async () => {
        abort.abort("The agent was stopped.");
        await ended;
      };
      tasks.add(
        {
          id: taskId,
          type: "agent",
          status: "queued",
          name,
          sessionId: parent.chatId,
          childSessionId: chatId,
          toolCallId,
          background,
          createdAt: startedAt.getTime(),
          model: preset.displayName || preset.name,
          turnCount: 0,
          toolUseCount: 0,
          tokenCount: 0,
          cost: 0,
          toolHistory: [],
        },
        {
          stop,
          toBackground: () => {
            tasks.update(taskId, { background: true });
            endCallsWait();
          },
          tell: (text) => steering.add({ id: randomUUID(), blocks: [{ type: "text", text }] }),
        },
      );
      const ended = workAgent(work, slots, services).then((outcome) =>
        reportAgent(work, outcome, fallbackReason, services),
      );
      return {
        record: { task_id: taskId, status: "queued", name, session_id: chatId },
        ended,
        backgrounded,
        stop,
      };
    },
  };
}
