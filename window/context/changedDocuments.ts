import type { ChatMessage } from "../../contract";
import { isAssistantMessage, promptInputStore } from "../chat";
import { eventsOf } from "./tools/replySegments";

const MOST_NAMED = 10;

/**
 * In the studio, tells the model which documents were changed after its last answer. Otherwise it could
 * rebuild a document from its own script and overwrite the user's work.
 */
export async function describeChangedDocuments(
  chatId: string,
  projectPath: string,
  earlier: readonly ChatMessage[],
): Promise<string> {
  const reply = earlier.findLast(isAssistantMessage);
  if (!reply || promptInputStore.getState().turnModesOf(chatId).workspaceMode !== "studio") return "";
  const events = eventsOf(reply.messageData.responseContent);
  const lastWork = Math.max(...[reply, ...events].map(({ timestamp }) => new Date(timestamp).getTime() || 0));
  const { documents, inFolders = [], madeHere } = await window.hostAPI.studioListContext(projectPath);
  const changed = [...documents, ...inFolders, ...madeHere].filter(({ changedAt }) => changedAt > lastWork);
  if (changed.length === 0) return "";
  const names = changed.slice(0, MOST_NAMED).map(({ name }) => JSON.stringify(name));
  const more = changed.length > MOST_NAMED ? ` and ${changed.length - MOST_NAMED} more` : "";
  return [
    "<system-reminder>",
    // The reply can be in another chat, or the user has replaced it.
    `New or changed since your last answer, by the user or in a reply that you don't see: ${names.join(", ")}${more}. Read a document again before you rebuild it, and keep what the user has changed.`,
    "</system-reminder>",
  ].join("\n");
}
