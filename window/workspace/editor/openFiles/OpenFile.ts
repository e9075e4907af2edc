import type { editor } from "monaco-editor";
import { isMediaCopy, type UnsavedText } from "../../../../contract";
import { raise } from "../../../bridge";
import { sleep, useGlobalStore } from "../../../core";
import {
  EDITOR_LANGUAGE_BY_EXTENSION,
  fileExtensionOf,
  fileSystemService,
  findKeptTexts,
  KeptText,
  type TextInPieces,
} from "../../../files";
import { i18n } from "../../../i18n";
import { isCovered } from "../../../keyboard";
import { loadCodeEditor } from "../../../kit";
import { holdView } from "../shownEditors";
import {
  describeFileFailure,
  hasLostBytes,
  holdsText,
  inFormOf,
  isLargeText,
  normalized,
  piecesOf,
  shownText,
  spareLargeText,
  textOf,
} from "./fileTexts";
import { MOST_MERGED_CHARACTERS, merge, type TextChange, type Winner } from "./mergeTexts";
import { lowerOthersChanges, replaceText, showOthersChange, undoOwnFirst } from "./replaceText";

/** A warning about a file, shown above its text. */
export type FileNotice =
  | {
      kind:
        | "deleted"
        /** the file isn't text and would be damaged by saving, so it's never written */
        | "notText"
        /** a chat's copy of an attached file, which is deleted with the chat, so the user shouldn't work in it */
        | "attachedCopy"
        /** the unsaved text couldn't be stored by the host, and would be lost with this window */
        | "notKept";
    }
  /**
   * Another program changed the file, also in lines in which the user has unsaved changes. Both texts aren't mergeable if
   * they are too large, or if they began from an empty file. `change` is missing if it's too large to be shown.
   */
  | { kind: "changedOnDisk" | "notMergeable"; change?: TextChange }
  | { kind: "saveFailed"; reason: string };

export interface OpenFileState {
  stage: "loading" | "text" | "saving" | "tooLarge" | "unreadable" | "closed";
  /** whether there are unsaved changes; "overtaken" if another program has changed the file since */
  edits: "none" | "unsaved" | "overtaken";
  /** the file's size in bytes, if it's too large */
  size: number;
  /** why the file can't be read */
  reason: string;
  notice: FileNotice | null;
}

const LARGEST_TEXT_BYTES = 10 * 1024 * 1024;
/** The next change waits this many times as long as loading the last one took: a log can grow constantly. */
const REST_FACTOR = 4;
/** Limits that pause, since a load that the computer's sleep has interrupted seems to take hours. */
const LONGEST_REST_MS = 10_000;
/** So long, a file that has just been emptied isn't shown as empty. */
const EMPTY_MS = 100;
/** In the studio, a text is saved when the user has typed nothing for this long. */
const SAVE_PAUSE_MS = 2000;

const languageOf = (path: string): string =>
  EDITOR_LANGUAGE_BY_EXTENSION[fileExtensionOf(path)] ?? "plaintext";

const { readFileContent, writeFileContent, getFileSize, getFileLastModified, watchFile } = fileSystemService;

/**
 * The text of one file in this window, whether or not an editor shows it. Unsaved text is kept until the user
 * saves or discards it, and changes by other programs are never overwritten unasked.
 */
export class OpenFile {
  /** null until the text is loaded */
  model: editor.ITextModel | null = null;
  private state: OpenFileState = { stage: "loading", edits: "none", size: 0, reason: "", notice: null };
  private readonly listeners = new Set<() => void>();
  /** the file's text when it was last taken over or saved, normalized */
  base = "";
  /** what others have last changed while there was unsaved text: in the file, and in the text that is shown */
  private lastChange: { file: TextChange; shown: TextChange } | undefined;
  /** the text that an undo brings back if the user has saved theirs where others had changed the same lines */
  private givenUp: { text: string; isBack: boolean } | undefined;
  private editedAt = 0;
  /** set while the text gets a change of the file, or the steps to undo get another order */
  private isReplacing = false;
  private kept: KeptText;
  private unwatch: () => void;
  private savePause: ReturnType<typeof setTimeout> | undefined;
  private willFollow = false;
  /** when the next change may be loaded */
  private restsUntil = 0;
  /** the end of the queue in which loading, saving and other slow steps run one by one */
  private lastStep: Promise<unknown>;

