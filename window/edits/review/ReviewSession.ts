import type { RevertedFile, RevertResult, ReviewSnapshotEntry } from "../../../contract";
import { chatStore } from "../../chat";
import {
  type DiffConfig,
  getLoadedDiffConfig,
  getProjectStoreState,
  isSameValue,
  loadDiffConfig,
  pickChangedFields,
  saveDiffConfig,
  subscribeToDiffConfig,
} from "../../core";
import type { AcceptedMap } from "../diffParts/diffParts";
import type { SaveManager } from "../editView/types";
import { acceptAll } from "./actions/acceptAll";
import {
  type AcceptedMerge,
  acceptFile,
  computeAcceptedMerge,
  writeAcceptedFile,
} from "./actions/acceptFile";
import { type RevertOptions, revertAll } from "./actions/revertAll";
import { revertFile } from "./actions/revertFile";
import { undoFile, undoLastAction } from "./actions/undo";
import { writeMerged } from "./actions/writeMerged";
import { createSignal } from "./signal";
import { errorText, logReview, snapshotHost } from "./snapshotHost";
import {
  countRevertedHunks,
  joinReverts,
  type ReviewUndoEntry,
  type ReviewUndoItem,
  withoutFile,
} from "./undoStack";

export interface DecisionCounts {
  accepted: number;
  reverted: number;
}

export type DiffStyle = DiffConfig["diffType"];
type SaveFileStates = Readonly<Record<string, AcceptedMap>>;

/**
 * The review of what a chat changed. It keeps every file as the review first saw it, so that the numbers of
 * its changes stay true while decisions rewrite the file, and writes each decision through the host.
 */
export class ReviewSession implements SaveManager {
  projectDir = "";
  /** newest last */
  undoStack: readonly ReviewUndoEntry[] = [];
  /** the decisions on each file */
  saveFileStates: SaveFileStates = {};
  /** the files under review, as they were first seen */
  frozen: ReadonlyMap<string, ReviewSnapshotEntry> = new Map();
  /** the files that the user has finished */
  readonly completeByPath = new Set<string>();
  readonly collapsedByPath = new Map<string, boolean>();
  lastScrollTop = 0;
  selectedPath: string | null = null;
  diffStyle: DiffStyle = "unified";
  wordWrap = false;

  private readonly selectedPathSignal = createSignal(() => [this.selectedPath] as const as [string | null]);
  private readonly fileAcceptedSignal = createSignal<[string]>();
  private readonly completeSignal = createSignal((): [ReadonlySet<string>] => [new Set(this.completeByPath)]);
  private readonly canUndoSignal = createSignal((): [boolean] => [this.canUndo()]);
  private readonly decisionCountsSignal = createSignal((): [DecisionCounts] => [this.getDecisionCounts()]);
  private readonly undoAppliedSignal = createSignal<[{ filePath: string; previousMapping: AcceptedMap }]>();
  private readonly saveFileStatesSignal = createSignal((): [SaveFileStates] => [this.saveFileStates]);
  private readonly collapsedSignal = createSignal<[string, boolean]>();
  private readonly collapseAllSignal = createSignal<[boolean]>();
  private readonly frozenSignal = createSignal((): [ReadonlyMap<string, ReviewSnapshotEntry>] => [
    this.frozen,
  ]);
  private readonly diffStyleSignal = createSignal((): [DiffStyle] => [this.diffStyle]);
  private readonly wordWrapSignal = createSignal((): [boolean] => [this.wordWrap]);

  readonly subscribeToSelectedPath = this.selectedPathSignal.subscribe;
  /** Told a file that the user accepted in the list of the review. */
  readonly subscribeToFileAccepted = this.fileAcceptedSignal.subscribe;
  readonly subscribeToCompleteByPath = this.completeSignal.subscribe;
  readonly subscribeToCanUndo = this.canUndoSignal.subscribe;
  readonly subscribeToDecisionCounts = this.decisionCountsSignal.subscribe;
  readonly subscribeToUndoApplied = this.undoAppliedSignal.subscribe;
  readonly subscribeToSaveFileStates = this.saveFileStatesSignal.subscribe;
  readonly subscribeToCollapsedByPath = this.collapsedSignal.subscribe;
  readonly subscribeToCollapseAll = this.collapseAllSignal.subscribe;
  readonly subscribeToFrozen = this.frozenSignal.subscribe;
  readonly subscribeToDiffStyle = this.diffStyleSignal.subscribe;
  readonly subscribeToWordWrap = this.wordWrapSignal.subscribe;

