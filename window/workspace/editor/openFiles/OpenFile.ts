import type { editor } from "monaco-editor";
import type { UnsavedText } from "../../../../contract";
import { raise } from "../../../bridge";
import {
  EDITOR_LANGUAGE_BY_EXTENSION,
  fileExtensionOf,
  fileSystemService,
  findKeptTexts,
  KeptText,
} from "../../../files";
import { loadCodeEditor } from "../../../kit";
import {
  byteOrderMarkOf,
  describeFileFailure,
  hasLostBytes,
  holdsText,
  inFormOf,
  isPlainText,
  isSameText,
  normalized,
  piecesOf,
  replaceText,
  spareLargeText,
  textOf,
} from "./fileTexts";

/** What the user has to know of a file beside its text. */
export type FileNotice =
  | {
      kind:
        | "deleted"
        /** somebody else changed the file, and the user has unsaved changes */
        | "changedOnDisk"
        /** its bytes don't survive as text, so it's never written */
        | "notText"
        /** unsaved text from before the file changed, while no window was there to tell */
        | "olderEdits"
        /** what is unsaved is only in this window */
        | "notKept";
    }
  | { kind: "saveFailed"; reason: string };

export interface OpenFileState {
  stage: "loading" | "text" | "tooLarge" | "unreadable";
  /** bytes of a file that is too large */
  size: number;
  /** why it can't be read */
  reason: string;
  isSaving: boolean;
  hasUnsavedChanges: boolean;
  notice: FileNotice | null;
}

const LARGEST_TEXT_BYTES = 10 * 1024 * 1024;
/** Typing comes first, comparing after it; and the longer the text, the more it costs. */
const COMPARE_DELAY_MS = 300;
const COMPARE_DELAY_MS_PER_CHARACTER = 0.001;

const { readFileContent, writeFileContent, getFileSize, getFileLastModified } = fileSystemService;

/**
 * The text of one file in this window, whether an editor shows it or not. What the user types is kept until it
 * is saved or discarded, and nothing is written over what somebody else has changed on disk.
 */
export class OpenFile {
  /** there once the text is */
  model: editor.ITextModel | null = null;
  private state: OpenFileState = {
    stage: "loading",
    size: 0,
    reason: "",
    isSaving: false,
    hasUnsavedChanges: false,
    notice: null,
  };
  private readonly listeners = new Set<() => void>();
  /** what the unsaved changes started from, normalized */
  private diskText = "";
  /** Somebody else has changed the file since: what is unsaved counts as older than it. */
  private isOvertaken = false;
  private olderEdits: string | undefined;
  private readonly kept: KeptText;
  /** "stale" has to be written anew */
  private keptPart: "none" | "edits" | "olderEdits" | "stale" = "none";
  private keepTimer: ReturnType<typeof setTimeout> | undefined;
  private isReplacing = false;
  private isFollowing = false;
  private isClosed = false;
  /** what takes time happens one after the other */
  private lastStep: Promise<unknown>;

  constructor(
    readonly path: string,
    readonly projectPath: string,
  ) {
    this.kept = new KeptText(projectPath, path, {
      read: () => this.textToKeep(),
      tell: (place) => this.noteKept(place !== null),
    });
    this.lastStep = this.load();
  }

  readonly getState = (): OpenFileState => this.state;
  readonly subscribe = (listener: () => void): (() => void) => {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  };
  get isShown(): boolean {
    return this.listeners.size > 0;
  }

  /** Whether the file now holds the user's text. The state tells why it doesn't. */
  readonly save = ({ overwrite = false } = {}): Promise<boolean> => this.next(() => this.write(overwrite));

  /** Gives the unsaved text up. It's gone at once: the window may be about to close. */
  readonly discard = async (): Promise<void> => {
    this.giveUp();
    // A load may have been on its way with it.
    await this.next(() => this.giveUp());
    await this.followDisk();
  };

  /** Puts the disk's text in place of the user's, who can undo it. */
  readonly takeDisk = (): Promise<void> =>
    this.next(async () => {
      const disk = await readFileContent(this.path).catch(() => null);
      if (this.model && disk !== null) this.takeDiskText(this.model, disk);
    });

  /** Goes along with a change on disk, unless that would cost the user's own. */
  readonly followDisk = async (): Promise<void> => {
    if (this.isFollowing) return;
    this.isFollowing = true;
    await this.next(async () => {
      this.isFollowing = false;
      this.keep();
      const { notice, hasUnsavedChanges } = this.state;
      const size = await getFileSize(this.path);
      const isTooLarge = (size ?? 0) > LARGEST_TEXT_BYTES;
      if (!this.model || notice?.kind === "notText" || (isTooLarge && !hasUnsavedChanges)) return this.load();
      const disk = await readFileContent(this.path).catch(() => null);
      if (disk !== null) this.takeChange(disk);
      else this.noteDeletion();
    });
  };

