import type { FileMentionContext } from "../../../contract";
import { promptInputStore } from "../../chat";
import { LogCategory, logger } from "../../core";
import { useFileBrowserStore } from "../../files";
import { i18n } from "../../i18n";
import { buildMcpToken, buildMentionToken, tokenizeMentions } from "../../transcript";
import { MAX_PROMPT_CONTEXT_CHARS } from "../attachments/uploadLimits";
import { changeComposer, getComposerState, showComposerError } from "../chatInput/composerStore";
import { describeError } from "../chatInput/describeError";
import { nameAmong, toMentionedFile } from "../mentions/fileMentions";
import type { McpResource } from "../mentions/mcpResources";
import { completeMention } from "../mentions/mentionQuery";
import type { MentionItem } from "../mentions/useUnifiedMentions";

/** Puts the chosen file, folder or resource into the message, in place of what was typed to find it. */
export async function handleMentionSelect(chatId: string, item: MentionItem): Promise<void> {
  if (item.type === "file") mentionFile(chatId, item.data);
  else await mentionResource(chatId, item.data);
}

/** Answers whether there was something to replace. */
function writeMention(chatId: string, token: string): boolean {
  const { getInput, setInput } = promptInputStore.getState();
  const text = completeMention(getInput(chatId).text, token);
  if (text !== null) setInput(chatId, { text });
  return text !== null;
}

function mentionFile(chatId: string, file: FileMentionContext): void {
  const { getInput, persistFileMentionContexts } = promptInputStore.getState();
  const { fileMentionContexts } = getInput(chatId);
  if (fileMentionContexts.some(({ kind, path }) => kind === file.kind && path === file.path)) return;
  const displayName = nameAmong(file, fileMentionContexts);
  if (!writeMention(chatId, buildMentionToken(file.kind, displayName))) return;
  const { directoryTree } = useFileBrowserStore.getState();
  persistFileMentionContexts(chatId, [
    ...fileMentionContexts,
    toMentionedFile({ ...file, displayName }, directoryTree),
  ]);
}

async function mentionResource(chatId: string, { serverName, uri, name }: McpResource): Promise<void> {
  const { getInput, persistMcpResourceMentions } = promptInputStore.getState();
  const mentions = () => getInput(chatId).mcpResourceMentions;
  if (getComposerState(chatId).isReadingResource) return;
  if (mentions().some((mention) => mention.serverName === serverName && mention.uri === uri)) return;
  if (!writeMention(chatId, buildMcpToken(name, serverName, uri))) return;

  changeComposer(chatId, { isReadingResource: true });
  try {
    const contents = await readResource(serverName, uri);
    const held = mentions().reduce((sum, mention) => sum + mention.contents.length, 0);
    if (held + contents.length > MAX_PROMPT_CONTEXT_CHARS) throw new Error(tooLarge());
    // The user may have taken the mention out meanwhile.
    if (isMentioned(getInput(chatId).text, serverName, uri))
      persistMcpResourceMentions(chatId, [...mentions(), { serverName, uri, name, contents }]);
  } catch (failure) {
    logger.error(LogCategory.RENDERER, "[ChatInput] Failed to fetch MCP resource: {}", String(failure));
    const error = describeError(failure);
    showComposerError(chatId, i18n.t("chat:input.error.resourceLoadFailed", { name, error }));
  } finally {
    changeComposer(chatId, { isReadingResource: false });
  }
}

export const tooLarge = (): string =>
  i18n.t("chat:input.error.resourceTooLarge", { size: MAX_PROMPT_CONTEXT_CHARS / 1000 });

const isMentioned = (text: string, serverName: string, uri: string): boolean =>
  tokenizeMentions(text).some(
    ({ token }) => token.type === "mcp" && token.serverName === serverName && token.uri === uri,
  );

async function readResource(serverName: string, uri: string): Promise<string> {
  const parts: unknown = await window.mcpAPI.readResource(serverName, uri);
  if (!Array.isArray(parts)) throw new Error("Invalid resource response format");
  return parts
    .map(({ text, blob }: { text?: string; blob?: string }) =>
      text ? text : blob ? `[Binary: ${blob.length} bytes]` : "",
    )
    .filter(Boolean)
    .join("\n");
}
