/*
 * Starts a separate agent for a chat and gives back either its report or a notice that it goes on
 * in the background. A foreground call waits for whichever comes first: the agent's end or its
 * move to the background. While it waits, stopping the chat's run stops the agent too. Both
 * outcomes carry the agent's record as raw data for the window and a different text for the model.
 */
import { chooseAgentModel, modelNames } from "../tasks/agentModels";
import type { AgentRecord, Agents } from "../tasks/agents";
import type { Errands } from "../tasks/errands";
import { type Tool, ToolError, type ToolResult } from "./tool";

const DESCRIPTION =
  "Starts an agent on a task of its own. It sees nothing of this conversation but its prompt, so put in all it needs and say what it should report. Independent pieces of work go to several agents at once, with background: true in one answer; you're told when each is done. Without background the call waits for the agent's report.";

const NOTES = `## Agents of your own

- Do small things yourself: an agent costs a fresh start. Put into its prompt the goal, the files, what is settled already, what to leave alone, and what you want back.
- You're told when a background task ends, also in the middle of your turn, so go on with something else. When only waiting is left, end your turn: you're woken.
- Give agents separate files to change; two agents in one file undo each other's work.
- All chats share one limit of agents at a time: 5 unless the settings say otherwise. What is more waits for its turn.
- An agent's report is a claim, not a proof. Look at the result before you build on it.`;

export const createSpawnAgent = (agents: Agents, errands: Errands): Tool => ({
  name: "SpawnAgent",
  description: DESCRIPTION,
  // Model names are listed only in "llm" mode, at most 40 of them, which bounds the length of the
  // description.
  describe: (models) =>
    models.mode === "llm"
      ? `${DESCRIPTION} Choose a model that fits the task: ${modelNames(models).slice(0, 40).join(", ")}.`
      : DESCRIPTION,
  notes: NOTES,
  parameters: {
    type: "object",
    properties: {
      name: { type: "string", description: "Two to four words that name the task" },
      prompt: { type: "string", description: "The whole task" },
      background: { type: "boolean" },
      model: { type: "string", description: "Only where you're given models to choose from" },
    },
    required: ["name", "prompt"],
  },
  inReadOnlyChats: true,
  prepare: ({ name, prompt, background = false, model }, context) => {
    const { models } = context;
    // Without models in the context the call is refused here, before the errand is counted and
    // before anything starts.
    if (!models) throw new ToolError("Agents can't start agents.");
    errands.count(context.chatId, "agents");
    return {
      run: async () => {
        const agent = agents.start({
          name,
          prompt,
          background,
          ...chooseAgentModel(models, model),
          mostCalls: models.mostToolCalls,
          toolCallId: context.callId,
          parent: context,
        });
        // The record is copied with a status set here, so the agent's own record stays untouched.
        if (background) return started({ ...agent.record, status: "running" });
        const stop = () => void agent.stop();
        context.signal.addEventListener("abort", stop, { once: true });
        try {
          // A record means that the agent has ended; an empty value means that it was moved to the
          // background and still works.
          const end = await Promise.race([agent.ended, agent.backgrounded]);
          // When the run was aborted, this throws the abort reason, so a stopped agent isn't
          // reported to the model as a failed one.
          context.signal.throwIfAborted();
          return end ? report(end) : started({ ...agent.record, status: "backgrounded" });
        } finally {
          // Without this, an abort later in the same run would also stop an agent that has
          // meanwhile moved to the background.
          context.signal.removeEventListener("abort", stop);
        }
      },
    };
  },
});

const started = (record: AgentRecord): ToolResult => ({
  raw: record,
  task: { task_id: record.task_id },
  forModel: `The agent "${record.name}" works in the background as task ${record.task_id}. You'll be told when it's done; WaitForTask waits for it.`,
});

/**
 * Turns a finished record into the tool's result. A failed or cancelled agent becomes a ToolError
 * that still carries the record as its raw data, so the window doesn't lose it. An empty report is
 * replaced by a fixed sentence.
 */
function report(record: AgentRecord): ToolResult {
  if (record.error || record.status === "cancelled")
    throw new ToolError(
      record.error ? `The agent failed: ${record.error}` : "The agent was stopped before it was done.",
      undefined,
      record,
    );
  return {
    raw: record,
    task: { task_id: record.task_id, outputFile: record.outputFile },
    forModel: record.result || "(The agent gave no report.)",
  };
}
