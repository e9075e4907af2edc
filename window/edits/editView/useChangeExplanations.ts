/*
 * Asks a model to explain a change or selected text and exposes the explanation while it streams
 * in. Each request takes a number from latest, and only the holder of the newest number may update
 * the state. Outdated requests still run to their end, so that their text can be kept for the
 * change and their cost booked. A change with a kept text is answered without a new request.
 */
import { useRef, useState } from "react";
import type { ProviderMessage } from "../../../contract";
import { chatStore } from "../../chat";
import { getHelperModel, startLLMRequest } from "../../context";
import { getHostErrorMessage, LogCategory, logger } from "../../core";
import { i18n } from "../../i18n";
import { changePrompt, explanationMessages, selectionPrompt } from "./explanationPrompts";

interface ExplanationState {
  /** index of the explained change; -1 for selected text, null when no explanation is open */
  diffIndex: number | null;
  /**
   * Stays true while text is streaming in, so a partial explanation can be present.
   */
  isLoading: boolean;
  explanation: string;
}

export interface ChangeExplanations {
  explanationState: ExplanationState;
  onExplanationRequest(diffIndex: number, oldText: string, newText: string): void;
  onSelectedTextExplanationRequest(selectedText: string): void;
  onCloseExplanation(): void;
}

const CLOSED: ExplanationState = { diffIndex: null, isLoading: false, explanation: "" };
const SELECTION = -1;

/** Lets a small model explain changes. Explanations of changes are kept as long as the view exists. */
export function useChangeExplanations(): ChangeExplanations {
  const [explanationState, setState] = useState(CLOSED);
  const known = useRef(new Map<number, string>());
  /** number of the latest request; the text of older requests isn't shown */
  const latest = useRef(0);

  const explain = async (diffIndex: number, prompt: string) => {
    // Example: change 0 gets number 1, then change 1 gets number 2. From then on, number 1 no
    // longer matches latest and its text isn't shown.
    const request = ++latest.current;
    const kind = diffIndex === SELECTION ? "selected text" : "diff";
    let text = "";
    const show = (explanation: string, isLoading: boolean) => {
      // Recorded before the check, so that a request that was overtaken still has its text when it
      // ends.
      text = explanation;
      if (request === latest.current) setState({ diffIndex, isLoading, explanation });
    };
    show("", true);
    try {
      const messages = explanationMessages(chatStore.getState().chatMessages, prompt);
      await ask(kind, messages, show);
    } catch (error) {
      logger.error(LogCategory.RENDERER, `Failed to generate ${kind} explanation: {}`, String(error));
      const message = getHostErrorMessage(error) || i18n.t("chat:streamBlock.failedToGenerateExplanation");
      show(i18n.t("chat:streamBlock.errorPrefix", { message }), false);
    }
    // An empty text isn't kept, so the change can be asked for again. Selections aren't kept
    // because they all share the index -1.
    if (text && diffIndex !== SELECTION) known.current.set(diffIndex, text);
  };

  return {
    explanationState,
    onExplanationRequest: (diffIndex, oldText, newText) => {
      const explanation = known.current.get(diffIndex);
      if (explanation === undefined) return void explain(diffIndex, changePrompt(oldText, newText));
      // Outdates a running request, whose next text would otherwise replace the explanation shown
      // here.
      latest.current++;
      logger.info(LogCategory.RENDERER, `Using cached explanation for diff ${diffIndex}`);
      setState({ diffIndex, isLoading: false, explanation });
    },
    onSelectedTextExplanationRequest: (selected) => void explain(SELECTION, selectionPrompt(selected)),
    onCloseExplanation: () => {
      // Without a new number, text that is still arriving would open the explanation again.
      latest.current++;
      setState(CLOSED);
    },
  };
}

/**
 * Runs one request and reports through show, which gets the whole text so far and not just the new
 * piece. Errors thrown while starting or awaiting the stream go to the caller, which shows them.
 */
async function ask(
  kind: string,
  messages: ProviderMessage[],
  show: (explanation: string, isLoading: boolean) => void,
): Promise<void> {
  const modelPreset = getHelperModel(chatStore.getState().getActiveSessionId());
  if (!modelPreset) {
    logger.error(LogCategory.RENDERER, `No merge model preset available for ${kind} explanation`);
    return show(i18n.t("chat:explanation.errors.noModelConfigured"), false);
  }
  logger.info(LogCategory.RENDERER, `Requesting ${kind} explanation with ${messages.length} messages`);
  const stream = await startLLMRequest({ modelPreset, messages, disableTools: true });
  let text = "";
  let hasFailed = false;
  stream.onDelta((deltas) => {
    // Deltas of other types are left out, so only the answer itself becomes part of the
    // explanation.
    text += deltas
      .filter(({ type }) => type === "content")
      .map((delta) => delta.text)
      .join("");
    // Once an error is shown, neither late text nor the final call below may overwrite it.
    if (!hasFailed) show(text, true);
  });
  stream.onError((error) => {
    hasFailed = true;
    logger.error(LogCategory.RENDERER, `Error in ${kind} explanation: {}`, String(error));
    const message = getHostErrorMessage(error) || i18n.t("chat:streamBlock.unknownError");
    show(i18n.t("chat:streamBlock.errorGeneratingExplanation", { message }), false);
  });
  const { cost = 0 } = await stream.response();
  // Needed even though the text is already shown, because this call ends the loading state.
  if (!hasFailed) show(text, false);
  logger.info(
    LogCategory.RENDERER,
    `${kind === "diff" ? "Diff" : "Selected text"} explanation complete, cost: $${cost.toFixed(4)}`,
  );
  bookCost(cost);
}

/** Adds an explanation's cost to the chat's last reply. */
function bookCost(cost: number): void {
  // The state is read after the response, so the reply is the last one in the chat at that time.
  // Without a reply or a positive cost, nothing is booked.
  const { getActiveSessionId, chatMessages, updateMessageExplanationCost } = chatStore.getState();
  const chatId = getActiveSessionId();
  const reply = chatMessages.findLast(({ isUser }) => !isUser);
  if (cost > 0 && chatId && reply) void updateMessageExplanationCost(chatId, reply.id, cost);
}
