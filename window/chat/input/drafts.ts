import { getProjectStorageItem, removeProjectStorageItem, setProjectStorageItem } from "../../core";
import { attemptStep } from "../attempt";
import { isEphemeralChat } from "../persistence/ephemeralChats";
import { ensureChatExists } from "../persistence/materialize";
import { findKeptDrafts, flushKeptDrafts, forgetKeptDraft, isWrittenHere, keepDraft } from "./keptDrafts";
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
  /** the host has it too, and counts from then on */
  isWithHost?: boolean;
};

const CONTEXT_FIELDS = [
  "fileMentionContexts",
  "mcpResourceMentions",
  "terminalCaptures",
  "attachments",
] as const;
const WRITE_DELAY_MS = 400;
const EMPTY: Draft = {
  editorStateJSON: null,
  text: "",
  fileMentionContexts: [],
  mcpResourceMentions: [],
  terminalCaptures: [],
  attachments: [],
};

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

/** As this browser last knew it: a chat that is opened shows it at once. The host has the one that counts. */
export const readDraft = (projectPath: string, sessionId: string): Partial<StoredDraft> =>
  soundDraft(getProjectStorageItem(projectPath, draftKey(sessionId)));

/** Fields of another kind count as missing. */
function soundDraft(value: unknown): Partial<StoredDraft> {
  if (typeof value !== "object" || value === null) return {};
  const stored = value as Record<string, unknown>;
  const { ids, isSent, isWithHost, editorStateJSON, text } = stored;
  return {
    ...(Array.isArray(ids) && { ids: ids.map(String) }),
    ...(isSent === true && { isSent }),
    ...(isWithHost === true && { isWithHost }),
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
  store(projectPath, sessionId, stored);
}

/** The browser's copy is there at once when the chat is opened; the host's outlives it. */
function store(projectPath: string, sessionId: string, draft: StoredDraft): void {
  const key = draftKey(sessionId);
  const content = JSON.stringify(draft);
  setProjectStorageItem(projectPath, key, draft);
  keepDraft(sessionId, content, () => {
    // Another window may have put its own there.
    if (JSON.stringify(getProjectStorageItem(projectPath, key)) === content)
      setProjectStorageItem(projectPath, key, { ...draft, isWithHost: true });
  });
}

export function removeDraft(projectPath: string, sessionId: string): void {
  if (held.has(sessionId)) held.set(sessionId, undefined);
  else {
    removeProjectStorageItem(projectPath, draftKey(sessionId));
    forgetKeptDraft(sessionId);
  }
}

/** The chat's draft and what other windows left, for a page that opens the chat. Null when nothing is to change. */
export async function recallDrafts(projectPath: string, sessionId: string): Promise<Draft[] | null> {
  const known = readDraft(projectPath, sessionId);
  const found = await findKeptDrafts(sessionId);
  // A message that was sent meanwhile stands in the draft's place.
  if (!found || held.has(sessionId)) return null;
  const drafts = found.map(soundDraft);
  const isNewer = !known.isWithHost && Object.keys(known).length > 0;
  if (isNewer) {
    // Both may have ended before the host had the last words of it.
    const isSame = ({ ids = [] }: Partial<StoredDraft>) => ids.some((id) => known.ids?.includes(id));
    drafts.splice(0, drafts[0] && isSame(drafts[0]) ? 1 : 0, known);
  }
  const [own = EMPTY, ...others] = drafts.map(({ isWithHost, ...draft }) => ({ ...EMPTY, ...draft }));
  // What the user has written meanwhile isn't written over; the composer puts the two together.
  if (isWrittenHere(sessionId)) return [own, ...others];
  if (own.text || hasContexts(own)) store(projectPath, sessionId, own);
  else removeProjectStorageItem(projectPath, draftKey(sessionId));
  return [own, ...others];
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
  store(projectPath, sessionId, stored);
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
    flushKeptDrafts();
  });
