interface Taken {
  /** the file's text, normalized */
  text: string;
  /** the last version of the editor's text without it */
  after: number;
}

/**
 * Which text of the file the user's edits are based on. When the file changes, the editor takes over its new text, which
 * is the base from then on. If the user undoes that in the editor, the earlier text is the base again.
 */
export class EditBase {
  /** the file's text when it was last taken over or saved, normalized */
  newest = "";
  private taken: Taken[] = [];
  private current: Taken | undefined;

  /** Undefined after the user has undone a change that the editor didn't merge with edits, or has saved since. */
  get text(): string | undefined {
    return this.current?.text;
  }

  /** Whether the user has undone a change of the file in the editor. */
  get isUndone(): boolean {
    return this.text !== this.newest;
  }

  /** Call this before the editor's text changes from `version` to the file's text, alone or merged with edits. */
  take(text: string, version: number, isMerged = false): void {
    this.dropUndone();
    this.newest = text;
    this.current = { text, after: version };
    this.taken = [...(isMerged ? this.taken : []), this.current];
  }

  noteSaved(text: string): void {
    this.take(text, this.current?.after ?? 0);
  }

  noteEdit(version: number, isUndoOrRedo: boolean): void {
    if (isUndoOrRedo) this.current = this.taken.findLast(({ after }) => after < version);
    else this.dropUndone();
  }

  /** After another edit, nothing can be redone. */
  private dropUndone(): void {
    const { current } = this;
    this.taken = this.taken.filter(({ after }) => current && after <= current.after);
  }
}
