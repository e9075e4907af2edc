/*
 * Shows the number of working files on the rail; a list not yet read counts as zero.
 */
import { RailBadge } from "../../kit";
import { useSourceControlStore } from "./store";

export const useWorkingFileCount = (): number =>
  useSourceControlStore(({ workingFiles }) => workingFiles?.length ?? 0);

export const SourceControlBadge = () => (
  <RailBadge count={useWorkingFileCount()} testId="source-control-rail-count" />
);
