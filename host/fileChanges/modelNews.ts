import { access } from "node:fs/promises";
import type { NameNews, ReviewNews } from "../../contract";
import { isAnyRejected } from "./accepted";
import { backwards, isFreeName, movedPath, type Rename, wholeRenames } from "./renames";
import type { Snapshot } from "./snapshots";

/**
 * The news about one file for the model: what the review did to the file since the model was last told. Each text is
 * given by its hash, a missing file by null.
 */
interface ReviewedFile {
  filePath: string;
  /** the text that the model believes to be in the file */
  believed: string | null;
  present: string | null;
  /** the text without the chat's changes */
  baseline: string | null;
}

/** What the model must still be told of the user's decisions in a review. */
export interface ModelNews {
  /**
   * Notes what the review has done to a file, so that the model is told. `before` is the hash of the file's former
   * text.
   */
  noteReview(made: Omit<ReviewedFile, "believed">, before: string | null): void;
  /** Notes that the review has renamed files or folders, so that the model is told. Call it after `moveNews`. */
  noteRenames(renames: readonly Rename[]): void;
  /** Call this after files were renamed. `moved` returns the new path for an old one. */
  moveNews(moved: (path: string) => string): void;
  /** Drops the news of a file that the model has just written, since it knows the new text. */
  dropNews(filePath: string): void;
  /**
   * Returns what the model hasn't been told yet. The news is kept until `noteTold`. `turnToken` is the id of the
   * running turn, which is the work on one message of the chat.
   */
  takeNews(turnToken: string): Promise<(ReviewNews | NameNews)[]>;
  /** Drops the news that this turn took. Call it when the message with the news is in the chat. */
  noteTold(turnToken: string): Promise<void>;
}

/** `stored` is what `toStore` has returned before. */
export function createModelNews(
  stored: { reviewed?: unknown; names?: unknown },
  rows: readonly Snapshot[],
  save: () => Promise<void>,
): { news: ModelNews; toStore(): object; clear(): void } {
  const reviewed = new Map(((stored.reviewed ?? []) as ReviewedFile[]).map((file) => [file.filePath, file]));
  /** what the review has renamed: from the path that the model knows to the present one */
  let names = (stored.names ?? []) as Rename[];
  /** the news that a turn has taken, until `noteTold` */
  let telling: { turnToken: string; reviewed: Map<string, ReviewedFile>; names: Rename[] } | undefined;

  const noteReview: ModelNews["noteReview"] = (made, before) => {
    const { filePath } = made;
    const { believed } = reviewed.get(filePath) ?? { believed: before };
    // The file is back at the text that the model knows, so there is nothing to tell.
    if (believed === made.present) reviewed.delete(filePath);
    else reviewed.set(filePath, { ...made, believed });
  };

  const news: ModelNews = {
    noteReview,
    noteRenames: (renames) => {
      const untold = names;
      // Folders come before the files in them.
      for (const { from, to } of wholeRenames(renames).reverse()) {
        if (isFreeName(from) || isFreeName(to) || names.some((known) => known.to === to)) continue;
        // The folder may have been renamed before, which the model doesn't know yet.
        const formerPath = untold.reduce((path, rename) => movedPath(path, backwards(rename)), from);
        names = [...names, { from: formerPath, to }];
      }
    },
    moveNews: (moved) => {
      names = names.map(({ from, to }) => ({ from, to: moved(to) }));
      for (const file of [...reviewed.values()]) {
        const filePath = moved(file.filePath);
        reviewed.delete(file.filePath);
        reviewed.set(filePath, { ...file, filePath });
      }
    },
    dropNews: (filePath) => {
      for (const map of [reviewed, telling?.reviewed]) map?.delete(filePath);
    },
    takeNews: async (turnToken) => {
      telling = { turnToken, reviewed: new Map(reviewed), names };
      const renamed = names.filter(({ from, to }) => from !== to);
      const untold = [...reviewed.values()].flatMap(
        ({ filePath, believed, present, baseline }): ReviewNews[] => {
          if (isFreeName(filePath)) return [];
          if (present === baseline) return [{ filePath, isPutBack: false }];
          const inPart: ReviewNews = { filePath, isPutBack: false, isPartial: true };
          if (believed !== baseline) return [inPart];
          const row = rows.findLast((known) => known.filePath === filePath);
          return [{ filePath, isPutBack: true }, ...(isAnyRejected(row?.decisions) ? [inPart] : [])];
        },
      );
      const files = await Promise.all(
        untold.map((one) =>
          access(one.filePath).then(
            () => one,
            () => ({ ...one, isGone: true as const }),
          ),
        ),
      );
      return [...files, ...renamed.map(({ from, to }) => ({ formerPath: from, filePath: to }))];
    },
    noteTold: async (turnToken) => {
      if (telling?.turnToken !== turnToken) return;
      for (const [filePath, told] of telling.reviewed) {
        // While the model was being told of a change, the user may have undone it. Then `reviewed` no longer contains the
        // file. The model must be told of the undo too.
        const made = reviewed.get(filePath) ?? { ...told, present: told.believed };
        reviewed.delete(filePath);
        noteReview(made, told.present);
      }
      // `names` only grows until here, so both lists have the same order.
      const toldNames = telling.names;
      names = names
        .map(({ from, to }, index) => ({ from: toldNames[index]?.to ?? from, to }))
        .filter(({ from, to }) => from !== to);
      telling = undefined;
      await save();
    },
  };
  return {
    news,
    toStore: () => ({ reviewed: [...reviewed.values()], names }),
    clear: () => {
      reviewed.clear();
      names = [];
      telling = undefined;
    },
  };
}
