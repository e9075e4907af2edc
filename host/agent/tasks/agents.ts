import { randomUUID } from "node:crypto";
import { mkdir, writeFile } from "node:fs/promises";
import { dirname } from "node:path";
import type { ModelPreset, RequestUsage, TaskStatus } from "../../../contract";
import type { Chats } from "../../chats/chats";
import type { Settings } from "../../settings/openSettings";
import type { Windows } from "../../windows/windows";
import type { Actor } from "../actor";
import { hideSecrets } from "../loop/providerFailure";
import { type LoopEnd, LoopFailure } from "../loop/runToolLoop";
import { Steering } from "../loop/steering";
import type { RunLoop } from "../runLoop";
import { liveAgent } from "./liveAgent";
import type { Notifications } from "./notifications";
import { Slots } from "./slots";
import type { Tasks } from "./tasks";

export interface NewAgent {
  name: string;
  prompt: string;
  background: boolean;
  preset: ModelPreset;
  fallbackReason?: string;
  mostCalls?: number;
  toolCallId: string;
  /** the chat that starts it */
  parent: Actor;
}

/** How an agent's work ended, as the chat keeps it. */
export interface AgentRecord {
  task_id: string;
  status: TaskStatus | "backgrounded" | "budget_exhausted";
  name: string;
  session_id: string;
  result?: string;
  /** holds the result too, for when it has left the conversation */
  outputFile?: string;
  error?: string;
  tool_history?: unknown[];
  metadata?: Record<string, unknown>;
}

export interface StartedAgent {
  record: AgentRecord;
  ended: Promise<AgentRecord>;
  /** the user let it go on without the call that waits for it */
  backgrounded: Promise<void>;
  stop(): Promise<void>;
}

/** Agents that work on a task of their own, beside the chat that started them. */
export interface Agents {
  start(agent: NewAgent): Promise<StartedAgent>;
}

export interface AgentServices {
  windows: Windows;
  settings: Settings;
  chats: Chats;
  tasks: Tasks;
  notifications: Notifications;
  runLoop: RunLoop;
  pathsOf(projectDir: string, chatId: string): Actor["paths"];
}

const instructions = (projectDir: string): string =>
  `You are an agent that carries out one task in the project ${projectDir}. Nobody answers while you work, so decide yourself and say what you decided. Your last message goes to the one who gave you the task: make it a complete report, with the paths of files that matter.`;

export function createAgents(services: AgentServices): Agents {
  const { settings, chats, tasks, notifications, runLoop } = services;
  const slots = new Slots(() => settings.preferences().subagentMaxConcurrent);

  return {
    async start({ name, prompt, background, preset, fallbackReason, mostCalls, toolCallId, parent }) {
      const chatId = randomUUID();
      const taskId = `agent-${chatId.slice(0, 8)}`;
      const model = preset.displayName ?? preset.name;
      const abort = new AbortController();
      const steering = new Steering();
      const createdAt = Date.now();
      const record: AgentRecord = { task_id: taskId, status: "queued", name, session_id: chatId };
      let letGo = () => {};
      const backgrounded = new Promise<void>((resolve) => {
        letGo = resolve;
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
          createdAt,
          model,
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
            letGo();
          },
          tell: (text) => steering.add({ id: randomUUID(), blocks: [{ type: "text", text }] }),
        },
      );
      const ended = work();
      return { record, ended, backgrounded, stop };

      async function work(): Promise<AgentRecord> {
        const startedAt = new Date(createdAt);
        const chat = { id: chatId, project: parent.projectDir, prompt, modelLabel: model, startedAt };
        const live = liveAgent(chat, taskId, services);
        let end: Partial<LoopEnd> = {};
        let error: string | undefined;
        let usage: RequestUsage = {};
        let release = () => {};
        try {
          await chats.create(parent.projectDir, {
            id: chatId,
            title: name,
            sessionType: "headless",
            parentSessionId: parent.chatId,
            permissionMode: parent.mode(),
          });
          release = await slots.take(abort.signal);
          tasks.update(taskId, { status: "running" });
          live.start();
          const finished = await runLoop({
            preset,
            messages: [
              { role: "system", content: instructions(parent.projectDir) },
              { role: "user", content: prompt },
            ],
            actor: {
              chatId,
              projectDir: parent.projectDir,
              mode: parent.mode,
              paths: services.pathsOf(parent.projectDir, chatId),
              agent: { name, parentChatId: parent.chatId },
            },
            steering,
            signal: abort.signal,
            emit: live.take,
            mostCalls,
          });
          end = finished;
          usage = finished.usage;
        } catch (failure) {
          if (failure instanceof LoopFailure) usage = failure.usage;
          if (!abort.signal.aborted) error = hideSecrets((failure as Error).message, [preset.apiKey ?? ""]);
        } finally {
          release();
        }
        await tasks.stopAll(chatId);
        notifications.clear(chatId);
        const status: TaskStatus = abort.signal.aborted
          ? "cancelled"
          : error || end.ranOut
            ? "failed"
            : "completed";
        const { text = "", ranOut } = end;
        const result = ranOut
          ? `(It used up its ${mostCalls} tool calls before it was done.)\n${text}`
          : text;
        const task = tasks.get(taskId);
        const metadata = {
          duration_ms: Date.now() - createdAt,
          token_count: (usage.prompt_tokens ?? 0) + (usage.completion_tokens ?? 0),
          cost: usage.cost ?? 0,
          model,
          ...(fallbackReason ? { fallback_reason: fallbackReason } : {}),
          turns: task?.turnCount,
          tool_use_count: task?.toolUseCount,
        };
        await live.end(status, error, usage.cost);
        const outputFile = parent.paths.outputFile(`${taskId}.md`);
        await mkdir(dirname(outputFile), { recursive: true })
          .then(() => writeFile(outputFile, error ?? result))
          .catch(() => {});
        const awaited = tasks.isAwaited(taskId);
        const inBackground = task?.background === true;
        tasks.update(taskId, {
          status,
          completedAt: Date.now(),
          outputFile,
          result: error ?? result,
          tokenCount: metadata.token_count,
          cost: metadata.cost,
        });
        if (inBackground && !awaited)
          await notifications.add(
            {
              sessionId: parent.chatId,
              taskId,
              type: "agent_completed",
              outcome: ranOut ? "budget_exhausted" : status,
              summary: `Agent "${name}": ${status}`,
              result: error ?? result,
              metadata: {
                durationMs: metadata.duration_ms,
                tokenCount: metadata.token_count,
                toolUseCount: metadata.tool_use_count as number,
              },
            },
            status === "cancelled",
          );
        return {
          ...record,
          status: ranOut ? "budget_exhausted" : status,
          ...(error ? { error } : { result }),
          outputFile,
          tool_history: task?.toolHistory,
          metadata,
        };
      }
    },
  };
}
