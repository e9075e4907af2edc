import type { Chats } from "../chats/chats";
import type { Windows } from "../windows/windows";
import type { Watchers } from "./watchers";

/** Tells Vantre's windows when a chat has changed. The window that made the change isn't told. */
export function followChats(chats: Chats, watchers: Watchers, windows: Pick<Windows, "list" | "send">): void {
  chats.onChange((change) => {
    const { project, chatId, by, title, historyRevision, permissionMode, isListChanged } = change;
    const others = () => windows.list().filter(({ pageId }) => pageId !== by?.pageId);
    if (title !== undefined) watchers.tell(chatId, { kind: "meta", data: { title } }, by);
    if (historyRevision !== undefined) watchers.tell(chatId, { kind: "meta", data: { historyRevision } }, by);
    if (permissionMode !== undefined)
      for (const page of others())
        windows.send(page, "llm:permission-mode-updated", { chatId, permissionMode });
    if (change.isRemoved) {
      const why = change.isMoved ? "moved" : change.isUnsent ? "unsent" : "deleted";
      // A window that deletes a chat needs no message about it. But the host itself removes empty chats, and tells
      // every window.
      for (const page of change.isUnsent ? windows.list() : others())
        windows.send(page, "chat:removed", { projectPath: project.folder, chatId, why });
    }
    if (isListChanged)
      for (const page of others())
        windows.send(page, "remote-session:sessions-changed", { projectPath: project.folder });
  });
}
