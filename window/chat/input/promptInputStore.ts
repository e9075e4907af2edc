import { create } from "zustand";
import { subscribeWithSelector } from "zustand/middleware";
import {
  type ChatModes,
  type FileAttachment,
  type FileMentionContext,
  type McpResourceMention,
  normalizeWorkspaceMode,
  type WorkspaceMode,
} from "../../../contract";
import { useGlobalStore } from "../../core";
import { useFileBrowserStore } from "../../files";
import type { SelectorStore } from "../selectorStore";
import { chatStore } from "../store/chatStore";
import { changeModes, readModes, recallModes } from "./chatModes";
import { findDrafts, goOnWith, scheduleDraftWrite, showCopyOf, writeDraft } from "./drafts";
import {
  type ComposerDraft,
  createPromptInput,
  DEFAULT_STUDIO_MODE,
  EMPTY_DRAFT,
  effectiveWorkflowMode,
  isEmptyDraft,
  isWorkflowMode,
  joinDrafts,
  normalizeStudioMode,
  type PromptInput,
  type StudioMode,
  type TerminalCapture,
  type TurnModes,
  type WorkflowMode,
} from "./promptInput";

/** A message that comes back into the composer; the host knows it by its id. */
type ReturnedMessage = Partial<ComposerDraft> & { id?: string };

export interface PromptInputStore {
  currentPath: string | null;
  /** of the active chat */
  promptInput: PromptInput;
  _activeSessionId: string | null;
  /** changed in place */
  _inputsBySession: Map<string, PromptInput>;
  /** the composer takes the focus when it changes */
  _focusRevision: number;
  /** the composer reloads its input when it changes */
  _handoffRevision: number;
  /** the composer sends when it changes */
  _submitRevision: number;
  /** the chat that is to send; null for the active one */
  _submitTarget: string | null;
  _submitTargetAt: number;

  getActiveSessionId(): string | null;
  setActiveSession(sessionId: string): void;
  resetToIdle(): void;
  setCurrentPath(path: string | null): void;
  getInput(sessionId: string): PromptInput;
  /** as `getInput`, but with the stored modes of a chat that this window hasn't shown yet */
  openInput(sessionId: string): PromptInput;
  hasInput(sessionId: string): boolean;
  setInput(sessionId: string, patch: Partial<PromptInput>): void;
  /** the modes that are stored for the chat, perhaps by another window */
  turnModesOf(sessionId: string): TurnModes;
  /** as `turnModesOf`, but asks the host first: this window may never have shown the chat */
  recallTurnModes(sessionId: string): Promise<TurnModes>;
  /** Notes in which workspace mode, code or studio, the chat is at home, unless it has one already. */
  settleIn(sessionId: string, workspaceMode: WorkspaceMode): void;

  // of the active chat; without one they do nothing
  setText(text: string): void;
  setWorkflowMode(mode: WorkflowMode, sessionId?: string): void;
  cycleWorkflowMode(): void;
  setStudioMode(mode: StudioMode): void;

  presetStudioMode(sessionId: string, mode: StudioMode, projectPath?: string | null): void;
  clearStudioMode(sessionId: string, projectPath?: string | null): void;
  /** a null state forgets the draft */
  persistEditorState(sessionId: string, editorState: string | null, text: string): void;
  persistFileMentionContexts(sessionId: string, contexts: FileMentionContext[]): void;
  persistMcpResourceMentions(sessionId: string, mentions: McpResourceMention[]): void;
  persistTerminalCaptures(sessionId: string, captures: TerminalCapture[]): void;
  persistAttachments(sessionId: string, attachments: FileAttachment[]): void;
  appendCodeRefToSession(sessionId: string, reference: string): void;
  /** for whoever isn't the chat's composer, which may not be shown; the draft is stored at once */
  writeText(sessionId: string, text: string, projectPath?: string | null): void;
  /**
   * Puts unsent messages back into the composer, above what the user has begun to write since. `projectPath` is the
   * chat's, where the window may show another project by now.
   */
  giveBack(sessionId: string, messages: readonly ReturnedMessage[], projectPath?: string | null): void;
  /** Fetches what was left unsent in the chat, perhaps by another browser, and the chat's modes. */
  recall(sessionId: string, projectPath: string): Promise<void>;
  /** stores again what this window holds of the chat's draft */
  storeInput(sessionId: string, projectPath: string): void;
  /** empties the composer and forgets the draft */
  discard(sessionId: string): void;
  announceHandoff(): void;
  requestFocus(): void;
  requestSubmit(sessionId?: string): void;
}

