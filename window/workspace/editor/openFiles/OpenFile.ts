import type { editor } from "monaco-editor";
import type { UnsavedText } from "../../../../contract";
import { raise } from "../../../bridge";
import {
  EDITOR_LANGUAGE_BY_EXTENSION,
  fileExtensionOf,
  fileSystemService,
  findKeptTexts,
  KeptText,
  type TextInPieces,
} from "../../../files";
import { loadCodeEditor } from "../../../kit";
import {
  describeFileFailure,
  hasLostBytes,
  holdsText,
  inFormOf,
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
  stage: "loading" | "text" | "saving" | "tooLarge" | "unreadable" | "closed";
  /** what the editor has and the disk hasn't; "overtaken" when somebody else has changed the file since */
  edits: "none" | "unsaved" | "overtaken";
  /** bytes of a file that is too large */
  size: number;
  /** why it can't be read */
  reason: string;
  notice: FileNotice | null;
}

const LARGEST_TEXT_BYTES = 10 * 1024 * 1024;

const { readFileContent, writeFileContent, getFileSize, getFileLastModified } = fileSystemService;

/**
 * The text of one file in this window, whether an editor shows it or not. What the user types is kept until it
 * is saved or discarded, and nothing is written over what somebody else has changed on disk.
 */
export class OpenFile {
  /** there once the text is */
  model: editor.ITextModel | null = null;
  private state: OpenFileState = { stage: "loading", edits: "none", size: 0, reason: "", notice: null };
  private readonly listeners = new Set<() => void>();
  /** what the edits started from, normalized */
  private diskText = "";
  private editedAt = 0;
  /** unsaved text from before the file's last change */
  private olderEdits: string | undefined;
  private readonly kept: KeptText;
  private willFollow = false;
  /** what takes time happens one after the other */
  private lastStep: Promise<unknown>;