  readonly noteDeletion = (): void => {
    // Word of the deletion can come after a save has failed over it, and would promise that saving works.
    if (this.model && this.state.notice?.kind !== "saveFailed") this.set({ notice: { kind: "deleted" } });
  };

  /** Puts the unsaved text from before the file's change in place of the present one; the user can undo it. */
  readonly takeOlderEdits = (): void => {
    if (this.model && this.olderEdits !== undefined) replaceText(this.model, this.olderEdits);
    this.dropOlderEdits();
  };
  readonly dropOlderEdits = (): void => {
    this.olderEdits = undefined;
    this.keptPart = "stale";
    this.set({ notice: null });
    this.keep();
  };

  /** Finds out what is unsaved, and what has to be kept of it. */
  readonly keep = (): void => {
    clearTimeout(this.keepTimer);
    this.keepTimer = undefined;
    if (!this.model || this.state.notice?.kind === "notText") return;
    const hasUnsavedChanges = !holdsText(this.model, this.diskText);
    this.set({ hasUnsavedChanges });
    const part = hasUnsavedChanges ? "edits" : this.olderEdits === undefined ? "none" : "olderEdits";
    // The changes of a text that is kept have gone out one by one.
    if (part === this.keptPart) return;
    this.keptPart = part;
    const text = this.textToKeep();
    if (text) this.kept.put(text);
    else {
      this.kept.forget();
      this.noteKept(true);
    }
  };

  /** The page goes. */
  readonly flush = (): void => this.kept.flush();

  /** What has to outlive the window, as `keep` has found. */
  textToKeep(): UnsavedText | null {
    const { model, olderEdits: older } = this;
    if (this.keptPart === "olderEdits" && older !== undefined) return { content: older, modifiedAt: 0 };
    if (this.keptPart !== "edits" || !model) return null;
    return { content: textOf(model), modifiedAt: this.editedAt(), older };
  }

  redraw(): void {
    this.set({});
  }

  close(): void {
    this.isClosed = true;
    clearTimeout(this.keepTimer);
    this.kept.close();
    this.model?.dispose();
    this.model = null;
  }