  constructor(
    public path: string,
    readonly projectPath: string,
  ) {
    this.kept = this.createKept();
    this.unwatch = watchFile(path);
    this.lastStep = this.load();
  }

  /** Call this before `moveTo`, and first for all files that are renamed together. */
  leavePath(): void {
    this.unwatch();
    this.kept.close();
    this.tellUnsaved(false);
  }

  /**
   * Follows a renamed file. An editor that shows it notices nothing, so the user can write on. `isOpen` tells whether another
   * file has a path now.
   */
  moveTo(path: string, isOpen: (path: string) => boolean): void {
    const { path: formerPath, kept: former } = this;
    this.path = path;
    this.tellUnsaved(true);
    this.set({});
    this.unwatch = watchFile(path);
    this.kept = this.createKept();
    this.kept.noteChange();
    void this.next(async () => {
      await this.kept.send();
      // The other file stores its own unsaved text there.
      if (!isOpen(formerPath)) former.forget();
      const { model } = this;
      if (model) (await loadCodeEditor()).editor.setModelLanguage(model, languageOf(path));
    });
    void this.followDisk();
  }

  readonly getState = (): OpenFileState => this.state;
  readonly subscribe = (listener: () => void): (() => void) => {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  };
  get isShown(): boolean {
    return this.listeners.size > 0;
  }

  /** Returns whether the file now contains the user's text. If not, the state says why. */
  readonly save = (): Promise<boolean> => this.next(() => this.write((model) => this.writeText(model)));

  /** Saves the user's edits also where the file has changed the same lines. Its other changes stay. */
  readonly saveOwnLines = (): Promise<boolean> =>
    this.next(() => this.write((model) => this.writeOwnLines(model)));

  /** Discards the unsaved text. This happens at once, since the window may be about to close. */
  readonly discard = async (): Promise<void> => {
    this.giveUp();
    // A load that was already running may have restored the text.
    await this.next(() => this.giveUp());
    // Isn't awaited, since it may pause and the user may be closing the file's tab.
    void this.followDisk();
  };

  /** Gives up the user's edits where the file has changed the same lines. */
  readonly takeDisk = (): Promise<void> =>
    this.next(async () => {
      const disk = await readFileContent(this.path).catch(() => null);
      if (this.model && disk !== null) this.choose(this.model, disk, "others");
    });

  /** Loads a change of the file, unless that would discard unsaved text. */
  readonly followDisk = async (): Promise<void> => {
    if (this.willFollow) return;
    this.willFollow = true;
    await this.lastStep;
    const pause = this.restsUntil - performance.now();
    if (pause > 0) await sleep(pause);
    await this.next(async () => {
      this.willFollow = false;
      const start = performance.now();
      await this.readChange();
      const end = performance.now();
      this.restsUntil = end + Math.min(REST_FACTOR * (end - start), LONGEST_REST_MS);
    });
  };

  /** Call this when the file was deleted. */
  readonly noteDeletion = (): void => {
    this.showDeletion();
    // A text that is just being loaded may have been read before the deletion.
    void this.followDisk();
  };

  private showDeletion(): void {
    // If a save has just failed because of the deletion, its notice stays: the notice of the deletion says
    // that saving works.
    if (this.model && this.state.notice?.kind !== "saveFailed") this.set({ notice: { kind: "deleted" } });
  }

  /** Stores the unsaved text at once, before the page closes. */
  readonly flush = (): void => this.kept.flush();

  /** The unsaved text that the host stores for later windows. */
  private textToKeep(): TextInPieces | null {
    const { model, editedAt } = this;
    if (!model || this.state.edits === "none") return null;
    const { base } = this;
    return { pieces: piecesOf(model, base), baseLength: base.length, modifiedAt: editedAt };
  }

