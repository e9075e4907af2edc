import type { ToolEventContent } from "../../../contract";
import { CALL_BROKEN_OFF } from "../../../contract";
import { isReviewedEditResult, reviewedEditResult, toolErrorMessage } from "../../context";
import { countDiffLineChanges, type FileDiff, FileDiffRow, handleFileDiffRowAction } from "../../edits";
import { useTranslation } from "../../i18n";
import { FileEditPermissionDialog } from "../permissions/FileEditPermissionDialog";
import { findReviewedEdit } from "../permissions/reviewedEdit";
import { describeEnding } from "../tools/toolCallFacts";
import { awaitsPermission } from "../tools/toolViewModel";
import { diffKeyOf, editedPathOf, editToolName, findDiffOfCall } from "./editCalls";
import { PreparingEditRow } from "./PreparingEditRow";
import { useReply, useReplyEdits, useReplyPermissions } from "./replyContext";
import { ToolEventView } from "./ToolEventView";

interface EditCallViewProps {
  content: ToolEventContent;
  callKey: string;
}

/** An Edit or Write call: the file's changes in place of a row of its own. */
export function EditCallView({ content, callKey }: EditCallViewProps) {
  const { isLive, modelType } = useReply();
  const { state } = useReplyEdits();
  const { permissionRequests } = useReplyPermissions();
  const path = editedPathOf(content, permissionRequests.get(callKey)?.permissionInfo);
  const diff = path || callKey ? findDiffOfCall(state, content, path) : undefined;
  const isWorking = diff?.status === "streaming" || diff?.status === "merging";
  if (isLive && (diff ? isWorking : content.eventType === "call" && !permissionRequests.has(callKey)))
    return <PreparingEditRow toolName={editToolName(content)} filepath={path} />;
  return diff ? (
    <EditedFile content={content} callKey={callKey} diff={diff} />
  ) : (
    <ToolEventView content={content} callKey={callKey} modelType={modelType} />
  );
}

function EditedFile({ content, callKey, diff }: EditCallViewProps & { diff: FileDiff }) {
  const { chatId, messageId, isLatest, projectPath } = useReply();
  const { fileStatus } = useReplyEdits();
  const permissions = useReplyPermissions();
  const { filepath, toolCallId } = diff.diffId;
  const key = diffKeyOf(diff);
  const isAsking = awaitsPermission(content.payload, content.eventType, callKey, permissions);
  const hasSelection = Object.keys(diff.currState ?? {}).length > 0;
  const isPermissionFinalized = !isAsking && hasSelection;
  const outcome = fileStatus.fileActionStates[filepath];
  const failure = useFailure(content, Object.values(diff.currState ?? {}).includes(true));
  const isExpanded = fileStatus.expandedFiles[key] ?? false;
  return (
    <>
      <FileDiffRow
        diff={diff}
        actionState={outcome}
        failure={failure}
        diffSummary={
          isPermissionFinalized
            ? countDiffLineChanges(diff.diffMergeResults?.diffPartsList ?? [], diff.currState)
            : fileStatus.diffSummaries[key]
        }
        isExpanded={isExpanded}
        isOperationPending={fileStatus.isFileOperationPending(filepath)}
        isHistorical={!isLatest}
        hideActionButton
        isPermissionFinalized={isPermissionFinalized}
        currentPath={projectPath}
        {...handleFileDiffRowAction({
          setExpandedFiles: fileStatus.setExpandedFiles,
          expansionKey: key,
          isExpanded,
          onAcceptFile: fileStatus.onAcceptFile,
          onUnsetFile: fileStatus.onUnsetFile,
          filepath,
          messageId,
          toolCallId,
          chatId,
          canOpenDiffView: isAsking,
        })}
      />
      {isAsking && <EditConsent content={content} callKey={callKey} filepath={filepath} />}
    </>
  );
}

/** Why the file wasn't written as the row's changes say. */
function useFailure({ payload }: ToolEventContent, hasKeptSome: boolean): string | undefined {
  const { t } = useTranslation();
  const error = toolErrorMessage(payload);
  if (error === undefined)
    return isReviewedEditResult(payload) && !hasKeptSome
      ? t("chat:fileEdit.notWritten", { reason: t("chat:fileEdit.noneKept") })
      : undefined;
  const reason = describeEnding(error);
  const mayBeWritten = error === CALL_BROKEN_OFF || hasKeptSome;
  return mayBeWritten ? reason : t("chat:fileEdit.notWritten", { reason });
}

function EditConsent({ content, callKey, filepath }: EditCallViewProps & { filepath: string }) {
  const { chatId, messageId } = useReply();
  const { permissionRequests, createToolPermissionHandler } = useReplyPermissions();
  const answer = createToolPermissionHandler(callKey);
  const asked = permissionRequests.get(callKey)?.permissionInfo;
  const info = asked?.type === "file_editing" ? asked : undefined;
  const path = editedPathOf(content, info) ?? filepath;
  const keepSelections = () => {
    // Without a choice there's nothing to keep, and the edit is made as it was proposed.
    const hasChosen = findReviewedEdit(chatId, messageId, callKey) !== undefined;
    const result = hasChosen ? reviewedEditResult(path) : undefined;
    answer(true, false, undefined, undefined, undefined, undefined, result);
  };
  return (
    <FileEditPermissionDialog
      info={{ type: "file_editing", action: "edit", ...info, filepath: path }}
      onDeny={() => answer(false, false)}
      onApprove={answer}
      onKeepSelections={keepSelections}
      onAlwaysAllow={() => answer(true, true)}
    />
  );
}
