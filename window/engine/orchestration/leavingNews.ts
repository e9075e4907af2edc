import type { ChatMessage } from "../../../contract";
import { isAssistantMessage, isUserMessage } from "../../chat";
import { eventsOf, newsIn, newsOfCall } from "../../context";

/**
 * The news that leave the chat when the message at this place is answered anew. The host tells them only once,
 * and they can be about what stands before that message.
 */
export function newsLeaving(branch: readonly ChatMessage[], place: number): string[] {
  const started = new Set(
    branch
      .slice(0, place)
      .flatMap((message) =>
        isAssistantMessage(message) ? eventsOf(message.messageData.responseContent ?? []) : [],
      )
      .map(({ payload }) => payload?.task_id),
  );
  const isOfEarlier = (news: string): boolean => {
    const [, taskId] = /<task-id>(.*?)<\/task-id>/.exec(news) ?? [];
    return taskId === undefined || started.has(taskId);
  };
  const [asked = [], ...later] = branch.slice(place).map(newsOf);
  return [...new Set([...asked, ...later.flat().filter(isOfEarlier)])];
}

function newsOf(message: ChatMessage): string[] {
  if (isAssistantMessage(message))
    return eventsOf(message.messageData.responseContent ?? []).flatMap(newsOfCall);
  if (!isUserMessage(message)) return [];
  const { variants, isHidden } = message.messageData;
  return Object.values(variants).flatMap(({ text, llmTextOverride }) =>
    // The program's own message to a chat that it wakes is all news.
    isHidden ? newsIn("", `${llmTextOverride || text}\n\n`) : newsIn(text, llmTextOverride),
  );
}
