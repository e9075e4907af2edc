/*
 * Adds terminal output to a message as a stored capture and a token that refers to it by ID. Blank
 * output is ignored. Output that would bring all captures above the character limit shows an error
 * and leaves the message as it was.
 */
import { buildTerminalToken, clampTokenLabel, promptInputStore, type TerminalCapture } from "../../chat";
import { i18n } from "../../i18n";
import { MAX_PROMPT_CONTEXT_CHARS } from "../attachments/uploadLimits";
import { showComposerError } from "../chatInput/composerStore";
import { tooLarge } from "./handleMentionSelect";

/** Output that the user takes from a terminal into the chat. */
export type TerminalOutput = Pick<
  TerminalCapture,
  "text" | "commandLine" | "shell" | "truncated" | "lineCount"
>;

/** Of a longer output, only this many lines at its end are kept. */
export const KEPT_TERMINAL_LINES = 500;

export function handleTerminalCapture(chatId: string, output: TerminalOutput): void {
  if (!output.text?.trim()) return;
  const { getInput, setInput, persistTerminalCaptures } = promptInputStore.getState();
  const { terminalCaptures, text } = getInput(chatId);
  const held = terminalCaptures.reduce((sum, capture) => sum + capture.text.length, 0);
  if (held + output.text.length > MAX_PROMPT_CONTEXT_CHARS) return showComposerError(chatId, tooLarge());

  const captureId = makeCaptureId();
  const label = labelOf(output);
  persistTerminalCaptures(chatId, [...terminalCaptures, { ...output, captureId, label }]);
  // The text "why?" gets a space before the token, a blank text gets none. The space at the end
  // separates the token from what is typed next.
  setInput(chatId, { text: `${text}${text.trim() ? " " : ""}${buildTerminalToken(captureId, label)} ` });
}

/**
 * The time in base 36 plus up to six random characters, so captures made within the same
 * millisecond are unlikely to collide.
 */
const makeCaptureId = (): string =>
  (Date.now().toString(36) + Math.random().toString(36).slice(2, 8)).replace(/[^a-z\d]/gi, "");

const labelOf = ({ commandLine, truncated }: TerminalOutput): string =>
  truncated
    ? i18n.t("chat:input.terminalCapture.truncatedLabel", {
        label: clampTokenLabel(commandLine, 28),
        lines: KEPT_TERMINAL_LINES,
      })
    : clampTokenLabel(commandLine);
