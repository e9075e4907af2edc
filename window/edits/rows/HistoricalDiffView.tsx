import { useMemo } from "react";
import { diffTexts } from "../../../contract/diffTexts";
import { useChatStore } from "../../chat";
import { fileExtensionOf } from "../../files";
import { useTranslation } from "../../i18n";
import { isOfTool } from "../fileDiffs/chatDiffs";
import type { FileDiff } from "../fileDiffs/types";
import { excerptOf } from "./historicalTexts";
import { InlineDiffEditor } from "./InlineDiffEditor";
import { toDisplayText } from "./toDisplayText";
import { useReappliedEdit } from "./useReappliedEdit";

interface HistoricalDiffViewProps {
  diff: FileDiff;
  /** whether the edit belongs to an older message */
  isHistorical: boolean;
  /** whether the user has chosen among the changes; then only the accepted ones are shown */
  isPermissionFinalized?: boolean;
}

/** The changes of an edit. For an older message, they show what the edit would do to the current file. */
export function HistoricalDiffView(props: HistoricalDiffViewProps) {
  const { diff, isHistorical, isPermissionFinalized = false } = props;
  const { t } = useTranslation();
  const projectPath = useChatStore(({ currentPath }) => currentPath);
  const { reapplied, isRecomputing } = useReappliedEdit(diff, projectPath, isHistorical);
  const { diffId, diffMergeResults, fileEditDescription } = diff;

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
      filename={diffId.filepath}
      excerpt={excerpt}
      isNewFile={diff.isNewFile ?? !excerpt.original.trim()}
      saveFileStates={decisions}
      isPending={!isOfTool(diffId)}
      explanation={explain()}
      fileExtension={fileExtensionOf(diffId.filepath)}
    />
  );
}