  private readonly unsubscribeFromDiffConfig: () => void;

  constructor(readonly chatId: string) {
    const loaded = getLoadedDiffConfig();
    if (loaded) this.applyDiffConfig(loaded);
    void loadDiffConfig().then((config) => this.applyDiffConfig(config));
    this.unsubscribeFromDiffConfig = subscribeToDiffConfig((config) => this.applyDiffConfig(config));
  }

  dispose(): void {
    this.unsubscribeFromDiffConfig();
  }

  // Writing. Each of these goes through the host, and tells the user what couldn't be written.

  computeAcceptedMerge(path: string): AcceptedMerge | null {
    return computeAcceptedMerge(this, path);
  }
  writeAcceptedFile(path: string): Promise<ReviewUndoItem | null> {
    return writeAcceptedFile(this, path);
  }
  /** Keeps every change that isn't rejected, and finishes the file. */
  acceptFile(path: string): Promise<void> {
    return acceptFile(this, path);
  }
  acceptAll(): Promise<void> {
    return acceptAll(this);
  }
  /** Writes a file as the decisions on its changes leave it. */
  writeMerged(path: string, content: string, mapping: AcceptedMap): Promise<boolean> {
    return writeMerged(this, path, content, mapping);
  }
  /** Takes back the changes that the user hasn't accepted. */
  revertFile(path: string): Promise<RevertResult | null> {
    return revertFile(this, path);
  }
  revertAll(options: RevertOptions = {}): Promise<RevertResult[]> {
    return revertAll(this, options);
  }
  /** Takes the file back to before its first decision. */
  undoFile(path: string): Promise<void> {
    return undoFile(this, path);
  }
  async undoLastAction(): Promise<undefined> {
    await undoLastAction(this);
  }

  // The edit view asks its save manager for these; a review writes through the methods above instead.
  async applySaveAction(): Promise<void> {}
  computeExpectedFileSaveContents(): null {
    return null;
  }

  setProjectDir(dir: string): void {
    this.projectDir = dir;
  }
  resolveProjectDir(): string {
    return (
      this.projectDir ||
      chatStore.getState().getSessionProject(this.chatId) ||
      getProjectStoreState()?.currentProjectPath ||
      ""
    );
  }

  // Decisions and their undo

  getSaveFileStates(): SaveFileStates {
    return this.saveFileStates;
  }
  decisionsOf(path: string): AcceptedMap {
    return this.saveFileStates[path] ?? {};
  }
  setDecisions(states: SaveFileStates): void {
    this.saveFileStates = states;
    this.saveFileStatesSignal.emit(states);
    this.decisionCountsSignal.emit(this.getDecisionCounts());
  }
  forgetDecisions(path: string): void {
    if (!(path in this.saveFileStates)) return;
    const { [path]: _, ...others } = this.saveFileStates;
    this.setDecisions(others);
  }
  getDecisionCounts(): DecisionCounts {
    const decisions = Object.values(this.saveFileStates).flatMap((mapping) => Object.values(mapping));
    const accepted = decisions.filter(Boolean).length;
    return { accepted, reverted: decisions.length - accepted + countRevertedHunks(this.undoStack) };
  }

  canUndo(): boolean {
    return this.undoStack.length > 0;
  }
  /** Whether an undo would only open accepted files again, without changing any. */
  undoesAcceptance(): boolean {
    const last = this.undoStack.at(-1);
    if (last?.kind === "bulk") return last.action === "acceptAll";
    const isAccepted = last && Object.values(this.decisionsOf(last.filePath)).every(Boolean);
    return Boolean(isAccepted && !last.deletedSnapshot);
  }
  setUndoStack(stack: readonly ReviewUndoEntry[]): void {
    this.undoStack = stack;
    this.canUndoSignal.emit(this.canUndo());
    this.decisionCountsSignal.emit(this.getDecisionCounts());
  }
  pushUndo(entry: ReviewUndoEntry): void {
    this.setUndoStack([...this.undoStack, entry]);
  }
  /** Adds reverts from another window, or from before a reload, to what can be undone here. */
  followReverts(reverts: readonly RevertedFile[]): void {
    const stack = joinReverts(this.undoStack, reverts);
    if (stack !== this.undoStack) this.setUndoStack(stack);
  }
  notifyUndoApplied(applied: { filePath: string; previousMapping: AcceptedMap }): void {
    this.undoAppliedSignal.emit(applied);
  }
  notifyFileAccepted(path: string): void {
    this.fileAcceptedSignal.emit(path);
  }

