import type { SlashCommand } from "../../../contract";
import {
  findInvokedSlashCommand,
  getChatRegistryStore,
  isBuiltinCommand,
  parseSlashInput,
  promptInputStore,
  splitMentionTokens,
} from "../../chat";
import { LogCategory, logger } from "../../core";
import { i18n } from "../../i18n";
import { changeComposer, showComposerError } from "../chatInput/composerStore";
import { describeError } from "../chatInput/describeError";
import { needs } from "../needs";
import { discardDictation } from "./clearComposer";
import { showCommandOutcome } from "./showCommandOutcome";
import type { Submission } from "./submission";

const DOCS_COMMAND = "docs";

/**
 * Finds the built-in command that the message calls. If there's more text than the command takes, the message
 * is meant for the model: for example "/docs lacks an index", or several lines after "/rename".
 */
export function findOwnCommand(
  text: string,
  commands: Submission["commands"],
): Submission["commands"][number] | undefined {
  const command = findInvokedSlashCommand(text, commands);
  if (!command || !isBuiltinCommand(command)) return undefined;
  const words = text.slice(1).trimStart().slice(command.name.length).trim();
  return words && (!command.argumentHint || words.includes("\n")) ? undefined : command;
}

/** Runs a command that isn't sent to the model. Returns whether the message was such a command. */
export async function runCommandHere(submission: Submission): Promise<boolean> {
  const { chatId, input, commands, projectPath } = submission;
  const command = findOwnCommand(input.text, commands);
  if (!command) return false;
  if (command.name.toLowerCase() === DOCS_COMMAND) {
    logger.info(LogCategory.RENDERER, "[ChatInput] Opening Vantre docs viewer via /docs");
    needs.openDocs();
    emptyText(chatId);
    return true;
  }

  logger.info(LogCategory.RENDERER, "[ChatInput] Executing built-in command: /{}", command.name);
  const text = splitMentionTokens(input.text)
    .map((part) => (part.type === "text" ? part.value : ""))
    .join("");
  const args = parseSlashInput(text, command)?.args.join(" ") ?? "";
  if (!projectPath) showComposerError(chatId, i18n.t("chat:input.error.openProjectFirst"));
  else if (!window.hostAPI.slashCommands?.executeBuiltin) {
    logger.error(LogCategory.RENDERER, "[ChatInput] slashCommands.executeBuiltin API not available");
    showComposerError(chatId, i18n.t("chat:input.error.builtinUnavailable"));
  } else await executeBuiltin(chatId, projectPath, command, args);
  return true;
}

/** Empties the composer before the command runs, so that text typed meanwhile stays. */
async function executeBuiltin(
  chatId: string,
  projectPath: string,
  { name }: SlashCommand,
  args: string,
): Promise<void> {
  emptyText(chatId);
  promptInputStore.getState().requestFocus();
  changeComposer(chatId, { isCommandRunning: true });
  const title = args.trim();
  try {
    const outcome = await window.hostAPI.slashCommands
      .executeBuiltin({ commandName: name, args, chatId, projectPath })
      .catch((error) => ({ success: false, message: describeError(error) }));
    if (outcome.success && name.toLowerCase() === "rename") {
      // Shows the title in the window's lists and tabs, and gives it to a chat that the host doesn't know yet.
      await getChatRegistryStore(projectPath).getState().renameChat(chatId, title);
    }
    const message = i18n.t(`chat:input.rename.${outcome.success ? "done" : "needsTitle"}`, { title });
    void showCommandOutcome(chatId, name, args, { message, ...outcome });
  } finally {
    changeComposer(chatId, { isCommandRunning: false });
  }
}

/** Removes the text. Images and attachments stay for the next message. */
function emptyText(chatId: string): void {
  discardDictation(chatId);
  const { setInput, persistEditorState } = promptInputStore.getState();
  setInput(chatId, { text: "", terminalCaptures: [] });
  persistEditorState(chatId, null, "");
  showComposerError(chatId, null);
}
