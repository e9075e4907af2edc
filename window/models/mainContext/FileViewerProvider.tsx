/*
 * Keeps the path of the open file and the visibility of the prompt form, and shares both through
 * one context. Opening a file changes both states, while the form can also be shown or hidden by
 * itself.
 */
import { createContext, type ReactNode, useCallback, useState } from "react";
import { useStableRecord } from "../../kit";

export interface FileViewerContextValue {
  openFilePath: string | null;
  /** an open file hides the prompt form, which stays hidden when the file is closed */
  setOpenFilePath(path: string | null): void;
  showPromptForm: boolean;
  setShowPromptForm(show: boolean): void;
}

export const FileViewerContext = createContext<FileViewerContextValue | null>(null);

export function FileViewerProvider({ children }: { children: ReactNode }) {
  const [openFilePath, setPath] = useState<string | null>(null);
  const [showPromptForm, setShowPromptForm] = useState(true);
  const setOpenFilePath = useCallback((path: string | null) => {
    setPath(path);
    // Null and an empty path leave the form as it is.
    if (path) setShowPromptForm(false);
  }, []);
  const value = useStableRecord({ openFilePath, setOpenFilePath, showPromptForm, setShowPromptForm });
  return <FileViewerContext value={value}>{children}</FileViewerContext>;
}