  // The files under review

  /** Takes over new files from the host's list, and drops those that it no longer knows. */
  reconcileFrozen(entries: readonly ReviewSnapshotEntry[], knownPaths: readonly string[]): void {
    const fresh = new Map(entries.map((entry) => [entry.filePath, entry]));
    const next = new Map<string, ReviewSnapshotEntry>();
    for (const path of knownPaths) {
      const entry = this.frozen.get(path) ?? fresh.get(path);
      if (entry) next.set(path, entry);
    }
    this.followDecisions(entries.filter(({ filePath }) => !this.frozen.has(filePath)));
    const paths = [...next.keys()];
    const isSame =
      paths.length === this.frozen.size && [...this.frozen.keys()].every((path, i) => path === paths[i]);
    if (!isSame) this.setFrozen(next);
    for (const path of this.collapsedByPath.keys()) if (!next.has(path)) this.collapsedByPath.delete(path);
    this.reconcileCompleteByPath(entries);
  }
  /** Takes over decisions from another window, or from before a reload, and newer texts that the host has. */
  followDecisions(entries: readonly ReviewSnapshotEntry[]): void {
    const others = entries.filter(
      ({ filePath, decisions, version }) =>
        decisions &&
        (!isSameValue(decisions, this.decisionsOf(filePath)) ||
          version !== (this.frozen.get(filePath) ?? { version }).version),
    );
    if (!others.length) return;
    const known = others.filter(({ filePath }) => this.frozen.has(filePath));
    if (known.length)
      this.setFrozen(new Map([...this.frozen, ...known.map((entry) => [entry.filePath, entry] as const)]));
    const states = others.map(({ filePath, decisions = {} }) => [filePath, decisions]);
    this.setDecisions({ ...this.saveFileStates, ...Object.fromEntries(states) });
    for (const { filePath, completed } of others) {
      // Undoing here would also undo what the other window has decided.
      this.dropFileFromStack(filePath);
      if (!completed) this.markFilesOpenLocally([filePath]);
    }
  }
  /** Forgets a file until the host's next list brings it back as it is then. */
  dropFromFrozen(path: string): void {
    if (this.frozen.has(path)) this.setFrozen(new Map([...this.frozen].filter(([known]) => known !== path)));
    this.removeFromCompleteByPath(path);
  }
  private setFrozen(frozen: ReadonlyMap<string, ReviewSnapshotEntry>): void {
    this.frozen = frozen;
    this.frozenSignal.emit(frozen);
  }

  /** The file was changed by something other than the review. */
  invalidateFile(path: string): void {
    this.clearUndoAndSavesFor(path);
    if (this.frozen.has(path)) this.dropFromFrozen(path);
  }
  clearCompletedFiles(paths: readonly string[]): void {
    for (const path of paths) {
      this.dropFromFrozen(path);
      this.clearUndoAndSavesFor(path);
      this.collapsedByPath.delete(path);
    }
  }
  private clearUndoAndSavesFor(path: string): void {
    this.dropFileFromStack(path);
    this.forgetDecisions(path);
    this.removeFromCompleteByPath(path);
  }
  dropFileFromStack(path: string): void {
    const stack = withoutFile(this.undoStack, path);
    const isSame =
      stack.length === this.undoStack.length && stack.every((entry, i) => entry === this.undoStack[i]);
    if (!isSame) this.setUndoStack(stack);
  }

  // Finished files

