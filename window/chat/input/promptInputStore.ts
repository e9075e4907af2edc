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

/** A message that returns to the composer, with the id under which the host knows it. */
type ReturnedMessage = Partial<ComposerDraft> & { id?: string };

export interface PromptInputStore {
  currentPath: string | null;
  promptInput: PromptInput;
  _activeSessionId: string | null;
  /** the input of each chat; the map is changed in place */
  _inputsBySession: Map<string, PromptInput>;
  /** whenever this number changes, the composer takes the focus */
  _focusRevision: number;

  getActiveSessionId(): string | null;
  setActiveSession(sessionId: string): void;
  resetToIdle(): void;
  setCurrentPath(path: string | null): void;
  getInput(sessionId: string): PromptInput;
  /** like `getInput`, but reads the stored modes of a chat that this window hasn't shown yet */
  openInput(sessionId: string): PromptInput;
  hasInput(sessionId: string): boolean;
  setInput(sessionId: string, patch: Partial<PromptInput>): void;
  /** the chat's stored modes, which another window may have set */
  turnModesOf(sessionId: string): TurnModes;
  /** like `turnModesOf`, but reads the modes from the host first, since this window may never have shown the chat */
  recallTurnModes(sessionId: string): Promise<TurnModes>;
  /** Sets the chat's workspace mode, code or studio, unless it already has one. */
  settleIn(sessionId: string, workspaceMode: WorkspaceMode): void;

  // Without a `sessionId`, the next actions change the active chat, if there is one.
  setText(text: string): void;
  setWorkflowMode(mode: WorkflowMode, sessionId?: string): void;
  cycleWorkflowMode(): void;
  setStudioMode(mode: StudioMode): void;

  presetStudioMode(sessionId: string, mode: StudioMode, projectPath?: string | null): void;
  clearStudioMode(sessionId: string, projectPath?: string | null): void;
  /** `editorState` is null if the editor is empty */
  persistEditorState(sessionId: string, editorState: string | null, text: string): void;
  persistFileMentionContexts(sessionId: string, contexts: FileMentionContext[]): void;
  persistMcpResourceMentions(sessionId: string, mentions: McpResourceMention[]): void;
  persistTerminalCaptures(sessionId: string, captures: TerminalCapture[]): void;
  persistAttachments(sessionId: string, attachments: FileAttachment[]): void;
  appendCodeRefToSession(sessionId: string, reference: string): void;
  /** sets a chat's text from outside its composer, and stores the draft at once */
  writeText(sessionId: string, text: string, projectPath?: string | null): void;
  /**
   * Returns unsent messages to the composer, above the user's current text. Pass the chat's `projectPath` if the
   * window may show another project by now.
   */
  giveBack(sessionId: string, messages: readonly ReturnedMessage[], projectPath?: string | null): void;
  /** Loads the chat's modes and unsent messages, which may come from another browser. */
  recall(sessionId: string, projectPath: string): Promise<void>;
  /** stores this window's draft of the chat again */
  storeInput(sessionId: string, projectPath: string): void;
  /** empties the composer and deletes the draft */
  discard(sessionId: string): void;
  requestFocus(): void;
}

const WORKFLOW_MODES: readonly WorkflowMode[] = ["agentic", "manual"];
/** The user's input in each chat. Drafts are restored after a restart. */
export const promptInputStore: SelectorStore<PromptInputStore> = create<PromptInputStore>()(
  subscribeWithSelector((set, get) => {
    /** The chat's own project, since the window may show another one by now. */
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
      // If the user deletes the text, the suggestion from which it came is removed too.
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

    // The chat store determines the active chat.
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
        // Several selected files are for the manual mode only. The file tree shows the active chat's files.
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
        // Emptying the editor removes the text and its mentions, but not attached files and images.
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
        // The user may have begun to write or attach files meanwhile.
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

      requestFocus: () => set({ _focusRevision: get()._focusRevision + 1 }),
    };
  }),
);
