import type { KeyboardEvent } from "react";
import { promptInputStore } from "../../chat";
import { getQueuedMessages, reclaimQueuedIntoComposer } from "../../context";
import type { PermissionMenuState } from "../permissionMode/usePermissionMenu";
import { submitChatInput } from "../send/submitChatInput";
import type { ComposerPlace } from "./composerContext";

/** The key code of keys that go to an input method, for example while typing Japanese. */
const COMPOSING_KEY = 229;

/** Handles the composer's keys in the editor. An open dropdown handles its own keys first. */
export function handleComposerKeyDown(
  event: KeyboardEvent<HTMLElement>,
  { chatId, editor }: Pick<ComposerPlace, "chatId" | "editor">,
  menu: PermissionMenuState,
): void {
  if (event.nativeEvent.isComposing || event.keyCode === COMPOSING_KEY) return;
  const isAgentic = promptInputStore.getState().getInput(chatId).workflowMode !== "manual";
  const take = (action: () => void) => {
    event.preventDefault();
    action();
  };
  if (menu.isOpen && isAgentic) {
    if (event.key === "ArrowDown") return take(() => menu.move(1));
    if (event.key === "ArrowUp") return take(() => menu.move(-1));
    if (event.key === "Enter") return take(menu.chooseHighlighted);
    if (event.key === "Escape")
      return take(() => {
        event.stopPropagation();
        menu.close();
      });
  }
  if (event.key === "ArrowUp" && editor.current?.isCaretAtStart()) {
    const newest = getQueuedMessages(chatId).at(-1);
    if (newest) return take(() => void reclaimQueuedIntoComposer(chatId, [newest]));
  }
  if (event.key === "Tab") {
    if (event.shiftKey && isAgentic) return take(menu.chooseNext);
    return menu.close();
  }
  if (event.key === "Enter" && !event.shiftKey)
    take(() => {
      // A second Enter sends what waits at once. Holding the key down isn't a second one.
      if (!event.repeat) void submitChatInput(chatId, editor.current);
    });
}