  private readonly editedAt = () => (this.isOvertaken ? 0 : Date.now());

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
    const { hasUnsavedChanges: before } = this.state;
    this.state = { ...this.state, ...change };
    const { hasUnsavedChanges } = this.state;
    if (hasUnsavedChanges !== before)
      raise("monaco-unsaved-changes", { filePath: this.path, hasUnsavedChanges });
    for (const listener of this.listeners) listener();
  }

  private async load(): Promise<void> {
    const { path } = this;
    try {
      const [monaco, size] = await Promise.all([loadCodeEditor(), getFileSize(path)]);
      const isTooLarge = size !== null && size > LARGEST_TEXT_BYTES;
      const disk = isTooLarge ? null : await readFileContent(path);
      const isDamaged = hasLostBytes(path, disk ?? "", size);
      const unsaved = isDamaged || isTooLarge ? null : await this.findStoredEdit(disk ?? "");
      if (this.isClosed) return;
      this.model?.dispose();
      this.model = null;
      if (isTooLarge) return this.set({ stage: "tooLarge", size, notice: null });
      this.diskText = normalized(disk ?? "");
      const language = EDITOR_LANGUAGE_BY_EXTENSION[fileExtensionOf(path)] ?? "plaintext";
      this.model = monaco.editor.createModel(unsaved ?? disk ?? "", language, monaco.Uri.file(path));
      spareLargeText(this.model);
      this.model.onDidChangeContent(this.noteTyping);
      this.set({ stage: "text", notice: this.noticeAfterLoad(disk === null, isDamaged) });
      this.keep();
    } catch (error) {
      const [kept] = await findKeptTexts(this.projectPath, [path]);
      this.set({
        stage: "unreadable",
        reason: describeFileFailure(error),
        hasUnsavedChanges: kept !== undefined,
      });
    }
  }

  private noticeAfterLoad(isMissing: boolean, isDamaged: boolean): FileNotice | null {
    if (isDamaged) return { kind: "notText" };
    if (isMissing) return { kind: "deleted" };
    return this.olderEdits === undefined ? null : { kind: "olderEdits" };
  }

  /** The unsaved text, if it's newer than the file. Older text stays at hand. */
  private async findStoredEdit(diskText: string): Promise<string | null> {
    const edit = await this.kept.load();
    if (!edit) return null;
    this.keptPart = "stale";
    const savedAt = await getFileLastModified(this.path);
    const isNewer = savedAt === null || savedAt < edit.modifiedAt;
    const older = isNewer ? edit.older : edit.content;
    this.olderEdits = older === undefined || isSameText(older, diskText) ? undefined : older;
    return isNewer ? edit.content : null;
  }

  private readonly noteTyping = (event: editor.IModelContentChangedEvent): void => {
    const { model } = this;
    if (this.isReplacing || !model) return;
    const wasSaved = !this.state.hasUnsavedChanges;
    if (wasSaved) this.set({ hasUnsavedChanges: true });
    if (!this.keepChange(model, event)) {
      this.keptPart = "edits";
      // Reading a large text out of the editor takes long, and this one is here.
      const isKnown = wasSaved && !event.isFlush && !event.isEolChange && isPlainText(model);
      const pieces = isKnown ? [this.diskText] : piecesOf(model);
      this.kept.put({ pieces, modifiedAt: this.editedAt(), older: this.olderEdits });
      if (isKnown) this.keepChange(model, event);
    }
    const delay = COMPARE_DELAY_MS + model.getValueLength() * COMPARE_DELAY_MS_PER_CHARACTER;
    this.keepTimer ??= setTimeout(this.keep, delay);
  };

  private keepChange(model: editor.ITextModel, event: editor.IModelContentChangedEvent): boolean {
    if (this.keptPart !== "edits" || event.isFlush || event.isEolChange) return false;
    // The editor doesn't count the byte order mark.
    const start = byteOrderMarkOf(model);
    const changes = event.changes.map(({ rangeOffset, rangeLength, text }) => ({
      at: start + rangeOffset,
      removed: rangeLength,
      added: text,
    }));
    return this.kept.change(changes, this.editedAt());
  }

  private giveUp(): void {
    this.olderEdits = undefined;
    if (this.model) return this.takeDiskText(this.model, this.diskText);
    this.kept.forget();
    this.set({ hasUnsavedChanges: false });
  }

  private takeChange(disk: string): void {
    const { model } = this;
    if (!model) return;
    this.keep();
    if (!this.state.hasUnsavedChanges || isSameText(disk, textOf(model))) this.takeDiskText(model, disk);
    else if (!isSameText(disk, this.diskText)) this.noteConflict();
    else if (["changedOnDisk", "deleted"].includes(this.state.notice?.kind ?? "")) this.noteReturn();
  }

  /** The file is again what the edits started from, such as after a change of branch and back. */
  private noteReturn(): void {
    this.isOvertaken = false;
    this.keptPart = "stale";
    this.set({ notice: this.noticeAfterLoad(false, false) });
    this.keep();
  }

  private noteConflict(): void {
    this.isOvertaken = true;
    this.keptPart = "stale";
    this.set({ notice: { kind: "changedOnDisk" } });
    this.keep();
  }

  private takeDiskText(model: editor.ITextModel, disk: string): void {
    this.diskText = normalized(disk);
    this.isOvertaken = false;
    this.isReplacing = true;
    if (!holdsText(model, this.diskText)) replaceText(model, disk);
    this.isReplacing = false;
    this.set({ notice: this.noticeAfterLoad(false, this.state.notice?.kind === "notText") });
    this.keep();
  }

  private async write(overwrite: boolean): Promise<boolean> {
    const { model, path } = this;
    this.keep();
    const { hasUnsavedChanges, notice } = this.state;
    if (!model || !(hasUnsavedChanges || notice?.kind === "deleted")) return !hasUnsavedChanges;
    const text = textOf(model);
    this.set({ isSaving: true });
    try {
      const disk = await readFileContent(path);
      if (!overwrite && disk !== null && !isSameText(disk, this.diskText) && !isSameText(disk, text)) {
        this.noteConflict();
        return false;
      }
      if (!(await writeFileContent(path, inFormOf(disk, text), disk)))
        throw new Error("The host didn't write it.");
      this.diskText = normalized(text);
      this.isOvertaken = false;
      this.set({ notice: this.noticeAfterLoad(false, false) });
      this.keep();
      return true;
    } catch (error) {
      this.set({ notice: { kind: "saveFailed", reason: describeFileFailure(error) } });
      return false;
    } finally {
      this.set({ isSaving: false });
    }
  }
}
