/** A change of the file by others. Both texts are normalized. */
export interface FileChange {
  from: string;
  to: string;
}

interface TakenChange extends FileChange {
  /** The editor's text has the change from this version on. */
  since: number;
}

/**
 * Which changes of the file the editor's text contains. An undo takes back the user's last edit together with the
 * changes that came after it. Those have to be merged again before the text is saved.
 */
export class EditBase {
  private taken: TakenChange[] = [];
  private version = 0;
  private isTaking = false;

  /** @param newest the file's text when it was last taken over or saved, normalized */
  constructor(public newest: string) {}

  private get missing(): TakenChange[] {
    return this.taken.filter(({ since }) => since > this.version);
  }

  /** Whether an undo could take out changes of the file. */
  get hasTaken(): boolean {
    return this.taken.length > 0;
  }

  /** Whether an undo has taken out changes of the file. */
  get isUndone(): boolean {
    return this.missing.length > 0;
  }

  /** The file's text that the user's edits are based on. */
  get text(): string {
    return this.missing.at(0)?.from ?? this.newest;
  }

  /** The changes that the editor's text lacks if the file's text is now `text`. */
  changesTo(text: string): FileChange[] {
    return text === this.newest ? this.missing : [...this.missing, { from: this.newest, to: text }];
  }

  /** Call this just before the editor's text gets all changes that it lacks. */
  take(text: string): void {
    const { newest, taken, version } = this;
    const last = taken.at(-1);
    const since = Number.POSITIVE_INFINITY;
    if (text !== newest) {
      // If the user has done nothing since the last change, an undo takes out both.
      if (last?.since === version && last.to === newest) Object.assign(last, { to: text, since });
      else taken.push({ from: newest, to: text, since });
    }
    this.newest = text;
    this.isTaking = true;
  }

  noteEdit(version: number, isUndoOrRedo: boolean): void {
    // After another edit, nothing can be redone.
    const since = this.isTaking ? version : Number.POSITIVE_INFINITY;
    if (!isUndoOrRedo) for (const change of this.missing) change.since = since;
    this.isTaking = false;
    this.version = version;
  }

  /** Call this if the editor's text is to stay without the changes that it lacks. */
  dropMissing(): void {
    this.taken = this.taken.filter(({ since }) => since <= this.version);
  }
}
