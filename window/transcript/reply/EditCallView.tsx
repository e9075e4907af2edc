/*
 * Shows a tool call that edits a file, in the form that fits how far the call has come.
 * EditCallView looks up the call's diff and chooses between a preparing row, the diff itself and
 * the general view of a tool call. EditedFile draws the diff with its outcome and, as long as the
 * call awaits permission, EditConsent below it. The parts share the call key, under which the
 * permission requests are stored, and the contexts of the reply around them.
 */
import { useMemo } from "react";
import type { ToolEventContent } from "../../../contract";
import { CALL_BROKEN_OFF } from "../../../contract";
import { isReviewedEditResult, reviewedEditResult, toolErrorMessage } from "../../context";
import {
  type FileDiff,
  FileDiffRow,
  handleFileDiffRowAction,
  isExpandedRow,
  outcomeOf,
  summaryOf,
  useExpandedFiles,
  useFileDiff,
} from "../../edits";
import { useTranslation } from "../../i18n";
import { FileEditPermissionDialog } from "../permissions/FileEditPermissionDialog";
import { findReviewedEdit } from "../permissions/reviewedEdit";
import { describeEnding } from "../tools/toolCallFacts";
import { awaitsPermission } from "../tools/toolViewModel";
import { diffKeyOf, editedPathOf, editToolName, findDiffOfCall } from "./editCalls";
import { PreparingEditRow } from "./PreparingEditRow";
import { useReply, useReplyPermissions } from "./replyContext";
import { ToolEventView } from "./ToolEventView";

interface EditCallViewProps {
  content: ToolEventContent;
  callKey: string;
}

/** A call that edits a file, shown as the changes to it. */
export function EditCallView({ content, callKey }: EditCallViewProps) {
  const { chatId, messageId, isLive, modelType } = useReply();
  const { permissionRequests } = useReplyPermissions();
  // The path is needed before the diff is looked up. The permission request's info is passed along
  // as a second source for it.
  const path = editedPathOf(content, permissionRequests.get(callKey)?.permissionInfo);
  const diff = useFileDiff(chatId, messageId, (state) => findDiffOfCall(state, content, path));
  const isWorking = diff?.status === "streaming" || diff?.status === "merging";
  // A diff decides by its status. Without one, a call counts as being prepared until its
  // permission request arrives; then the general view takes over, so that the user can see the
  // question. Once the reply isn't live, this row isn't shown, even if the diff's status is still
  // "streaming".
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
  const permissions = useReplyPermissions();
  const { chosen, startExpanded, setExpandedFiles } = useExpandedFiles(chatId, messageId);
  // Before any decision about the changes there may be no currState, hence the empty default.
  const { diffId, currState = {} } = diff;
  const isAsking = awaitsPermission(content.payload, content.eventType, callKey, permissions);
  // Needs both: the question is settled and at least one decision is recorded. With an empty
  // currState it stays false, and the summary below is made without decisions.
  const isPermissionFinalized = !isAsking && Object.keys(currState).length > 0;
  const diffSummary = useMemo(
    () => summaryOf(diff, isPermissionFinalized ? diff.currState : undefined),
    [diff, isPermissionFinalized],
  );
  const isExpanded = isExpandedRow(diffId, chosen, startExpanded);
  // useFailure is a hook although it's called within the markup, so no return may be put before
  // this one.
  return (
    <>
      <FileDiffRow
        diff={diff}
        actionState={outcomeOf(diff)}
        failure={useFailure(content, Object.values(currState).includes(true))}
        diffSummary={diffSummary}
        isExpanded={isExpanded}
        isOperationPending={false}
        isHistorical={!isLatest}
        hideActionButton
        isPermissionFinalized={isPermissionFinalized}
        currentPath={projectPath}
        {...handleFileDiffRowAction({
          ...diffId,
          setExpandedFiles,
          expansionKey: diffKeyOf(diff),
          isExpanded,
          canOpenDiffView: isAsking,
        })}
      />
      {isAsking && <EditConsent content={content} callKey={callKey} filepath={diffId.filepath} />}
    </>
  );
}

/** The reason why the file doesn't contain the shown changes, if it doesn't. */
function useFailure({ payload }: ToolEventContent, hasKeptSome: boolean): string | undefined {
  const { t } = useTranslation();
  const error = toolErrorMessage(payload);
  // Without an error, there is only something to tell if the user reviewed the changes and kept
  // none of them. Values of { a: false, b: false } give the message, { a: true, b: false } gives
  // none.
  if (error === undefined)
    return isReviewedEditResult(payload) && !hasKeptSome
      ? t("chat:fileEdit.notWritten", { reason: t("chat:fileEdit.noneKept") })
      : undefined;
  const reason = describeEnding(error);
  // After a call that broke off, or when some changes were kept, it can't be claimed that the file
  // wasn't written, so the bare reason is shown. Any other error is wrapped in the "not written"
  // text.
  const mayBeWritten = error === CALL_BROKEN_OFF || hasKeptSome;
  return mayBeWritten ? reason : t("chat:fileEdit.notWritten", { reason });
}

function EditConsent({ content, callKey, filepath }: EditCallViewProps & { filepath: string }) {
  const { chatId, messageId } = useReply();
  const { permissionRequests, createToolPermissionHandler } = useReplyPermissions();
  const answer = createToolPermissionHandler(callKey);
  const asked = permissionRequests.get(callKey)?.permissionInfo;
  // A request of another type has fields that don't fit the dialog, so it's treated as if there
  // were none.
  const info = asked?.type === "file_editing" ? asked : undefined;
  const path = editedPathOf(content, info) ?? filepath;
  // Decides whether the dialog offers to keep the selections: without a reviewed edit for this
  // call there are none to keep.
  const hasChosen = findReviewedEdit(chatId, messageId, callKey) !== undefined;
  // Approves just this call, as the second argument is false, and hands over the reviewed result
  // as the last argument. onAlwaysAllow below passes true there instead.
  const keepSelections = () =>
    answer(true, false, undefined, undefined, undefined, undefined, reviewedEditResult(path));
  // The order within info matters: the defaults come first, the request's own fields replace them,
  // and the path found above wins over both.
  return (
    <FileEditPermissionDialog
      callId={callKey}
      info={{ type: "file_editing", action: "edit", ...info, filepath: path }}
      onDeny={(reason) => answer(false, false, reason)}
      onApprove={answer}
      onKeepSelections={hasChosen ? keepSelections : undefined}
      onAlwaysAllow={() => answer(true, true)}
    />
  );
}
