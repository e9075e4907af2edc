/*
 * Replaces a crashed interface with ways to go on: restart, report, open a new window or quit. The
 * report button hands the error, its stacks and the user's description to reportError, and the
 * outcome decides which message appears under the buttons. If the host offers reports, the texts
 * speak of sending, otherwise of saving in a folder.
 */
import { useId, useState } from "react";
import { openNewWindow } from "../../bridge";
import { getErrorMessage, hostOffers, LogCategory, logger } from "../../core";
import { useTranslation } from "../../i18n";
import { Button, ErrorText, quitProgram } from "../../kit";
import { describeReportError } from "../reports/describeReportError";
import { reportError } from "../reports/reportError";
import styles from "./RecoveryScreen.module.css";

interface RecoveryScreenProps {
  error: unknown;
  /**
   * Absent on the first render after a crash, because ErrorBoundary adds it in a second state
   * update.
   */
  componentStack?: string | null;
}

export function RecoveryScreen({ error, componentStack }: RecoveryScreenProps) {
  const { t } = useTranslation();
  const descriptionId = useId();
  const [userDescription, setUserDescription] = useState("");
  const [reportStatus, setReportStatus] = useState<"none" | "success">("none");
  const [reportFailure, setReportFailure] = useState<string>();
  // The folder of a locally saved report; it stays undefined if the result names none, and then no
  // folder is shown.
  const [savedIn, setSavedIn] = useState<string>();
  // Chooses the wording alone; report calls reportError either way.
  const isSent = hostOffers("reports");
  const isReported = reportStatus === "success";

  // "success" disables the button at once, so that one press sends one report. After a failure the user can try again.
  const report = async () => {
    setReportStatus("success");
    // Removes the reason of an earlier failure, so that it doesn't stand beside the new attempt.
    setReportFailure(undefined);
    // Anything can be thrown, and a value that isn't an Error has no stack to rely on.
    const stack = error instanceof Error ? error.stack : undefined;
    const result = await reportError({
      message: getErrorMessage(error),
      stack,
      componentStack,
      userDescription,
    });
    if (result.success) return setSavedIn(result.savedIn);
    // The same text serves the log and the user.
    const reason = describeReportError(result);
    logger.warn(
      LogCategory.ERROR_REPORTING,
      "Error report submission failed: code={} reason={}",
      result.errorCode ?? "none",
      reason,
    );
    // Enables the button again. The description is left as typed, so a second attempt sends it
    // too.
    setReportStatus("none");
    setReportFailure(reason);
  };

  return (
    <main className={styles.screen}>
      <div className={styles.column}>
        <h1 className={styles.title}>{t("common:errorBoundary.title")}</h1>
        <p>{t("common:errorBoundary.message")}</p>
        <label htmlFor={descriptionId} className={styles.heading}>
          {t("common:errorBoundary.describeHeading")}
        </label>
        {isSent && <p className={styles.hint}>{t("common:errorBoundary.describeHint")}</p>}
        <textarea
          id={descriptionId}
          className={styles.description}
          placeholder={t("common:errorBoundary.descriptionPlaceholder")}
          value={userDescription}
          onChange={(event) => setUserDescription(event.target.value)}
        />
        <div className={styles.buttons}>
          <Button variant="primary" onClick={() => void window.hostAPI?.restartApp()}>
            {t("common:errorBoundary.restart")}
          </Button>
          <Button disabled={isReported} onClick={() => void report()}>
            {t(
              isSent
                ? `common:errorBoundary.${isReported ? "reportSent" : "reportError"}`
                : "common:bugReport.local.save",
            )}
          </Button>
          <Button onClick={openNewWindow}>{t("common:appMenu.newWindow")}</Button>
          <Button onClick={quitProgram}>{t("common:appMenu.quit")}</Button>
        </div>
        {isReported && isSent && <p role="status">{t("common:errorBoundary.reportedSuccessfullyMessage")}</p>}
        {savedIn && <p role="status">{t("common:bugReport.local.saved", { folder: savedIn })}</p>}
        {reportFailure && <ErrorText>{reportFailure}</ErrorText>}
      </div>
    </main>
  );
}
