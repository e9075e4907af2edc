import { promptInputStore } from "../../chat";
import { type MentionToken, tokenizeMentions } from "../../transcript";
import { changeComposer } from "../chatInput/composerStore";

/** Takes over what the user has typed. What a mention stands for goes with its mention. */
export function handleComposerChange(chatId: string, text: string, caretOffset: number): void {
  changeComposer(chatId, { caretOffset });
  promptInputStore.getState().setInput(chatId, { text });
  dropUnmentioned(chatId, text);
}

function dropUnmentioned(chatId: string, text: string): void {
  const store = promptInputStore.getState();
  const { fileMentionContexts, mcpResourceMentions, terminalCaptures } = store.getInput(chatId);
  if (fileMentionContexts.length + mcpResourceMentions.length + terminalCaptures.length === 0) return;

  const mentioned = new Set(tokenizeMentions(text).map(({ token }) => keyOf(token)));
  const keep = <Item>(items: Item[], key: (item: Item) => string, persist: (kept: Item[]) => void) => {
    const kept = items.filter((item) => mentioned.has(key(item)));
    if (kept.length < items.length) persist(kept);
  };
  keep(
    fileMentionContexts,
    ({ kind, displayName }) => keyOf({ type: kind, kind, displayName }),
    (kept) => store.persistFileMentionContexts(chatId, kept),
  );
  keep(
    mcpResourceMentions,
    ({ name, serverName, uri }) => keyOf({ type: "mcp", name, serverName, uri }),
    (kept) => store.persistMcpResourceMentions(chatId, kept),
  );
  keep(
    terminalCaptures,
    ({ captureId, label }) => keyOf({ type: "terminal", captureId, label }),
    (kept) => store.persistTerminalCaptures(chatId, kept),
  );
}

function keyOf(token: MentionToken): string {
  switch (token.type) {
    case "mcp":
      return JSON.stringify([token.type, token.serverName, token.uri]);
    case "terminal":
      return JSON.stringify([token.type, token.captureId]);
    case "file":
    case "folder":
      return JSON.stringify([token.type, token.displayName]);
    default:
      return "";
  }
}