const WORKFLOW_MODES: readonly WorkflowMode[] = ["agentic", "manual"];
/** What the user is writing in each chat. Text and mentions come back after a restart. */
export const promptInputStore: SelectorStore<PromptInputStore> = create<PromptInputStore>()(
  subscribeWithSelector((set, get) => {
    /** The chat's own project; the window may show another one by now. */
    const projectOf = (sessionId: string): string | null =>
      chatStore.getState().getOwnedSessionProject(sessionId) ?? get().currentPath;

    function storedModesOf(sessionId: string): ChatModes {
      const projectPath = projectOf(sessionId);
      return projectPath ? readModes(projectPath, sessionId) : {};
    }

    function turnModesOf(sessionId: string): TurnModes {
      const known = get()._inputsBySession.get(sessionId) ?? createPromptInput();
      const { workflowMode, studioMode, workspaceMode } = storedModesOf(sessionId);
      const home = workspaceMode === undefined ? known.workspaceMode : normalizeWorkspaceMode(workspaceMode);
      return {
        workspaceMode: home,
        workflowMode: effectiveWorkflowMode(
          isWorkflowMode(workflowMode) ? workflowMode : known.workflowMode,
          home ?? useGlobalStore.getState().workspaceMode,
        ),
        studioMode: normalizeStudioMode(studioMode ?? known.studioMode),
      };
    }

    function loadInput(sessionId: string): PromptInput {
      const studioModePicked = storedModesOf(sessionId).studioMode !== undefined;
      return { ...createPromptInput(), ...turnModesOf(sessionId), studioModePicked };
    }

    function openInput(sessionId: string): PromptInput {
      const { _inputsBySession } = get();
      const input = _inputsBySession.get(sessionId) ?? loadInput(sessionId);
      _inputsBySession.set(sessionId, input);
      return input;
    }

    function setInput(sessionId: string, patch: Partial<PromptInput>): void {
      const { _inputsBySession, _activeSessionId } = get();
      const known = _inputsBySession.get(sessionId);
      const isSame = (field: string) =>
        known?.[field as keyof PromptInput] === patch[field as keyof PromptInput];
      if (known && Object.keys(patch).every(isSame)) return;
      const input = { ...(known ?? createPromptInput()), ...patch };
      // emptying the message also drops the suggestion that it came from
      if ("text" in patch && !patch.text?.trim() && !("pendingShortcut" in patch))
        input.pendingShortcut = null;
      _inputsBySession.set(sessionId, input);
      set(sessionId === _activeSessionId ? { promptInput: input } : {});
    }

    function changeActive(change: (input: PromptInput, sessionId: string) => Partial<PromptInput>): void {
      const { _activeSessionId, getInput } = get();
      if (_activeSessionId) setInput(_activeSessionId, change(getInput(_activeSessionId), _activeSessionId));
    }

    async function recallTurnModes(
      sessionId: string,
      projectPath: string | null = projectOf(sessionId),
    ): Promise<TurnModes> {
      if (projectPath) await recallModes(projectPath, sessionId);
      const modes = turnModesOf(sessionId);
      const { studioMode } = storedModesOf(sessionId);
      if (get()._inputsBySession.has(sessionId))
        setInput(sessionId, { ...modes, ...(studioMode !== undefined && { studioModePicked: true }) });
      return modes;
    }

    function settleIn(sessionId: string, workspaceMode: WorkspaceMode): void {
      if (turnModesOf(sessionId).workspaceMode) return;
      const projectPath = projectOf(sessionId);
      if (projectPath) changeModes(projectPath, sessionId, { workspaceMode });
      setInput(sessionId, { workspaceMode });
    }

    function presetStudioMode(sessionId: string, studioMode: StudioMode, projectPath?: string | null): void {
      const path = projectPath || projectOf(sessionId);
      if (path) changeModes(path, sessionId, { studioMode });
      setInput(sessionId, { studioMode, studioModePicked: true });
    }

    function store(sessionId: string, projectPath = projectOf(sessionId), includes: string[] = []): void {
      if (projectPath) writeDraft(projectPath, sessionId, get().getInput(sessionId), includes);
    }

    function change(sessionId: string, patch: Partial<ComposerDraft>): void {
      setInput(sessionId, patch);
      store(sessionId);
    }

    // The chat store says which chat the user is in.
    chatStore.subscribe(
      ({ _activeSessionId }) => _activeSessionId,
      (_activeSessionId) =>
        set({
          _activeSessionId,
          promptInput: _activeSessionId ? openInput(_activeSessionId) : createPromptInput(),
        }),
    );

    return {
      currentPath: null,
      promptInput: createPromptInput(),
      _activeSessionId: null,
      _inputsBySession: new Map(),
      _focusRevision: 0,
      _handoffRevision: 0,
      _submitRevision: 0,
      _submitTarget: null,
      _submitTargetAt: 0,

      getActiveSessionId: () => get()._activeSessionId,
      setActiveSession: (sessionId) => chatStore.getState().setActiveSession(sessionId),
      resetToIdle: () => chatStore.getState().leaveActiveSession(),
      setCurrentPath: (currentPath) => set({ currentPath }),
      getInput: (sessionId) => get()._inputsBySession.get(sessionId) ?? createPromptInput(),
      openInput,
      hasInput: (sessionId) => get()._inputsBySession.has(sessionId),
      setInput,
      turnModesOf,
      recallTurnModes: (sessionId) => recallTurnModes(sessionId),
      settleIn,

      setText: (text) => changeActive(() => ({ text })),

      setWorkflowMode: (mode, sessionId = get()._activeSessionId ?? undefined) => {
        if (!sessionId) return;
        const home = turnModesOf(sessionId).workspaceMode ?? useGlobalStore.getState().workspaceMode;
        const workflowMode = effectiveWorkflowMode(mode, home);
        const projectPath = projectOf(sessionId);
        if (projectPath) changeModes(projectPath, sessionId, { workflowMode });
        setInput(sessionId, { workflowMode });
        // The tree shows the files that the active chat has selected.
        if (workflowMode !== "agentic" || sessionId !== get()._activeSessionId) return;
        const { selectedPaths, clearSelectionAndPersist } = useFileBrowserStore.getState();
        if (selectedPaths.size > 1) clearSelectionAndPersist();
      },
      cycleWorkflowMode: () => {
        const next = WORKFLOW_MODES.indexOf(get().promptInput.workflowMode) + 1;
        get().setWorkflowMode(WORKFLOW_MODES[next % WORKFLOW_MODES.length]);
      },
      setStudioMode: (mode) => {
        const { _activeSessionId } = get();
        if (_activeSessionId) presetStudioMode(_activeSessionId, mode);
      },
      presetStudioMode,
      clearStudioMode: (sessionId, projectPath) => {
        const path = projectPath || projectOf(sessionId);
        if (path) changeModes(path, sessionId, { studioMode: undefined });
        setInput(sessionId, { studioMode: DEFAULT_STUDIO_MODE, studioModePicked: false });
      },

      persistEditorState: (sessionId, editorStateJSON, text) => {
        // An emptied editor takes the text and its mentions with it, but not the attached files and pictures.
        const { images: _images, attachments: _attachments, ...written } = EMPTY_DRAFT;
        if (editorStateJSON === null) return change(sessionId, written);
        setInput(sessionId, { editorStateJSON });
        const projectPath = projectOf(sessionId);
        if (projectPath)
          scheduleDraftWrite(projectPath, sessionId, () => ({
            ...get().getInput(sessionId),
            editorStateJSON,
            text,
          }));
      },
      persistFileMentionContexts: (sessionId, fileMentionContexts) =>
        change(sessionId, { fileMentionContexts }),
      persistMcpResourceMentions: (sessionId, mcpResourceMentions) =>
        change(sessionId, { mcpResourceMentions }),
      persistTerminalCaptures: (sessionId, terminalCaptures) => change(sessionId, { terminalCaptures }),
      persistAttachments: (sessionId, attachments) => change(sessionId, { attachments }),

      appendCodeRefToSession: (sessionId, reference) => {
        const { text } = openInput(sessionId);
        get().writeText(sessionId, text ? `${text} ${reference}` : reference);
      },
      writeText: (sessionId, text, projectPath) => {
        setInput(sessionId, { text, editorStateJSON: null });
        store(sessionId, projectPath || undefined);
      },

      giveBack: (sessionId, messages, projectPath) => {
        const returned = messages.map(({ id: _id, ...draft }) => ({ ...EMPTY_DRAFT, ...draft }));
        setInput(sessionId, joinDrafts([...returned, openInput(sessionId)]));
        const ids = messages.flatMap(({ id }) => id ?? []);
        store(sessionId, projectPath || undefined, ids);
      },

      recall: async (sessionId, projectPath) => {
        openInput(sessionId);
        const [{ left, elsewhere }] = await Promise.all([
          findDrafts(projectPath, sessionId),
          recallTurnModes(sessionId, projectPath),
        ]);
        // The user may have begun to write or attach meanwhile.
        const isUntouched = isEmptyDraft(get().getInput(sessionId));
        const [first, ...others] = left;
        if (first && isUntouched && others.length === 0) {
          goOnWith(sessionId, first.id);
          setInput(sessionId, first.draft);
        } else if (first) {
          const messages = left.map(({ id, draft }) => ({ ...draft, id }));
          get().giveBack(sessionId, messages, projectPath);
        } else if (elsewhere && isUntouched) {
          showCopyOf(sessionId, elsewhere);
          setInput(sessionId, elsewhere.draft);
        }
      },

      storeInput: (sessionId, projectPath) => {
        openInput(sessionId);
        store(sessionId, projectPath);
      },
      discard: (sessionId) => {
        setInput(sessionId, EMPTY_DRAFT);
        store(sessionId);
      },

      announceHandoff: () => set({ _handoffRevision: get()._handoffRevision + 1 }),
      requestFocus: () => set({ _focusRevision: get()._focusRevision + 1 }),
      requestSubmit: (sessionId) =>
        set({
          _submitRevision: get()._submitRevision + 1,
          _submitTarget: sessionId ?? null,
          _submitTargetAt: sessionId ? Date.now() : 0,
        }),
    };
  }),
);
