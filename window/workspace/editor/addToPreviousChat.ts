/*
 * Gives a code editor a menu action that puts a reference to the selected lines into a chat's
 * prompt. The choice of the chat is a function of its own, which serves both to enable the action
 * and to run it. A context key carries the first result to the menu and follows the tabs until the
 * editor is disposed.
 */
import type { editor } from "monaco-editor";
import { promptInputStore, type Tab, type TabStore } from "../../chat";
import { codeReferenceToken, makeCodeReference, selectionToLineRange } from "../../files";
import { i18n } from "../../i18n";
import { pathOfEditor } from "./shownEditors";

const HAS_CHAT = "vantreHasParentChat";

/** The chat that opened the file, else the active chat, else the one that changed last. */
export function chatForLinesOf(path: string, tabs: Tab[], usersChatId: string | null): Tab | undefined {
  const chats = tabs.filter(({ type }) => type === "chat");
  // Makes `C:\a` and `C:/a` equal. Tabs without a path count as an empty one.
  const withSlashes = (text = "") => text.replaceAll("\\", "/");
  const fileTab = tabs.find(
    ({ type, filePath }) => type === "file" && withSlashes(filePath) === withSlashes(path),
  );
  // Each step searches only the open chats, so the id of a closed one falls through to the next
  // step. Without chats, the result is undefined.
  return (
    chats.find(({ id }) => id === fileTab?.sourceChatId) ??
    chats.find(({ id }) => id === usersChatId) ??
    chats.toSorted((a, b) => b.updatedAt - a.updatedAt)[0]
  );
}

/** Adds "Add to previous chat" to the editor's menu, for the selected lines. */
export function addToPreviousChat(codeEditor: editor.IStandaloneCodeEditor, tabs: TabStore): void {
  // Worked out anew at each call, because the tabs and the active chat can change while the editor
  // lives.
  const target = () =>
    chatForLinesOf(
      pathOfEditor(codeEditor) ?? "",
      tabs.getState().tabs,
      promptInputStore.getState().getActiveSessionId(),
    );
  const hasChat = codeEditor.createContextKey(HAS_CHAT, target() !== undefined);
  // Following the tabs is enough: which chat is active can change the target, but not whether
  // there is one.
  const stopFollowing = tabs.subscribe(() => hasChat.set(target() !== undefined));
  codeEditor.onDidDispose(stopFollowing);

  codeEditor.addAction({
    id: "vantre.addToPreviousChat",
    label: i18n.t("fileBrowser:editor.addToPreviousChat"),
    contextMenuGroupId: "8_5_vantre",
    contextMenuOrder: 1,
    precondition: HAS_CHAT,
    run: () => {
      const path = pathOfEditor(codeEditor);
      const selection = codeEditor.getSelection();
      const chat = target();
      if (!path || !selection || selection.isEmpty() || !chat) return;
      const { startLine, endLine } = selectionToLineRange(selection);
      const { appendCodeRefToSession, requestFocus } = promptInputStore.getState();
      const token = codeReferenceToken(makeCodeReference(path, startLine, endLine));
      // The chat is named by its id, so the reference reaches it before its tab becomes the active
      // one.
      appendCodeRefToSession(chat.id, `${token} `);
      tabs.getState().setActiveTabId(chat.id);
      requestFocus();
    },
  });
}
