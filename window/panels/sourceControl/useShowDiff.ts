import { useTabActions } from "../../chat";
import { selectFile } from "./selection";
import type { SourceControlSelection } from "./store";

/** Opens the source control tab with a file or a commit. */
export function useShowDiff(): (selection: SourceControlSelection) => void {
  const { openSingletonTab } = useTabActions();
  return (selection) => {
    void selectFile(selection);
    openSingletonTab("sourceControl");
  };
}
