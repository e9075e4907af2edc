/*
 * Turns a chosen suggestion into a token in the text and stores the content behind it. A file's
 * content is at hand, while a resource is read from its server after its token has been written.
 * During that read, `resourceBeingRead` in the composer store holds the token. If reading fails or
 * the contents are too large, a token still in the text becomes the plain name and an error is
 * shown.
 */
import type { FileMentionContext } from "../../../contract";
import { buildMcpToken, buildMentionToken, promptInputStore } from "../../chat";
import { LogCategory, logger } from "../../core";
import { useFileBrowserStore } from "../../files";
import { i18n } from "../../i18n";
import { MAX_PROMPT_CONTEXT_CHARS } from "../attachments/uploadLimits";
import {
  changeComposer,
  getComposerState,
  isReadingResource,
  showComposerError,
} from "../chatInput/composerStore";
import { describeError } from "../chatInput/describeError";
import { nameAmong, toMentionedFile } from "../mentions/fileMentions";
import type { McpResource } from "../mentions/mcpResources";
import type { MentionItem } from "../mentions/useUnifiedMentions";
import { holdPillContents, knownFiles } from "./pillContents";

/** Adds the chosen file, folder or resource to the message. `write` replaces the typed "@…" with a token. */
export async function handleMentionSelect(
  chatId: string,
  item: MentionItem,
  write: (token: string) => void,
): Promise<void> {
  if (item.type === "file") mentionFile(chatId, item.data, write);
  else await mentionResource(chatId, item.data, write);
}

function mentionFile(chatId: string, file: FileMentionContext, write: (token: string) => void): void {
  const files = knownFiles(chatId);
  // A file that is already known keeps its name. Otherwise `nameAmong` would find the file's own
  // name taken, and a second mention of `a.ts` would become `src/a.ts`.
  const own = files.find(({ kind, path }) => kind === file.kind && path === file.path);
  const displayName = own?.displayName ?? nameAmong(file, files);
  write(buildMentionToken(file.kind, displayName));
  const { directoryTree } = useFileBrowserStore.getState();
  const item = toMentionedFile({ ...file, displayName }, directoryTree);
  // This comes after `write`, because only contents whose token is in the stored text are put into
  // the message's lists.
  holdPillContents(chatId, { list: "fileMentionContexts", item });
}

async function mentionResource(
  chatId: string,
  { serverName, uri, name }: McpResource,
  write: (token: string) => void,
): Promise<void> {
  // A function, so that the sum after the read also counts what was added in the meantime.
  const mentions = () => promptInputStore.getState().getInput(chatId).mcpResourceMentions;
  if (isReadingResource(chatId)) return;
  const isHeld = mentions().some((mention) => mention.serverName === serverName && mention.uri === uri);
  const token = buildMcpToken(name, serverName, uri);
  write(token);
  // The new token shares the contents that are already held, so nothing is read again.
  if (isHeld) return;

  changeComposer(chatId, { resourceBeingRead: token });
  try {
    const contents = await readResource(serverName, uri);
    const held = mentions().reduce((sum, mention) => sum + mention.contents.length, 0);
    // A sum exactly at the limit still fits. Throwing here uses the same cleanup as a failed read.
    if (held + contents.length > MAX_PROMPT_CONTEXT_CHARS) throw new Error(tooLarge());
    holdPillContents(chatId, {
      list: "mcpResourceMentions",
      item: { serverName, uri, name, contents },
    });
  } catch (failure) {
    logger.error(LogCategory.RENDERER, "[ChatInput] Failed to fetch MCP resource: {}", String(failure));
    const { getInput, writeText } = promptInputStore.getState();
    // If the user has deleted the mention meanwhile, there is nothing to replace and no error is
    // shown.
    if (!getInput(chatId).text.includes(token)) return;
    // The mention becomes plain text, since a pill would suggest that the model gets the content.
    writeText(
      chatId,
      getInput(chatId).text.replaceAll(token, () => name),
    );
    const error = describeError(failure);
    showComposerError(chatId, i18n.t("chat:input.error.resourceLoadFailed", { name, error }));
  } finally {
    // Clears only this read's own mark, so that a different token stored since then stays.
    if (getComposerState(chatId).resourceBeingRead === token)
      changeComposer(chatId, { resourceBeingRead: null });
  }
}

export const tooLarge = (): string =>
  i18n.t("chat:input.error.resourceTooLarge", { size: MAX_PROMPT_CONTEXT_CHARS / 1000 });

async function readResource(serverName: string, uri: string): Promise<string> {
  const parts: unknown = await window.mcpAPI.readResource(serverName, uri);
  if (!Array.isArray(parts)) throw new Error("Invalid resource response format");
  // Parts without content are dropped before joining: texts "a", "" and "b" give "a\nb", with no
  // blank line between them.
  return parts
    .map(({ text, blob }: { text?: string; blob?: string }) =>
      text ? text : blob ? `[Binary: ${blob.length} bytes]` : "",
    )
    .filter(Boolean)
    .join("\n");
}