  redraw(): void {
    this.set({});
  }

  close(): void {
    this.set({ stage: "closed" });
    this.unwatch();
    this.kept.close();
    this.model?.dispose();
    this.model = null;
  }

  private createKept(): KeptText {
    return new KeptText(this.projectPath, this.path, {
      read: () => this.textToKeep(),
      tell: (isKept) => this.noteKept(isKept),
    });
  }

  private noteKept(isKept: boolean): void {
    const { notice } = this.state;
    if (!isKept) this.set({ notice: notice ?? { kind: "notKept" } });
    else if (notice?.kind === "notKept") this.set({ notice: null });
  }

  private next<Result>(step: () => Result | Promise<Result>): Promise<Result> {
    const result = this.lastStep.then(step);
    this.lastStep = result.catch(() => {});
    return result;
  }

  private set(change: Partial<OpenFileState>): void {
    const { stage, edits: before } = this.state;
    if (stage === "closed") return;
    this.state = { ...this.state, ...change };
    const hasUnsavedChanges = this.state.edits !== "none";
    if (hasUnsavedChanges !== (before !== "none"))
      raise("monaco-unsaved-changes", { filePath: this.path, hasUnsavedChanges });
    for (const listener of this.listeners) listener();
  }

  /** When the file is renamed, its unsaved text goes from one path to another. */
  private tellUnsaved(hasUnsavedChanges: boolean): void {
    if (this.state.edits !== "none")
      raise("monaco-unsaved-changes", { filePath: this.path, hasUnsavedChanges });
  }

  private async readChange(): Promise<void> {
    const { notice, edits } = this.state;
    const size = await getFileSize(this.path);
    const isTooLarge = (size ?? 0) > LARGEST_TEXT_BYTES;
    if (!this.model || notice?.kind === "notText" || (isTooLarge && edits === "none")) return this.load();
    const read = () => readFileContent(this.path).catch(() => null);
    let disk = await read();
    if (disk === "" && this.base) {
      // Many programs empty a file just before they write its new text.
      await sleep(EMPTY_MS);
      disk = await read();
    }
    if (disk === null) this.showDeletion();
    // The file may have been closed meanwhile.
    else if (this.model) this.takeChange(this.model, disk);
  }

  private async load(): Promise<void> {
    const { path, kept } = this;
    try {
      const [monaco, size] = await Promise.all([loadCodeEditor(), getFileSize(path)]);
      const isTooLarge = size !== null && size > LARGEST_TEXT_BYTES;
      const disk = isTooLarge ? null : await readFileContent(path);
      const isDamaged = hasLostBytes(path, disk ?? "", size);
      const left = isDamaged || isTooLarge ? null : await kept.load();
      const unsaved = left && (await this.splitUnsaved(left, disk));
      if (this.state.stage === "closed") return;
      this.model?.dispose();
      this.model = null;
      if (isTooLarge) return this.set({ stage: "tooLarge", size, notice: null });
      // An empty text could be saved, which would make an empty file.
      if (disk === null && unsaved === null) throw new Error(i18n.t("common:fileFailure.gone"));
      this.base = unsaved?.base ?? normalized(disk ?? "");
      const address = monaco.Uri.file(path);
      // A text keeps its address when its file is renamed, and no two may have the same.
      const free = monaco.editor.getModel(address) ? undefined : address;
      const model = monaco.editor.createModel(unsaved?.text ?? disk ?? "", languageOf(path), free);
      this.model = model;
      spareLargeText(model);
      model.onDidChangeContent(this.noteTyping);
      const lower = () => this.replace(model, () => lowerOthersChanges(model, this.path));
      undoOwnFirst(model, lower, () => this.path);
      this.set({
        stage: "text",
        edits: holdsText(this.model, this.base) ? "none" : "unsaved",
        notice: this.noticeAfterLoad(disk === null, isDamaged),
      });
      if (!left) return;
      this.editedAt = left.modifiedAt;
      if (disk !== null) this.takeChange(this.model, disk);
      // This window now stores the unsaved text that another window has left.
      this.kept.noteChange();
      void this.kept.send();
      this.saveAfterPause();
    } catch (error) {
      const [left] = await findKeptTexts(this.projectPath, [path]);
      this.set({
        stage: "unreadable",
        reason: describeFileFailure(error),
        edits: left === undefined ? "none" : "unsaved",
      });
    }
  }

