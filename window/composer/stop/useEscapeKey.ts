import { type RefObject, useEffect } from "react";
import { reclaimQueuedIntoComposer } from "../../context";
import { isKeyForSurface } from "../../keyboard";
import { useIsActivePane, useSessionIsGeneratingSelector } from "../../transcript";
import { dictationController, useDictationStore } from "../../voice";
import { sendWaitingNow } from "../dock/steerWaiting";
import { abortSessionWorkflow } from "./abortSessionWorkflow";
import { useBackgroundAgentCount } from "./backgroundAgents";
import { resolveEscapeQueueAction } from "./resolveEscapeQueueAction";

/** In a text field, for example for a search or a new name, Escape belongs to that field. */
const isInField = ({ target }: KeyboardEvent): boolean =>
  target instanceof Element && target.matches("textarea, input:not([type=checkbox], [type=radio])");

/** Escape stops the reply of the visible chat, unless a focused or open element uses the key. */
export function useEscapeKey(
  chatId: string,
  composer: RefObject<HTMLElement | null>,
  onReclaimed: () => void,
): void {
  const isActivePane = useIsActivePane();
  const isGenerating = useSessionIsGeneratingSelector();
  const isDictated = useDictationStore(({ ownerChatSessionId }) => ownerChatSessionId === chatId);
  const isWorking = useBackgroundAgentCount(chatId) > 0 || isGenerating || isDictated;
  useEffect(() => {
    if (!isActivePane || !isWorking) return;
    const takeKey = (event: KeyboardEvent) => {
      if (isKeyForSurface() || isInField(event)) return;
      if (event.key !== "Escape" || event.defaultPrevented || !composer.current?.offsetParent) return;
      const action = resolveEscapeQueueAction(chatId, { isGenerating });
      // Agents in the background only end with their own button. A second Escape would otherwise undo their work.
      if (!isDictated && !isGenerating && action.kind === "none") return;
      event.preventDefault();
      if (isDictated) return dictationController.toggle({ chatSessionId: chatId });
      if (action.kind === "sendNow") void sendWaitingNow(chatId);
      else if (action.kind === "reclaim")
        void reclaimQueuedIntoComposer(chatId, action.entries).then((isBack) => isBack && onReclaimed());
      else void abortSessionWorkflow(chatId);
    };
    window.addEventListener("keydown", takeKey);
    return () => window.removeEventListener("keydown", takeKey);
  }, [chatId, composer, isActivePane, isWorking, isGenerating, isDictated, onReclaimed]);
}
