import { useMemo } from "react";
import { diffTexts } from "../../../contract/diffTexts";
import { useChatStore } from "../../chat";
import { useTranslation } from "../../i18n";
import { isOfTool } from "../fileDiffs/chatDiffs";
import type { FileDiff } from "../fileDiffs/types";
import { excerptOf } from "./historicalTexts";
import { InlineDiffEditor } from "./InlineDiffEditor";
import { toDisplayText } from "./toDisplayText";
import { useReappliedEdit } from "./useReappliedEdit";

interface HistoricalDiffViewProps {
  diff: FileDiff;
  filepath: string;
  isExpanded: boolean;
  /** whether the edit belongs to an older message */
  isHistorical?: boolean;
  /** whether the user has chosen among the changes; then only the accepted ones are shown */
  isPermissionFinalized?: boolean;
}

/** The changes of an edit. For an older message, they show what the edit would do to the current file. */
export default function HistoricalDiffView(props: HistoricalDiffViewProps) {
  const { diff, filepath, isExpanded, isHistorical = false, isPermissionFinalized = false } = props;
  const { t } = useTranslation();
  const projectPath = useChatStore(({ currentPath }) => currentPath);
  const { reapplied, isRecomputing } = useReappliedEdit(diff, projectPath, isHistorical && isExpanded);
  const { diffMergeResults, fileEditDescription } = diff;

  const parts = diffMergeResults?.diffPartsList;
  const decisions = diff.currState ?? {};
  const isChosen = isPermissionFinalized && Object.keys(decisions).length > 0;
  const excerpt = useMemo(
    () =>
      isHistorical && reapplied
        ? excerptOf(diffTexts(reapplied.original, reapplied.modified))
        : excerptOf(parts ?? [], isChosen ? decisions : undefined),
    [isHistorical, reapplied, parts, isChosen, decisions],
  );

  const explain = () => {
    if (isRecomputing) return t("chat:diff.recomputing");
    if (isHistorical && reapplied?.hasConflicts) return t("chat:diff.someEditsMayConflict");
    return toDisplayText(diffMergeResults?.changeExplanation) || toDisplayText(fileEditDescription);
  };

  return (
    <InlineDiffEditor
      filename={filepath}
      excerpt={excerpt}
      isNewFile={diff.isNewFile ?? !excerpt.original.trim()}
      isExpanded={isExpanded}
      saveFileStates={decisions}
      isPending={!isOfTool(diff.diffId)}
      explanation={explain()}
      fileExtension={filepath.split(".").pop()?.toLowerCase() || "txt"}
    />
  );
}
