import type { LLMRequestPayload } from "../../../contract";
import type { ModelMessage } from "../../models/modelCall";
import type { RunningTurn, Turns } from "../../turns/turns";
import type { AgentHooks } from "../agentHooks";
import { blocksOf } from "../loop/conversation";

/**
 * The user can set hooks: actions that run when a message is sent. The returned function runs these hooks. If they
 * return a text, it adds this text to the user's message before the model gets it.
 */
export function createPromptHooks(hooks: Pick<AgentHooks, "run">, turns: Pick<Turns, "running">) {
  /**
   * The text that the hooks have returned for each message. It's kept so that the hooks run only once for a message,
   * even if the request to the model is repeated.
   */
  const added = new WeakMap<RunningTurn, Promise<string>>();

  return async (request: LLMRequestPayload, signal: AbortSignal): Promise<ModelMessage[]> => {
    const { chatId, preparationToken, messages } = request;
    const turn = chatId ? turns.running(chatId) : null;
    const prompt = turn?.userPrompt;
    if (!turn || prompt === undefined || turn.token !== preparationToken) return messages;
    if (!added.has(turn))
      added.set(turn, hooks.run({ event: "user_message_submitted", prompt }, turn.project, signal));
    const text = await added.get(turn);
    if (!text) return messages;
    const at = messages.findLastIndex(
      (message) => message.role === "user" && blocksOf(message).some(({ type }) => type !== "tool_result"),
    );
    return messages.map((message, index) =>
      index === at
        ? { ...message, content: [...blocksOf(message), { type: "text", text, isRequest: true }] }
        : message,
    );
  };
}
