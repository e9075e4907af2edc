import type { Chats } from "../chats/chats";
import type { Windows } from "../windows/windows";
import type { Watchers } from "./watchers";

/** Tells a chat's changes to the windows that didn't make them. */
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
      // The page that closed an unsent chat's tab is told too, since it doesn't know whether the chat went with it.
      for (const page of change.isUnsent ? windows.list() : others())
        windows.send(page, "chat:removed", { projectPath: project.folder, chatId, why });
    }
    if (isListChanged)
      for (const page of others())
        windows.send(page, "remote-session:sessions-changed", { projectPath: project.folder });
  });
}