  constructor(
    readonly path: string,
    readonly projectPath: string,
  ) {
    this.kept = new KeptText(projectPath, path, {
      read: () => this.textToKeep(),
      tell: (isKept) => this.noteKept(isKept),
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

  /** Answers whether the file now holds the user's text. If not, the state tells why. */
  readonly save = ({ overwrite = false } = {}): Promise<boolean> => this.next(() => this.write(overwrite));

  /** Gives the unsaved text up. It's gone at once: the window may be about to close. */
  readonly discard = async (): Promise<void> => {
    this.giveUp();
    // A load that was under way may have brought the text back.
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
    if (this.willFollow) return;
    this.willFollow = true;
    await this.next(async () => {
      this.willFollow = false;
      const { notice, edits } = this.state;
      const size = await getFileSize(this.path);
      const isTooLarge = (size ?? 0) > LARGEST_TEXT_BYTES;
      if (!this.model || notice?.kind === "notText" || (isTooLarge && edits === "none")) return this.load();
      const disk = await readFileContent(this.path).catch(() => null);
      if (disk !== null) this.takeChange(this.model, disk);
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
    this.set({ notice: null });
    this.keepNow();
  };

  /** The last chance to keep the text before the page goes. */
  readonly flush = (): void => this.kept.flush();

  /** The unsaved text, which has to outlive the window. */
  textToKeep(): TextInPieces | null {
    const { model, olderEdits: older, editedAt } = this;
    const { edits } = this.state;
    if (model && edits !== "none")
      return { pieces: piecesOf(model), modifiedAt: edits === "overtaken" ? 0 : editedAt, older };
    return older === undefined ? null : { pieces: [older], modifiedAt: 0 };
  }

  redraw(): void {
    this.set({});
  }

  close(): void {
    this.set({ stage: "closed" });
    this.kept.close();
    this.model?.dispose();
    this.model = null;
  }

  private keepNow(): void {
    this.kept.noteChange();
    void this.kept.send();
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

  private async load(): Promise<void> {
    const { path } = this;
    try {
      const [monaco, size] = await Promise.all([loadCodeEditor(), getFileSize(path)]);
      const isTooLarge = size !== null && size > LARGEST_TEXT_BYTES;
      const disk = isTooLarge ? null : await readFileContent(path);
      const isDamaged = hasLostBytes(path, disk ?? "", size);
      const left = isDamaged || isTooLarge ? null : await this.kept.load();
      const unsaved = left && (await this.chooseText(left, disk ?? ""));
      if (this.state.stage === "closed") return;
      this.model?.dispose();
      this.model = null;
      if (isTooLarge) return this.set({ stage: "tooLarge", size, notice: null });
      this.diskText = normalized(disk ?? "");
      const language = EDITOR_LANGUAGE_BY_EXTENSION[fileExtensionOf(path)] ?? "plaintext";
      this.model = monaco.editor.createModel(unsaved ?? disk ?? "", language, monaco.Uri.file(path));
      spareLargeText(this.model);
      this.model.onDidChangeContent(this.noteTyping);
      this.set({
        stage: "text",
        edits: holdsText(this.model, this.diskText) ? "none" : "unsaved",
        notice: this.noticeAfterLoad(disk === null, isDamaged),
      });
      // What another window has left is this one's from now on.
      if (left) this.keepNow();
    } catch (error) {
      const [kept] = await findKeptTexts(this.projectPath, [path]);
      this.set({
        stage: "unreadable",
        reason: describeFileFailure(error),
        edits: kept === undefined ? "none" : "unsaved",
      });
    }
  }

  private noticeAfterLoad(isMissing: boolean, isDamaged: boolean): FileNotice | null {
    if (isDamaged) return { kind: "notText" };
    if (isMissing) return { kind: "deleted" };
    return this.olderEdits === undefined ? null : { kind: "olderEdits" };
  }

  /** The unsaved text, if it's newer than the file. Older text stays at hand. */
  private async chooseText(left: UnsavedText, diskText: string): Promise<string | null> {
    const savedAt = await getFileLastModified(this.path);
    const isNewer = savedAt === null || savedAt < left.modifiedAt;
    const older = isNewer ? left.older : left.content;
    this.olderEdits = older === undefined || isSameText(older, diskText) ? undefined : older;
    this.editedAt = left.modifiedAt;
    return isNewer ? left.content : null;
  }

  private readonly noteTyping = (): void => {
    const { model } = this;
    if (!model) return;
    const { edits } = this.state;
    this.editedAt = Date.now();
    if (holdsText(model, this.diskText)) {
      this.set({ edits: "none" });
      if (edits === "overtaken") void this.followDisk();
    } else if (edits === "none") this.set({ edits: "unsaved" });
    this.kept.noteChange();
  };

  private giveUp(): void {
    this.olderEdits = undefined;
    this.kept.noteChange();
    if (this.model) return this.takeDiskText(this.model, this.diskText);
    this.kept.forget();
    this.set({ edits: "none" });
  }

  private takeChange(model: editor.ITextModel, disk: string): void {
    const { edits, notice } = this.state;
    if (edits === "none" || isSameText(disk, textOf(model))) this.takeDiskText(model, disk);
    else if (!isSameText(disk, this.diskText)) this.noteConflict();
    // The file is again what the edits started from, such as after a change of branch and back.
    else if (["changedOnDisk", "deleted"].includes(notice?.kind ?? ""))
      this.setEdits("unsaved", this.noticeAfterLoad(false, false));
  }

  private noteConflict(): void {
    this.setEdits("overtaken", { kind: "changedOnDisk" });
  }

  private takeDiskText(model: editor.ITextModel, disk: string): void {
    this.diskText = normalized(disk);
    if (!holdsText(model, this.diskText)) replaceText(model, disk);
    this.setEdits("none", this.noticeAfterLoad(false, this.state.notice?.kind === "notText"));
  }

  private setEdits(edits: OpenFileState["edits"], notice: FileNotice | null): void {
    const isNew = edits !== this.state.edits;
    this.set({ edits, notice });
    if (isNew) this.kept.noteChange();
    void this.kept.send();
  }

  private async write(overwrite: boolean): Promise<boolean> {
    const { model, path } = this;
    const { edits, notice } = this.state;
    if (!model || (edits === "none" && notice?.kind !== "deleted")) return edits === "none";
    const text = textOf(model);
    this.set({ stage: "saving" });
    try {
      const disk = await readFileContent(path);
      if (!overwrite && disk !== null && !isSameText(disk, this.diskText) && !isSameText(disk, text)) {
        this.noteConflict();
        return false;
      }
      if (!(await writeFileContent(path, inFormOf(disk, text), disk)))
        throw new Error("The host didn't write it.");
      this.diskText = normalized(text);
      this.setEdits(holdsText(model, this.diskText) ? "none" : "unsaved", this.noticeAfterLoad(false, false));
      return true;
    } catch (error) {
      this.set({ notice: { kind: "saveFailed", reason: describeFileFailure(error) } });
      return false;
    } finally {
      this.set({ stage: "text" });
    }
  }
}