  setFileComplete(path: string, isComplete: boolean): void {
    if (!isComplete) return this.removeFromCompleteByPath(path);
    if (this.completeByPath.has(path)) return;
    this.completeByPath.add(path);
    this.storeCompletion(path, true);
    this.notifyComplete();
  }
  /** Marks files as finished without telling the host, which knows it already. */
  markFilesCompleteLocally(paths: readonly string[]): void {
    const added = paths.filter((path) => !this.completeByPath.has(path));
    for (const path of added) this.completeByPath.add(path);
    if (added.length) this.notifyComplete();
  }
  /** Marks files as open without telling the host, which knows it already. */
  markFilesOpenLocally(paths: readonly string[]): void {
    const removed = paths.filter((path) => this.completeByPath.delete(path));
    if (removed.length) this.notifyComplete();
  }
  removeFromCompleteByPath(path: string): void {
    if (!this.completeByPath.delete(path)) return;
    this.storeCompletion(path, false);
    this.notifyComplete();
  }
  /**
   * Compares the finished files with the host's list. One that the host has as undecided was opened again in
   * another window. Any other stays finished, and the host is told again.
   */
  reconcileCompleteByPath(entries: readonly ReviewSnapshotEntry[]): void {
    this.markFilesCompleteLocally(
      entries.filter(({ completed }) => completed).map(({ filePath }) => filePath),
    );
    const open = entries.filter(({ filePath, completed }) => !completed && this.completeByPath.has(filePath));
    const isUndecided = ({ decisions }: ReviewSnapshotEntry) => isSameValue(decisions, {});
    this.markFilesOpenLocally(open.filter(isUndecided).map(({ filePath }) => filePath));
    for (const entry of open) if (!isUndecided(entry)) this.storeCompletion(entry.filePath, true);
  }
  private notifyComplete(): void {
    this.completeSignal.emit(new Set(this.completeByPath));
  }
  private storeCompletion(filePath: string, completed: boolean): void {
    const { chatId } = this;
    snapshotHost()
      .setCompleted({ chatId, filePath, completed, projectDir: this.resolveProjectDir() })
      .catch((error) =>
        logReview(
          "warn",
          `setCompleted failed chat=${chatId} path=${filePath} completed=${completed} err=${errorText(error)}`,
        ),
      );
  }

  // What the views remember

  getSelectedPath(): string | null {
    return this.selectedPath;
  }
  setSelectedPath(path: string | null): void {
    if (path === this.selectedPath) return;
    this.selectedPath = path;
    this.selectedPathSignal.emit(path);
  }

  getCollapsed(path: string): boolean | undefined {
    return this.collapsedByPath.get(path);
  }
  setCollapsed(path: string, isCollapsed: boolean): void {
    this.collapsedByPath.set(path, isCollapsed);
    this.collapsedSignal.emit(path, isCollapsed);
  }
  setCollapsedAll(isCollapsed: boolean): void {
    for (const path of this.frozen.keys()) this.collapsedByPath.set(path, isCollapsed);
    this.collapseAllSignal.emit(isCollapsed);
  }
  areAnyExpanded(): boolean {
    return [...this.frozen.keys()].some((path) => this.collapsedByPath.get(path) !== true);
  }

  getLastScrollTop(): number {
    return this.lastScrollTop;
  }
  setLastScrollTop(scrollTop: number): void {
    this.lastScrollTop = scrollTop;
  }

  getDiffStyle(): DiffStyle {
    return this.diffStyle;
  }
  /** Holds for every review and every other diff view of the window. */
  setDiffStyle(diffType: DiffStyle): void {
    if (diffType === this.diffStyle) return;
    this.applyDiffConfig({ diffType });
    void saveDiffConfig({ diffType });
  }
  getWordWrap(): boolean {
    return this.wordWrap;
  }
  setWordWrap(enableWrap: boolean): void {
    if (enableWrap === this.wordWrap) return;
    this.applyDiffConfig({ enableWrap });
    void saveDiffConfig({ enableWrap });
  }
  private applyDiffConfig(config: Partial<DiffConfig>): void {
    const changed = pickChangedFields({ diffType: this.diffStyle, enableWrap: this.wordWrap }, config);
    if (changed.diffType !== undefined) {
      this.diffStyle = changed.diffType;
      this.diffStyleSignal.emit(this.diffStyle);
    }
    if (changed.enableWrap !== undefined) {
      this.wordWrap = changed.enableWrap;
      this.wordWrapSignal.emit(this.wordWrap);
    }
  }
}
