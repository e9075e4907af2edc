import { useTabActions } from "../../chat";
import { selectFile } from "./selection";
import type { SourceControlSelection } from "./store";

/** Shows a file or a commit in the source control tab. */
export function useShowDiff(): (selection: SourceControlSelection) => void {
  const { openSingletonTab } = useTabActions();
  return (selection) => {
    void selectFile(selection);
    openSingletonTab("sourceControl");
  };
}
