import type { ChatMessage } from "../../../contract";
import { isAssistantMessage, isUserMessage } from "../../chat";
import { eventsOf, newsIn, newsOfCall } from "../../context";

/**
 * Returns the news, such as task notifications, that must be repeated when a message is answered again. The host
 * sends each piece of news only once, and the model no longer sees it when the reply that held it is replaced.
 * News of tasks that the replaced replies started isn't needed.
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
    // A hidden message that wakes the chat was written by the program, so its whole text is news.
    isHidden ? newsIn("", `${llmTextOverride || text}\n\n`) : newsIn(text, llmTextOverride),
  );
}
