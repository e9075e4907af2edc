import { useLayoutEffect, useState, useSyncExternalStore } from "react";
import { isInlineMediaFile } from "../../files";
import type { OpenFile, OpenFileState } from "./openFiles/OpenFile";
import { openFile } from "./openFiles/openFiles";

const followNothing = () => () => {};
const noState = () => null;

/** The open file and its state. Null if there is no file, or if it's a picture or video. */
export function useOpenFile(
  path: string | null,
  projectPath: string | null,
): { file: OpenFile | null; state: OpenFileState | null } {
  const [file, setFile] = useState<OpenFile | null>(null);
  useLayoutEffect(() => {
    setFile(path && projectPath && !isInlineMediaFile(path) ? openFile(path, projectPath) : null);
  }, [path, projectPath]);
  const state = useSyncExternalStore(file?.subscribe ?? followNothing, file?.getState ?? noState);
  // Just after a change of the path, `file` is still the previous one.
  return file?.path === path ? { file, state } : { file: null, state: null };
}
