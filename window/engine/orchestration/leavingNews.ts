import type { ChatMessage } from "../../../contract";
import { isAssistantMessage, isUserMessage } from "../../chat";
import { eventsOf, newsIn, newsOfCall } from "../../context";

/**
 * The news that would leave the chat when the message at this place is answered anew. They must be told again:
 * the host tells them only once, and they can be about what stands before that message.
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
    // A hidden message that wakes the chat was written by the program, so all of it is news.
    isHidden ? newsIn("", `${llmTextOverride || text}\n\n`) : newsIn(text, llmTextOverride),
  );
}
