import { getProjectStorageItem, removeProjectStorageItem, setProjectStorageItem } from "../../core";
import { i18n } from "../../i18n";
import { useNotificationQueueStore } from "../../notices";
import { attemptStep } from "../attempt";
import { isEphemeralChat } from "../persistence/ephemeralChats";
import { ensureChatExists } from "../persistence/materialize";
import type { PromptInput } from "./promptInput";

/** What of an unsent message outlives the window. */
export type DraftContexts = Pick<
  PromptInput,
  "fileMentionContexts" | "mcpResourceMentions" | "terminalCaptures" | "attachments"
>;
export type Draft = DraftContexts &
  Pick<PromptInput, "editorStateJSON" | "text"> & {
    /** The message has its id from its first stored letters on, and those of others that came back into it. */
    ids?: string[];
  };
type StoredDraft = Draft & {
  /** it's on its way, so whatever is written now is another message */
  isSent?: boolean;
};

const CONTEXT_FIELDS = [
  "fileMentionContexts",
  "mcpResourceMentions",
  "terminalCaptures",
  "attachments",
] as const;
const WRITE_DELAY_MS = 400;

const draftKey = (sessionId: string): string => `draft:${sessionId}`;

export const contextsOf = (input: DraftContexts): DraftContexts => ({
  fileMentionContexts: input.fileMentionContexts,
  mcpResourceMentions: input.mcpResourceMentions,
  terminalCaptures: input.terminalCaptures,
  // The chat's folder has the files themselves.
  attachments: input.attachments.map(({ dataUrl, ...file }) => (file.mediaRef ? file : { ...file, dataUrl })),
});

export const hasContexts = (contexts: DraftContexts): boolean =>
  CONTEXT_FIELDS.some((field) => contexts[field].length > 0);

/** Fields of another kind count as missing. */
export function readDraft(projectPath: string, sessionId: string): Partial<StoredDraft> {
  const stored = getProjectStorageItem<Record<string, unknown>>(projectPath, draftKey(sessionId));
  if (typeof stored !== "object" || stored === null) return {};
  const { ids, isSent, editorStateJSON, text } = stored;
  return {
    ...(Array.isArray(ids) && { ids: ids.map(String) }),
    ...(isSent === true && { isSent }),
    ...(typeof editorStateJSON === "string" && { editorStateJSON }),
    ...(typeof text === "string" && { text }),
    ...Object.fromEntries(
      CONTEXT_FIELDS.flatMap((field) => (Array.isArray(stored[field]) ? [[field, stored[field]]] : [])),
    ),
  };
}

export function writeDraft(projectPath: string, sessionId: string, draft: Draft): void {
  keepChat(projectPath, sessionId);
  if (held.has(sessionId)) return void held.set(sessionId, draft);
  const ids = [...new Set([...(draft.ids ?? []), ...draftIdsOf(projectPath, sessionId)])];
  const stored: StoredDraft = { ...draft, ids };
  const isKept = setProjectStorageItem(projectPath, draftKey(sessionId), stored);
  if (!isKept && !unkept.has(sessionId)) {
    useNotificationQueueStore.getState().showTransientError(i18n.t("chat:errors.draftNotKept"));
    unkept.add(sessionId);
  } else if (isKept) unkept.delete(sessionId);
}

/** the drafts for which there is no room, and whose user knows it */
const unkept = new Set<string>();

export function removeDraft(projectPath: string, sessionId: string): void {
  if (held.has(sessionId)) held.set(sessionId, undefined);
  else removeProjectStorageItem(projectPath, draftKey(sessionId));
}

/** The ids under which the chat's next message is sent. */
export function draftIdsOf(projectPath: string, sessionId: string): string[] {
  const { ids = [], isSent } = readDraft(projectPath, sessionId);
  return ids.length > 0 && !isSent ? ids : [crypto.randomUUID()];
}

/** what the user has written since, in chats whose sent message still stands in the draft's place */
const held = new Map<string, Draft | undefined>();

/** Keeps a sent message in the draft's place until the host has it, since this may be the only copy. */
export function holdDraft(
  projectPath: string,
  sessionId: string,
  sent: Draft,
  until: Promise<unknown>,
): void {
  // One that was sent just before is there still.
  if (held.has(sessionId)) return;
  const { text, editorStateJSON, ids = [] } = sent;
  const stored: StoredDraft = { text, editorStateJSON, ids, ...contextsOf(sent), isSent: true };
  setProjectStorageItem(projectPath, draftKey(sessionId), stored);
  held.set(sessionId, undefined);
  const letGo = (isSafe: boolean) => {
    const next = held.get(sessionId);
    held.delete(sessionId);
    // There may have been no room to mark it as sent, and another window may have put its draft there.
    const isThere = readDraft(projectPath, sessionId).ids?.includes(ids[0]);
    if (isSafe && isThere) removeDraft(projectPath, sessionId);
    if (next) writeDraft(projectPath, sessionId, next);
  };
  until.then(
    () => letGo(true),
    () => letGo(false),
  );
}

const beingKept = new Set<string>();

/** A new chat exists only in this window; the next one wouldn't find its draft. */
function keepChat(projectPath: string, sessionId: string): void {
  if (beingKept.has(sessionId) || !isEphemeralChat(projectPath, sessionId)) return;
  beingKept.add(sessionId);
  void attemptStep(
    () => ensureChatExists(projectPath, sessionId),
    `Could not keep chat ${sessionId} for its draft:`,
  ).then(() => beingKept.delete(sessionId));
}

const waiting = new Map<string, { timer: ReturnType<typeof setTimeout>; write: () => void }>();

export function cancelDraftWrite(sessionId: string): void {
  clearTimeout(waiting.get(sessionId)?.timer);
  waiting.delete(sessionId);
}

/** Typing writes once it pauses, into the project in which it happened. */
export function scheduleDraftWrite(projectPath: string, sessionId: string, read: () => Draft): void {
  cancelDraftWrite(sessionId);
  keepChat(projectPath, sessionId);
  const run = () => {
    waiting.delete(sessionId);
    writeDraft(projectPath, sessionId, read());
  };
  waiting.set(sessionId, { timer: setTimeout(run, WRITE_DELAY_MS), write: run });
}

// A window that closes or reloads doesn't wait for the pause.
if (typeof window !== "undefined")
  window.addEventListener("pagehide", () => {
    for (const [sessionId, { write }] of [...waiting]) {
      cancelDraftWrite(sessionId);
      write();
    }
  });