  private noticeAfterLoad(isMissing: boolean, isDamaged: boolean): FileNotice | null {
    if (isDamaged) return { kind: "notText" };
    if (isMissing) return { kind: "deleted" };
    return isMediaCopy(this.path) ? { kind: "attachedCopy" } : null;
  }

  /** Returns the user's text, and the file's text that it began from. */
  private async splitUnsaved({ content, baseLength, modifiedAt }: UnsavedText, disk: string | null) {
    if (baseLength !== undefined) {
      const end = content.length - baseLength;
      return { text: content.slice(0, end), base: content.slice(end) };
    }
    // An earlier version didn't store what the user began from. If the file has changed since, nobody knows that text.
    // As if the file had been empty, the user then chooses between the two texts, or has both if they share no line.
    const changedAt = await getFileLastModified(this.path);
    return { text: content, base: disk !== null && Number(changedAt) < modifiedAt ? normalized(disk) : "" };
  }

  private readonly noteTyping = (): void => {
    const { model } = this;
    if (!model || this.isReplacing) return;
    const { edits, notice } = this.state;
    this.editedAt = Date.now();
    if (this.givenUp && holdsText(model, this.givenUp.text)) this.givenUp.isBack = true;
    if (holdsText(model, this.base)) {
      if (this.givenUp) this.givenUp.isBack = false;
      this.set({ edits: "none" });
      if (edits === "overtaken" || notice?.kind === "saveFailed") void this.followDisk();
    } else if (edits === "none") this.set({ edits: "unsaved" });
    this.kept.noteChange();
    this.saveAfterPause();
  };

  private saveAfterPause(): void {
    clearTimeout(this.savePause);
    if (useGlobalStore.getState().workspaceMode === "studio")
      this.savePause = setTimeout(this.endPause, SAVE_PAUSE_MS);
  }

  private readonly endPause = (): void => {
    // A dialog may be asking whether to discard this text.
    if (isCovered()) this.savePause = setTimeout(this.endPause, SAVE_PAUSE_MS);
    else void this.saveUnasked();
  };

  /** The studio has no save button, and the agent reads files from disk, so it would lack what the user sees. */
  async saveUnasked(): Promise<void> {
    const { edits, notice } = this.state;
    // A deleted file stays deleted.
    if (edits === "unsaved" && notice?.kind !== "deleted") await this.save();
  }

  private giveUp(): void {
    this.kept.noteChange();
    if (this.model) return this.show(this.model, [this.base], this.base, false);
    this.kept.forget();
    this.set({ edits: "none" });
  }

  /** Shows a change of the file beside the user's edits, or asks the user about lines that both have changed. */
  private takeChange(model: editor.ITextModel, disk: string): void {
    const text = normalized(disk);
    const change = { from: this.base, to: text };
    const own = shownText(model);
    const merged = this.mergeChange(own, change);
    if (merged !== null) return this.show(model, [merged], text, true);
    const shown = own.length > MOST_MERGED_CHARACTERS ? undefined : change;
    this.setEdits("overtaken", { kind: shown?.from ? "changedOnDisk" : "notMergeable", change: shown });
  }

  /** Shows a change of the file. In lines that both have changed, the winner's text stays, and an undo shows the other. */
  private choose(model: editor.ITextModel, disk: string, winner: Winner): void {
    const text = normalized(disk);
    const own = shownText(model);
    const [users, others] = (["user", "others"] as const).map((whose) =>
      merge(own, { from: this.base, to: text }, this.path, whose),
    );
    this.show(model, [users], text, true);
    this.show(model, winner === "user" ? [others, users] : [others], text, false);
    this.givenUp = winner === "user" ? { text: others, isBack: false } : undefined;
  }

