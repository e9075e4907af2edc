/*
 * Keeps a set of the paths with unsaved changes, fed by the window's monaco-unsaved-changes
 * events, and reports it to the host over the transport. Saving and discarding go out as window
 * events that name the files, so the editors do the work and this code gathers the results. The
 * host gets answers only after listen has registered the handlers.
 */
import { askBeforeLeaving } from "./leavePage";
import { raise } from "./raise";
import type { Transport } from "./transport";

/** Tracks the files with unsaved changes, and answers the host's questions about them before it quits. */
export function createUnsavedFiles() {
  const unsavedFiles = new Set<string>();
  const unsavedChangesListener = ({ detail }: WindowEventMap["monaco-unsaved-changes"]): void => {
    const { filePath, hasUnsavedChanges } = detail;
    if (hasUnsavedChanges) unsavedFiles.add(filePath);
    else unsavedFiles.delete(filePath);
  };
  /** Has every editor save its file. Returns the files that couldn't be saved. */
  const saveAllUnsavedFiles = async (): Promise<string[]> => {
    const files = [...unsavedFiles];
    const areSaved = files.map((filePath) => {
      // An editor replaces this promise through until, and has to do so before raise returns,
      // because saving is read right after it. If nobody responds, false stands and the file
      // counts as not saved, as it does when the save rejects.
      let saving = Promise.resolve(false);
      raise("monaco-save-file", { filePath, until: (isSaved) => (saving = isSaved) });
      return saving.catch(() => false);
    });
    const results = await Promise.all(areSaved);
    // Promise.all keeps the order of files, so the index pairs them: for a and b with the results
    // true and false, only b is returned.
    return files.filter((_file, place) => !results[place]);
  };

  const discardAll = (): void => {
    // Both events still have to name the files after the set has lost them, hence the copy.
    const files = [...unsavedFiles];
    for (const file of files) unsavedFiles.delete(file);
    raise("discard-unsaved-files", { files });
    for (const filePath of files) raise("monaco-discard-file", { filePath });
  };

  return {
    members: {
      unsavedFiles,
      unsavedChangesListener,
      getUnsavedFiles: (): string[] => [...unsavedFiles],
      saveAllUnsavedFiles,
    },
    listen(transport: Transport): void {
      const tell = (reqId?: number) =>
        transport.send("unsaved-files-response", { reqId, list: [...unsavedFiles] });
      // Has to be registered before the listener that calls tell: listeners run in the order they
      // were added, and the list must already contain the change.
      window.addEventListener("monaco-unsaved-changes", unsavedChangesListener);
      // The host gets every change at once, since a window that hangs couldn't respond later.
      window.addEventListener("monaco-unsaved-changes", () => tell());
      askBeforeLeaving(() => unsavedFiles.size > 0);
      transport.on("request-unsaved-files", (_event, { reqId }) => tell(reqId));
      transport.on("request-save-all-unsaved-files", async (_event, { reqId }) =>
        transport.send("save-all-unsaved-files-complete", { reqId, failed: await saveAllUnsavedFiles() }),
      );
      transport.on("request-discard-all-unsaved-files", (_event, { reqId }) => {
        try {
          discardAll();
        } finally {
          // Goes out even if discarding throws, so the host isn't left waiting for this reqId.
          transport.send("discard-all-unsaved-files-complete", { reqId });
        }
      });
    },
  };
}
