/*
 * Gives a component the state of a diagram's repair and a function to start it. The helper model
 * does the work, or else the chat's own; without either, only a hint is set. `repairDiagram`
 * reports each attempt into the state, and the resulting text goes to `onRepaired`.
 */
import { useState } from "react";
import { useChatStore } from "../../chat";
import { getHelperModel } from "../../context";
import { useTranslation } from "../../i18n";
import { useShownChatId } from "../chatContext/chatId";
import type { DiagramTheme } from "./diagramRecords";
import { type FailedDiagram, repairDiagram } from "./repairDiagram";

export interface DiagramRepair {
  isRunning: boolean;
  /** which attempt is running, from 1; 0 before the first */
  attempt: number;
  hasModel: boolean;
  /** says that no model is there for the repair, or is empty */
  hint: string;
  start(diagram: FailedDiagram): void;
}

export function useDiagramRepair(theme: DiagramTheme, onRepaired: (text: string) => void): DiagramRepair {
  const { t } = useTranslation();
  const [attempt, setAttempt] = useState<number>();
  const [hint, setHint] = useState("");
  const chatId = useShownChatId();
  const chatModel = useChatStore((state) => state.getChatStateBySession(chatId ?? "")?.mainModelPreset);
  const modelPreset = getHelperModel(chatId) ?? chatModel;

  const start = async (diagram: FailedDiagram) => {
    // Undefined means that nothing runs. Any number blocks a second start, even the 0 set before
    // the first attempt.
    if (attempt !== undefined) return;
    setHint(modelPreset ? "" : t("chat:mermaid.errors.noModelConfigured"));
    if (!modelPreset) return;
    setAttempt(0);
    // An exception counts as no result. Uncaught, it would skip the reset below, and the repair
    // would seem to run forever.
    const text = await repairDiagram(diagram, theme, modelPreset, setAttempt).catch(() => undefined);
    setAttempt(undefined);
    if (text !== undefined) onRepaired(text);
  };
  return {
    isRunning: attempt !== undefined,
    attempt: attempt ?? 0,
    hasModel: Boolean(modelPreset),
    hint,
    start: (diagram) => void start(diagram),
  };
}
