import type { editor } from "monaco-editor";
import { getErrorMessage } from "../../../core";
import {
  EDITOR_LANGUAGE_BY_EXTENSION,
  fileExtensionOf,
  fileSystemService,
  isBinaryOrMediaFile,
} from "../../files";
import { loadCodeEditor } from "../../kit";
import { hasLostBytes, isSameText, replaceText, textOf } from "./fileTexts";
import { readStoredEdit, removeStoredEdit, storeEdit } from "./storedEdits";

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
        | "olderEdits";
    }
  | { kind: "saveFailed"; reason: string };

export interface OpenFileState {
  stage: "loading" | "text" | "tooLarge" | "unreadable";
  /** bytes of a file that is too large */
  size: number;
  /** why it can't be read */
  reason: string;
  /** the text as the user sees it, a moment after each change */
  content: string;
  isSaving: boolean;
  hasUnsavedChanges: boolean;
  notice: FileNotice | null;
}

export const LARGEST_TEXT_BYTES = 10 * 1024 * 1024;
/** Typing comes first, storage after it. */
const KEEP_DELAY_MS = 300;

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
    content: "",
    isSaving: false,
    hasUnsavedChanges: false,
    notice: null,
  };
  private readonly listeners = new Set<() => void>();
  /** what the unsaved changes started from */
  private diskText = "";
  private olderEdits: string | undefined;
  private isEditStored = false;
  private keepTimer: ReturnType<typeof setTimeout> | undefined;
  private isClosed = false;
  /** loads, saves and reloads follow one another */
  private lastStep: Promise<unknown>;

  constructor(
    readonly path: string,
    readonly projectPath: string,
  ) {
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

  /** Takes the text of the disk again. */
  readonly discard = (): Promise<void> =>
    this.next(async () => {
      if (!this.model) {
        removeStoredEdit(this.projectPath, this.path);
        return this.set({ hasUnsavedChanges: false });
      }
      const disk = await fileSystemService.readFileContent(this.path).catch(() => null);
      this.olderEdits = undefined;
      this.takeDiskText(this.model, disk ?? this.diskText);
    });

  /** Goes along with a change on disk, unless that would cost the user's own. */
  readonly followDisk = (): Promise<void> =>
    this.next(async () => {
      const { model } = this;
      if (!model || this.state.notice?.kind === "notText") return this.load();
      const disk = await fileSystemService.readFileContent(this.path).catch(() => null);
      if (disk === null) return this.noteDeletion();
      this.keep();
      if (!this.state.hasUnsavedChanges || isSameText(disk, textOf(model))) this.takeDiskText(model, disk);
      else if (!isSameText(disk, this.diskText)) this.set({ notice: { kind: "changedOnDisk" } });
    });

  readonly noteDeletion = (): void => {
    if (this.model) this.set({ notice: { kind: "deleted" } });
  };

  /** Puts the unsaved text from before the file's change in place of the present one; the user can undo it. */
  readonly takeOlderEdits = (): void => {
    if (!this.model || this.olderEdits === undefined) return;
    replaceText(this.model, this.olderEdits);
    this.dropOlderEdits();
  };
  readonly dropOlderEdits = (): void => {
    this.olderEdits = undefined;
    this.set({ notice: null });
    this.keep();
  };

  /** Finds out what is unsaved, and stores it. */
  readonly keep = (): void => {
    clearTimeout(this.keepTimer);
    this.keepTimer = undefined;
    if (!this.model || this.state.notice?.kind === "notText") return;
    const content = textOf(this.model);
    const hasUnsavedChanges = !isSameText(content, this.diskText);
    const { projectPath, path, olderEdits: older } = this;
    if (hasUnsavedChanges) storeEdit(projectPath, path, { content, modifiedAt: Date.now(), older });
    else if (older !== undefined) storeEdit(projectPath, path, { content: older, modifiedAt: 0 });
    else if (this.isEditStored) removeStoredEdit(projectPath, path);
    this.isEditStored = hasUnsavedChanges || older !== undefined;
    this.set({ content, hasUnsavedChanges });
  };

  redraw(): void {
    this.set({});
  }

  close(): void {
    this.isClosed = true;
    clearTimeout(this.keepTimer);
    this.model?.dispose();
    this.model = null;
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
      window.dispatchEvent(
        new CustomEvent("monaco-unsaved-changes", { detail: { filePath: this.path, hasUnsavedChanges } }),
      );
    for (const listener of this.listeners) listener();
  }

  private async load(): Promise<void> {
    const { path } = this;
    try {
      const [monaco, size] = await Promise.all([loadCodeEditor(), fileSystemService.getFileSize(path)]);
      if (size !== null && size > LARGEST_TEXT_BYTES) return this.set({ stage: "tooLarge", size });
      const disk = await fileSystemService.readFileContent(path);
      const isDamaged = hasLostBytes(disk ?? "", size);
      const content = isDamaged ? null : await this.findStoredEdit(disk ?? "");
      if (this.isClosed) return;
      this.diskText = disk ?? "";
      const language = EDITOR_LANGUAGE_BY_EXTENSION[fileExtensionOf(path)] ?? "plaintext";
      this.model?.dispose();
      this.model = monaco.editor.createModel(content ?? this.diskText, language, monaco.Uri.file(path));
      this.model.onDidChangeContent(this.noteTyping);
      this.set({
        stage: "text",
        notice: this.noticeAfterLoad(disk === null, isDamaged),
        content: this.diskText,
      });
      this.keep();
    } catch (error) {
      const hasUnsavedChanges = readStoredEdit(this.projectPath, path) !== null;
      this.set({ stage: "unreadable", reason: getErrorMessage(error), hasUnsavedChanges });
    }
  }

  private noticeAfterLoad(isMissing: boolean, isDamaged: boolean): FileNotice | null {
    if (isDamaged) return { kind: "notText" };
    if (isMissing) return { kind: "deleted" };
    return this.olderEdits === undefined ? null : { kind: "olderEdits" };
  }

  /** The unsaved text, if it's newer than the file. Older text stays at hand. */
  private async findStoredEdit(diskText: string): Promise<string | null> {
    const edit = readStoredEdit(this.projectPath, this.path);
    if (!edit) return null;
    this.isEditStored = true;
    const savedAt = await fileSystemService.getFileLastModified(this.path);
    const isNewer = savedAt === null || savedAt < edit.modifiedAt;
    const older = isNewer ? edit.older : edit.content;
    this.olderEdits = older === undefined || isSameText(older, diskText) ? undefined : older;
    return isNewer ? edit.content : null;
  }

  private readonly noteTyping = (): void => {
    if (!this.state.hasUnsavedChanges) this.set({ hasUnsavedChanges: true });
    this.keepTimer ??= setTimeout(this.keep, KEEP_DELAY_MS);
  };

  private takeDiskText(model: editor.ITextModel, disk: string): void {
    this.diskText = disk;
    if (!isSameText(disk, textOf(model))) replaceText(model, disk);
    this.set({ notice: this.noticeAfterLoad(false, false) });
    this.keep();
  }

  private async write(overwrite: boolean): Promise<boolean> {
    const { model, path } = this;
    this.keep();
    const { hasUnsavedChanges, notice } = this.state;
    if (!model || !(hasUnsavedChanges || notice?.kind === "deleted")) return !hasUnsavedChanges;
    const text = textOf(model);
    if (isBinaryOrMediaFile(path) && text.includes("\uFFFD")) {
      this.set({ notice: { kind: "notText" } });
      return false;
    }
    this.set({ isSaving: true });
    try {
      const disk = await fileSystemService.readFileContent(path);
      if (!overwrite && disk !== null && !isSameText(disk, this.diskText) && !isSameText(disk, text)) {
        this.set({ notice: { kind: "changedOnDisk" } });
        return false;
      }
      if (!(await fileSystemService.writeFileContent(path, text)))
        throw new Error("The host didn't write it.");
      this.diskText = text;
      this.set({ notice: this.noticeAfterLoad(false, false) });
      this.keep();
      return true;
    } catch (error) {
      this.set({ notice: { kind: "saveFailed", reason: getErrorMessage(error) } });
      return false;
    } finally {
      this.set({ isSaving: false });
    }
  }
}
