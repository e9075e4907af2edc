import { getProjectStorageItem, removeProjectStorageItem, setProjectStorageItem } from "../../core";
import { attemptStep } from "../attempt";
import { isEphemeralChat } from "../persistence/ephemeralChats";
import { ensureChatExists } from "../persistence/materialize";
import { findKeptDrafts, flushKeptDrafts, forgetKeptDraft, keepDraft } from "./keptDrafts";
import type { PromptInput } from "./promptInput";

/** What of an unsent message outlives the window. */
export type DraftContexts = Pick<
  PromptInput,
  "fileMentionContexts" | "mcpResourceMentions" | "terminalCaptures" | "attachments"
>;
export type Draft = DraftContexts &
  Pick<PromptInput, "editorStateJSON" | "text"> & {
    /** The message has its own id from its first stored letters on. Those of drafts that are part of it follow. */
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
  const ids = [...new Set([...draftIdsOf(sessionId), ...(draft.ids ?? [])])];
  idsHere.set(sessionId, ids);
  const written: StoredDraft = { ...draft, ids };
  const place = held.get(sessionId);
  if (place) place.next = written;
  store(projectPath, sessionId, place ? allOf(place) : written);
}

/** The browser's copy is there at once when the chat is opened; the host's outlives it. */
function store(projectPath: string, sessionId: string, draft: StoredDraft): void {
  keepDraft(sessionId, JSON.stringify(draft));
  setProjectStorageItem(projectPath, draftKey(sessionId), draft);
}

export function removeDraft(projectPath: string, sessionId: string): void {
  // A page that hasn't written anything yet shows what the browser has.
  const ids = idsHere.get(sessionId) ?? readDraft(projectPath, sessionId).ids ?? [];
  beginMessage(sessionId);
  const place = held.get(sessionId);
  if (!place) return forget(projectPath, sessionId, ids);
  place.next = undefined;
  store(projectPath, sessionId, allOf(place));
}

/** Another window of this browser may have put its own draft there. */
function forget(projectPath: string, sessionId: string, ids: string[]): void {
  const { ids: there } = readDraft(projectPath, sessionId);
  if (!there || there.some((id) => ids.includes(id)))
    removeProjectStorageItem(projectPath, draftKey(sessionId));
  forgetKeptDraft(sessionId);
}

/**
 * What the host has of the chat's draft, and what other windows left, for a page that opens the chat. Null when
 * nothing is to change.
 */
export async function recallDrafts(projectPath: string, sessionId: string): Promise<RecalledDrafts | null> {
  const known = readDraft(projectPath, sessionId);
  const found = await findKeptDrafts(sessionId);
  // A message that was sent meanwhile stands in the draft's place.
  if (!found || held.has(sessionId)) return null;
  const drafts = found.drafts.map(soundDraft);
  // Earlier versions left drafts in the browser alone.
  if (!known.ids && Object.keys(known).length > 0) drafts.unshift(known);
  const [own = EMPTY, ...others] = drafts
    .filter((draft, at) => !isOutgrown(draft, at, drafts))
    .map((draft) => ({ ...EMPTY, ...draft }));
  return { own, others, isCopy: found.isCopy };
}

interface RecalledDrafts {
  own: Draft;
  others: Draft[];
  /** its own window goes on with it */
  isCopy: boolean;
}

/** A window that ended too soon can have left a draft beside the one that went on from it. */
const isOutgrown = ({ ids: [id] = [] }: Partial<Draft>, at: number, drafts: Partial<Draft>[]): boolean =>
  drafts.some(
    ({ ids = [] }, place) =>
      id !== undefined && place !== at && ids.includes(id) && (place < at || ids[0] !== id),
  );

/** The recalled draft stands in the composer. The host has it already, so nothing is stored before it's changed. */
export function takeUpDraft(projectPath: string, sessionId: string, { own, isCopy }: RecalledDrafts): void {
  // Each window sends a message of its own.
  beginMessage(sessionId, isCopy ? undefined : own);
  if (own.text || hasContexts(own)) setProjectStorageItem(projectPath, draftKey(sessionId), own);
  else removeProjectStorageItem(projectPath, draftKey(sessionId));
}

/** by chat, of the message that is written in this page; the browser's copy can be another window's */
const idsHere = new Map<string, string[]>();

/**
 * No message is sent under an id that was read somewhere, or it could pass for one that was sent already. Those of
 * the draft that it goes on from only tell where that is left over.
 */
function beginMessage(sessionId: string, from: Partial<Draft> = {}): string[] {
  const ids = [crypto.randomUUID(), ...(from.ids ?? []).slice(0, 1)];
  idsHere.set(sessionId, ids);
  return ids;
}

/** The ids under which the chat's next message is sent; the first is its own. */
export const draftIdsOf = (sessionId: string): string[] => idsHere.get(sessionId) ?? beginMessage(sessionId);

/** Messages that stand in the draft's place until the host has them, and what the user has written since. */
interface Held {
  sent: StoredDraft[];
  unanswered: number;
  next?: StoredDraft;
}

const held = new Map<string, Held>();

/** As one draft. A message that came back is part of what is being written. */
function allOf({ sent, next }: Held): StoredDraft {
  const drafts = sent.filter(({ ids }) => !ids?.some((id) => next?.ids?.includes(id)));
  if (next) drafts.push(next);
  if (drafts.length === 1) return drafts[0];
  const all = <Field extends (typeof CONTEXT_FIELDS)[number]>(field: Field) =>
    drafts.flatMap((draft) => draft[field] as unknown[]) as Draft[Field];
  return {
    text: drafts.flatMap(({ text }) => (text.trim() ? text : [])).join("\n"),
    editorStateJSON: null,
    ids: drafts.flatMap(({ ids = [] }) => ids),
    fileMentionContexts: all("fileMentionContexts"),
    mcpResourceMentions: all("mcpResourceMentions"),
    terminalCaptures: all("terminalCaptures"),
    attachments: all("attachments"),
    isSent: !next,
  };
}

/** Keeps a sent message in the draft's place until the host has it, since this may be the only copy. */
export function holdDraft(
  projectPath: string,
  sessionId: string,
  sent: Draft,
  until: Promise<unknown>,
): void {
  const { text, editorStateJSON, ids = [] } = sent;
  const message: StoredDraft = { text, editorStateJSON, ids, ...contextsOf(sent), isSent: true };
  const place = held.get(sessionId) ?? { sent: [], unanswered: 0 };
  held.set(sessionId, place);
  place.sent.push(message);
  place.unanswered++;
  place.next = undefined;
  beginMessage(sessionId);
  store(projectPath, sessionId, allOf(place));
  const letGo = (isSafe: boolean) => {
    if (isSafe) place.sent = place.sent.filter((one) => one !== message);
    if (--place.unanswered === 0) held.delete(sessionId);
    if (place.sent.length > 0 || place.next) store(projectPath, sessionId, allOf(place));
    else forget(projectPath, sessionId, ids);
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