  /**
   * Others may take back what they have changed, for example with `git stash pop` after `git stash`. A merge alone couldn't
   * tell whether the lines that return belong above or below the user's unsaved ones.
   */
  private mergeChange(own: string, change: TextChange): string | null {
    const { from, to } = change;
    if (own === from) return to;
    const last = this.lastChange;
    const isBack = last?.file.from === to && last.file.to === from;
    const back = isBack ? merge(own, { from: last.shown.to, to: last.shown.from }, this.path) : null;
    const merged = back ?? merge(own, change, this.path);
    if (merged !== null && merged !== own)
      this.lastChange = { file: change, shown: { from: own, to: merged } };
    return merged;
  }

  /**
   * Shows a text that contains all changes of the file: the last of `texts`. An undo leads to the one before it. `disk` is the
   * file's text.
   */
  private show(model: editor.ITextModel, texts: string[], disk: string, isByOthers: boolean): void {
    const change = { from: this.base, to: disk };
    this.base = disk;
    if (change.from !== disk) this.givenUp = undefined;
    if (texts.some((text) => !holdsText(model, text))) {
      this.replace(model, () => {
        for (const text of texts)
          if (isByOthers) showOthersChange(model, text, change);
          else replaceText(model, text);
      });
      this.noteTyping();
    }
    const { notice, edits: before } = this.state;
    const edits = texts.at(-1) === disk ? "none" : "unsaved";
    const isAnswered = edits === "none" || before === "overtaken" || notice?.kind === "deleted";
    this.setEdits(edits, isAnswered ? this.noticeAfterLoad(false, notice?.kind === "notText") : notice);
    // The user may have paused while the text couldn't be saved.
    if (isAnswered) this.saveAfterPause();
  }

  private replace(model: editor.ITextModel, step: () => void): void {
    this.isReplacing = true;
    // To find the caret's place in a large text, such as a growing log, would hold up the window.
    if (isLargeText(model)) step();
    else holdView(this, model, step);
    this.isReplacing = false;
  }

  private setEdits(edits: OpenFileState["edits"], notice: FileNotice | null): void {
    const isNew = edits !== this.state.edits;
    this.set({ edits, notice });
    if (isNew) this.kept.noteChange();
    if (edits !== "unsaved") void this.kept.send();
  }

  private async write(step: (model: editor.ITextModel) => Promise<boolean>): Promise<boolean> {
    const { model } = this;
    const { edits, notice } = this.state;
    if (!model || (edits === "none" && notice?.kind !== "deleted")) return edits === "none";
    this.set({ stage: "saving" });
    try {
      return await step(model);
    } catch (error) {
      this.set({ notice: { kind: "saveFailed", reason: describeFileFailure(error) } });
      return false;
    } finally {
      this.set({ stage: "text" });
    }
  }

  private async writeText(model: editor.ITextModel): Promise<boolean> {
    const disk = await readFileContent(this.path);
    if (disk !== null) {
      this.takeChange(model, disk);
      if (this.state.edits === "overtaken") return false;
    }
    const { givenUp } = this;
    if (!givenUp?.isBack) return this.writeShown(model, disk);
    // What others had written there counts as theirs again.
    givenUp.isBack = false;
    return this.writeShown(model, disk, inFormOf(disk, givenUp.text));
  }

  private async writeOwnLines(model: editor.ITextModel): Promise<boolean> {
    const { path, base } = this;
    const disk = await readFileContent(path);
    const own = shownText(model);
    this.choose(model, disk ?? base, "user");
    const editedFrom = merge(base, { from: own, to: shownText(model) }, path, "user");
    return this.writeShown(model, disk, inFormOf(disk, editedFrom));
  }

  private async writeShown(
    model: editor.ITextModel,
    disk: string | null,
    editedFrom?: string,
  ): Promise<boolean> {
    const text = textOf(model);
    await writeFileContent(this.path, inFormOf(disk, text), disk, editedFrom);
    this.base = normalized(text);
    // The user may have typed on.
    this.setEdits(holdsText(model, this.base) ? "none" : "unsaved", this.noticeAfterLoad(false, false));
    return true;
  }
}
