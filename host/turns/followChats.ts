import type { Chats } from "../chats/chats";
import type { Windows } from "../windows/windows";
import type { Watchers } from "./watchers";

/** Tells windows of a chat's changes that they didn't make themselves. */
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
      // The page that deletes a chat takes it off its own list, so only the others are told. But an unsent chat is
      // removed by the host when its tab is closed. The page that closed the tab doesn't know that, so it's told too.
      for (const page of change.isUnsent ? windows.list() : others())
        windows.send(page, "chat:removed", { projectPath: project.folder, chatId, why });
    }
    if (isListChanged)
      for (const page of others())
        windows.send(page, "remote-session:sessions-changed", { projectPath: project.folder });
  });
}
