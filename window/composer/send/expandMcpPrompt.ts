/*
 * Resolves a command of the form "server/prompt" to text that can be sent. It looks the prompt up
 * among those of all servers, assigns the typed words to its arguments by position, and joins the
 * text of the messages it gets back. Each failure reaches the caller as a SendRefusal with a
 * translated message.
 */
import { isRecord } from "../../../contract";
import { LogCategory, logger, useGlobalStore } from "../../core";
import { SendRefusal } from "../../engine";
import { i18n, type TextKey } from "../../i18n";

const refuse = (key: TextKey, values?: Record<string, unknown>): never => {
  throw new SendRefusal(i18n.t(key, values));
};

/** Gets the text of an MCP server's prompt. Its last argument takes all words that are left. */
export async function expandMcpPrompt(commandName: string, args: readonly string[]): Promise<string> {
  if (!useGlobalStore.getState().enableMcpPromptSlashCommands) refuse("chat:input.error.mcpPromptDisabled");
  // The split is only for checking the form and for the error message: "a/b/c" gives the server
  // "a" and the prompt "b/c", even if the server is really "a/b".
  const [, serverName, promptName] = /^([^/]+)\/(.+)$/s.exec(commandName) ?? [];
  if (!serverName) return refuse("chat:input.error.mcpInvalidFormat");
  try {
    const prompts = await window.mcpAPI.getAllPrompts();
    // The full names are compared, since a server's name may contain a slash too.
    const prompt = prompts.find((known) => `${known.serverName}/${known.name}` === commandName);
    if (!prompt) return refuse("chat:input.error.mcpPromptNotFound", { promptName, serverName });

    const declared = prompt.arguments ?? [];
    const values = Object.fromEntries(
      declared.flatMap(({ name }, index) => {
        // With the arguments city and note, the words "Rome very nice" give city "Rome" and note
        // "very nice". An argument without words gets no entry, so the check below can find it.
        const words = args.slice(index, index === declared.length - 1 ? undefined : index + 1);
        return words.length ? [[name, words.join(" ")]] : [];
      }),
    );
    const missing = declared.filter(({ name, required }) => required && !values[name]);
    if (missing.length > 0)
      refuse("chat:input.error.mcpMissingArgs", { args: missing.map(({ name }) => name).join(", ") });

    const answer = await window.mcpAPI.getPrompt(prompt.serverName, prompt.name, values);
    // Some prompts only contain content that can't be sent as text.
    const texts = (answer?.messages ?? []).map(({ content }) => textOf(content)).filter(Boolean);
    return texts.length ? texts.join("\n\n") : refuse("chat:input.error.mcpNoMessages");
  } catch (error) {
    // Refusals from inside the try block already carry their own message. Other errors are logged
    // and replaced with a general one.
    if (error instanceof SendRefusal) throw error;
    logger.error(LogCategory.RENDERER, "[ChatInput] MCP prompt execution failed: {}", String(error));
    return refuse("chat:input.error.mcpExecutionFailed");
  }
}

function textOf(content: unknown): string {
  if (!isRecord(content)) return "";
  if (content.type === "text") return String(content.text ?? "");
  if (content.type !== "resource" || !isRecord(content.resource)) return "";
  // A resource without text is represented by a placeholder with its address.
  return String(content.resource.text || `[Resource: ${content.resource.uri}]`);
}
