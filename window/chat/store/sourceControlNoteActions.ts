/*
 * Adds the outcome of an automatic commit or push to a chat's last reply, in the form of a tool
 * result. Both methods build a payload and pass it to `appendNote`, which waits for the reply to
 * end, looks for an earlier note of the same kind and then writes through `changeReply`.
 */
import type { ToolPayload } from "../../../contract";
import { isAssistantMessage } from "../messages/messageKinds";
import { changeReply } from "./changeReply";
import type { StoreParts } from "./parts";

/** Adds notes about automatic commits and pushes to a chat's last reply, after its turn has ended. */
export interface SourceControlNoteActions {
  appendAutoCommitEvent(
    chatId: string,
    message: string,
    success: boolean,
    error?: string,
    files?: string[],
    left?: string[],
  ): Promise<void>;
  appendAutoPushEvent(chatId: string, success: boolean, error?: string): Promise<void>;
}

const POLL_MS = 500;
const WAIT_LIMIT_MS = 30_000;

export function createSourceControlNoteActions(parts: StoreParts): SourceControlNoteActions {
  const { chats } = parts;

  /** Waits until the chat's last reply is complete. If the page was reloaded, the messages must be loaded first. */
  async function replyEnded(chatId: string): Promise<void> {
    const limit = Date.now() + WAIT_LIMIT_MS;
    const isReady = () => !chats.stateOf(chatId)?.isGenerating && chats.messagesOf(chatId)?.length;
    // Checks up to about 60 times, every 500 ms for 30 seconds. Running out of time isn't an
    // error: `appendNote` goes on with whatever messages are there, and does nothing if there is
    // no reply.
    while (!isReady() && Date.now() < limit) await new Promise((resolve) => setTimeout(resolve, POLL_MS));
  }

  async function appendNote(
    chatId: string,
    toolName: string,
    idPrefix: string,
    payload: ToolPayload,
  ): Promise<void> {
    await replyEnded(chatId);
    // Looked up after the wait, because the last reply may not have existed when the event came
    // in.
    const reply = chats.messagesOf(chatId)?.findLast(isAssistantMessage);
    // A reply gets at most one note per tool name, so a repeated event adds nothing. A commit and
    // a push can both be noted.
    const isNoted = reply?.messageData.responseContent.some(
      (segment) => segment.type === "tool_event" && segment.content.toolName === toolName,
    );
    if (!reply || isNoted) return;
    const timestamp = new Date();
    const toolCallId = `${idPrefix}${timestamp.getTime()}`;
    await changeReply(
      parts,
      chatId,
      reply.id,
      (data) => ({
        ...data,
        responseContent: [
          ...data.responseContent,
          { type: "tool_event", content: { eventType: "result", toolName, toolCallId, payload, timestamp } },
        ],
      }),
      { immediate: true },
    );
  }

  return {
    appendAutoCommitEvent: (chatId, message, success, error, files = [], left = []) => {
      // An empty list yields no lines, not even its title. For files [a.ts] the output is
      // "Files:", "  a.ts", an empty line, and then the commit message.
      const list = (title: string, paths: string[]) =>
        paths.length > 0 ? [title, ...paths.map((path) => `  ${path}`), ""] : [];
      const lists = [...list("Files:", files), ...list("Changed meanwhile, and not in this commit:", left)];
      const output = [...lists, "Commit message:", message].join("\n");
      return appendNote(chatId, "Commit", "auto-commit-", {
        name: "Commit",
        args: { message },
        result: success ? { output } : undefined,
        error,
      });
    },
    appendAutoPushEvent: (chatId, success, error) =>
      appendNote(chatId, "Push", "auto-push-", {
        name: "Push",
        args: {},
        result: success ? { output: "Pushed to remote" } : undefined,
        error,
      }),
  };
}
