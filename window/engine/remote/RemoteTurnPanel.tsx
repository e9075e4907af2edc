/*
 * Draws what `useRemoteSessionStore` holds about one chat's remote turn, and draws nothing when
 * there is nothing to tell. The panel picks the view for a waiting request by its type: questions
 * go to `RemoteQuestion`, the others to `RemotePermission`. Both send the user's answer back
 * through the store's `answerPermission`, and the panel changes when the store does, so no state
 * is kept here.
 */
import type { PermissionRequest } from "../../../contract";
import { type RemoteSessionState, useRemoteSessionStore } from "../../context";
import { useTranslation } from "../../i18n";
import { Button, ErrorText } from "../../kit";
import { needs } from "../needs";
import { failureText } from "../stream/readFailure";
import styles from "./RemoteTurnPanel.module.css";
import { permissionDetailLine, readQuestions, settlementText } from "./remoteTexts";

/** Shows below a chat that another device runs its turn, with the turn's requests and its outcome. */
export function RemoteTurnPanel({ sessionId }: { sessionId: string }) {
  const { t } = useTranslation();
  // The annotation admits `undefined`, because looking up a chat without an entry gives that.
  const turn: RemoteSessionState | undefined = useRemoteSessionStore(({ bySession }) => bySession[sessionId]);
  if (!turn) return null;
  const { isActive, permission, branchMovedAt } = turn;
  // While a new request waits, the outcome of an earlier one is held back, so it can't be taken
  // for the answer to the new one.
  const settlement = permission ? null : turn.settlement;
  // An error counts only once the turn has stopped. The empty string stands for no failure and
  // renders nothing below.
  const failure = isActive || !turn.lastError ? "" : failureText(turn.lastError, "");
  // A waiting request isn't a reason to show the panel by itself: if the turn is inactive and
  // there is no note or failure, nothing appears.
  if (!isActive && !branchMovedAt && !settlement && !failure) return null;
  return (
    <section className={styles.panel} aria-live="polite">
      {isActive && (
        <p className={styles.caption}>
          <span className={styles.dot} aria-hidden="true" />
          {t("chat:remoteTurn.caption")}
        </p>
      )}
      {permission &&
        (permission.permissionInfo?.type === "question" ? (
          <RemoteQuestion chatId={sessionId} request={permission} />
        ) : (
          // The `key` gives each request new buttons, so a key press meant for the last request can't answer this
          // one.
          <RemotePermission key={permission.requestId} chatId={sessionId} request={permission} />
        ))}
      {settlement && <p className={styles.note}>{settlementText(settlement)}</p>}
      {failure && <ErrorText>{t("chat:remoteTurn.turnFailed", { message: failure })}</ErrorText>}
      {branchMovedAt !== null && <p className={styles.note}>{t("chat:remoteTurn.branchMoved")}</p>}
    </section>
  );
}

interface RequestProps {
  chatId: string;
  request: PermissionRequest;
}

function RemotePermission({ chatId, request }: RequestProps) {
  const { t } = useTranslation();
  const { answerPermission } = useRemoteSessionStore.getState();
  const detail = permissionDetailLine(request);
  return (
    <div className={styles.permission} data-asks>
      <p className={styles.title}>{t("chat:remoteTurn.permissionTitle")}</p>
      {detail && <div className={styles.detail}>{detail}</div>}
      <div className={styles.actions}>
        <Button variant="primary" onClick={() => answerPermission(chatId, true)}>
          {t("chat:remoteTurn.allow")}
        </Button>
        <Button onClick={() => answerPermission(chatId, true, { saveToChat: true })}>
          {t("chat:remoteTurn.allowAlways")}
        </Button>
        <Button
          onClick={() => answerPermission(chatId, false, { denialReason: t("chat:remoteTurn.denialReason") })}
        >
          {t("chat:remoteTurn.deny")}
        </Button>
      </div>
    </div>
  );
}

function RemoteQuestion({ chatId, request }: RequestProps) {
  const { requestId, toolCall, permissionInfo } = request;
  // This one key serves the host count, the dialog's draft and the clearing of that draft, so the
  // three must keep using the same value.
  const key = toolCall?.id ?? requestId;
  // The hook has to run before the early returns, since React needs the same hooks in the same
  // order on each render.
  const isShownElsewhere = needs.useQuestionHostCount(key) > 0;
  if (permissionInfo.type !== "question" || isShownElsewhere) return null;
  const questions = readQuestions(permissionInfo);
  // `readQuestions` leaves out questions without text, so a request can end up with none and no
  // dialog is shown.
  if (questions.length === 0) return null;
  const { QuestionDialog } = needs;
  return (
    <QuestionDialog
      questions={questions}
      draftKey={key}
      autoAnswerDeadline={permissionInfo.autoAnswerDeadline}
      autoAnswerRequestId={requestId}
      onSubmit={(userAnswers) => {
        needs.clearQuestionDraft(key);
        useRemoteSessionStore.getState().answerPermission(chatId, true, { userAnswers });
      }}
    />
  );
}
