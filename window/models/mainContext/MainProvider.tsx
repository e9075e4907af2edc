/*
 * Nests the two providers of the main window and joins their contexts into one value for the
 * views. A view that calls the hook has to be rendered below both.
 */
import { type ReactNode, useContext } from "react";
import { useStableRecord } from "../../kit";
import { FileViewerContext, type FileViewerContextValue, FileViewerProvider } from "./FileViewerProvider";
import { type MainContextValue, MainStateContext, MainStateProvider } from "./MainStateProvider";

/** Provides the contexts for everything that the main window shows of a project. */
export const MainProvider = ({ children }: { children: ReactNode }) => (
  <MainStateProvider>
    <FileViewerProvider>{children}</FileViewerProvider>
  </MainStateProvider>
);

export function useMainContext(): MainContextValue & FileViewerContextValue {
  const main = useContext(MainStateContext);
  const fileViewer = useContext(FileViewerContext);
  // Checked first, so this is the message when neither provider is present.
  if (!fileViewer) throw new Error("useMainContext must be used within a MainProvider");
  if (!main) throw new Error("useMainContext fails due to projectContext");
  return useStableRecord({ ...main, ...fileViewer });
}
