import { mkdir, writeFile } from "node:fs/promises";
import { dirname } from "node:path";
import type { AgentRecord, AgentServices } from "./agents";
import { lastSteps } from "./tasks";
import type { AgentOutcome, AgentWork } from "./workAgent";

/**
 * Writes an agent's report to a file, and notifies the chat that started the agent. There is no notification if a tool
 * call of the chat is waiting for the report.
 */
export async function reportAgent(
  { taskId, chatId, name, parent, startedAt }: AgentWork,
  { status, text: said, ranOut, usage }: AgentOutcome,
  fallbackReason: string | undefined,
  { tasks, notifications }: AgentServices,
): Promise<AgentRecord> {
  const task = tasks.get(taskId);
  // A stopped agent has written no report, so its last steps are added.
  const text = status === "cancelled" && task ? [said, lastSteps(task)].filter(Boolean).join("\n\n") : said;
  const outputFile = parent.paths.outputFile(`${taskId}.md`);
  await mkdir(dirname(outputFile), { recursive: true, mode: 0o700 })
    .then(() => writeFile(outputFile, text, { mode: 0o600 }))
    .catch(() => {});
  const isAwaited = !task?.background || tasks.isAwaited(taskId);
  const durationMs = Date.now() - startedAt.getTime();
  const tokenCount = (usage.prompt_tokens ?? 0) + (usage.completion_tokens ?? 0);
  const toolUseCount = task?.toolUseCount as number | undefined;
  const cost = usage.cost ?? 0;
  const outcome = ranOut ? "budget_exhausted" : status;

  // Vantre's windows must learn that this task has ended before they get the notification. They hold back a chat's
  // notifications while one of its tasks is running.
  tasks.update(taskId, { status, completedAt: Date.now(), outputFile, result: text, tokenCount, cost });
  if (!isAwaited)
    await notifications.add(
      {
        sessionId: parent.chatId,
        taskId,
        type: "agent_completed",
        outcome,
        summary: `Agent "${name}": ${status}. Report: ${outputFile}`,
        result: text,
        metadata: { durationMs, tokenCount, toolUseCount },
      },
      status === "cancelled",
    );
  return {
    task_id: taskId,
    status: outcome,
    name,
    session_id: chatId,
    ...(status === "failed" && !ranOut ? { error: text } : { result: text }),
    outputFile,
    tool_history: task?.toolHistory,
    metadata: {
      duration_ms: durationMs,
      token_count: tokenCount,
      cost,
      model: task?.model,
      ...(fallbackReason ? { fallback_reason: fallbackReason } : {}),
      turns: task?.turnCount,
      tool_use_count: toolUseCount,
    },
  };
}
