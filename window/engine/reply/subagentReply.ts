import type { AssistantMessageData, ResponseContentItem } from "../../../contract";

/** The id of the reply that shows a running agent's work in the agent's chat. */
export const subagentAssistantId = (sessionId: string): string => `${sessionId}::subagent-assistant`;

export function buildResponseContent(
  segments: readonly ResponseContentItem[],
  reasoning?: string,
): Pick<AssistantMessageData, "processingTime" | "responseContent" | "reasoningData"> {
  const showsReasoning = segments.some(({ type }) => type === "reasoning_block");
  return {
    processingTime: 0,
    responseContent: [...segments],
    ...(reasoning &&
      !showsReasoning && {
        reasoningData: { reasoningTime: 0, reasoningText: [{ body: reasoning }] },
      }),
  };
}
