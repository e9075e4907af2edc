/*
 * Lets the user describe a problem, choose a chat to attach and submit both with a screenshot. The
 * error report store outlives the form: it supplies the initial text and chat, and takes them back
 * when the form is left unfinished. Submitting replaces the fields with a status text in the same
 * dialog. If the dialog is closed by the time the result is there, a toast shows it instead.
 */
import { useId, useState } from "react";
import { hostOffers, useIsStudioMode } from "../../core";
import { formatDateTime, useTranslation } from "../../i18n";
import { Button, Dialog, DialogButtons, DialogTitle, Select, TextArea } from "../../kit";
import { useNotificationQueueStore } from "../../notices";
import { useErrorReportStore } from "../../transcript";
import styles from "./BugReportForm.module.css";
import { submitBugReport } from "./submitBugReport";
import { useRecentChats } from "./useRecentChats";

/**
 * Shared by both variants that are sent. Their text for a report under way is already the success
 * message, because it stays when there is nothing more to tell.
 */
const SENT = { submit: "common:bugReport.submit", underWay: "common:bugReport.submitSuccess" } as const;
/** A report that is only saved gets no answer, so its texts don't promise one. */
const TEXTS = {
  code: { ...SENT, title: "common:bugReport.title", hint: "common:bugReport.descriptionHint" },
  studio: { ...SENT, title: "common:bugReport.studioTitle", hint: "common:bugReport.studioNotice" },
  saved: {
    title: "common:bugReport.local.title",
    hint: "common:bugReport.local.hint",
    submit: "common:bugReport.local.save",
    underWay: "common:bugReport.local.saving",
  },
} as const;

/**
 * Either the fields are shown, or the text that has taken their place. There is no way back to
 * "writing" while the form is mounted.
 */
type Progress = "writing" | { text: string };

/** Puts the cursor behind a text that was begun earlier. */
const startAtEnd = (field: HTMLTextAreaElement | null): void =>
  field?.setSelectionRange(field.value.length, field.value.length);

/**
 * `startAtEnd` is defined outside the component so that the ref stays the same function. An inline
 * one would run after each render and move the cursor to the end with every keystroke.
 */
export function BugReportForm({ projectPath }: { projectPath: string }) {
  const { t } = useTranslation();
  const titleId = useId();
  const isStudio = useIsStudioMode();
  // What the host offers counts first: without "reports", studio mode gets the texts for a saved
  // report too.
  const texts = hostOffers("reports") ? TEXTS[isStudio ? "studio" : "code"] : TEXTS.saved;
  const report = useErrorReportStore();
  const recentChats = useRecentChats(projectPath);
  // The store's value is used only on mount. Later changes to it don't overwrite what the user
  // types.
  const [description, setDescription] = useState(report.failedDescription ?? "");
  const [attachesChat, setAttachesChat] = useState(true);
  const [selectedChat, setSelectedChat] = useState(report.failedChatId);
  const [progress, setProgress] = useState<Progress>("writing");

  // Falls back to the first recent chat when nothing is selected or the selected chat is no longer
  // listed. With chats a and b, a selection of b gives b, and an unknown id gives a.
  const chosenChat = recentChats.find(({ id }) => id === selectedChat) ?? recentChats[0];
  // A chat that the report was opened for wins over the selection, and the list to choose from is
  // then hidden. Without either, this is undefined and the checkbox is disabled.
  const attached = report.targetChatId ?? chosenChat?.id;

  /** Keeps the text for the next time, since Escape or a click beside the dialog may be a slip. */
  const leave = () => {
    // Once submitted, the text is no longer a draft, so closing the dialog then doesn't stash it.
    if (progress === "writing") report.stashFailedReport(description, selectedChat);
    report.close();
  };
  // Cancelling is a deliberate choice, so unlike `leave` it also removes a text stashed earlier.
  const discard = () => {
    report.clearFailedReport();
    report.close();
  };
  const submit = async () => {
    // Set before the request, which removes the form at once and so prevents a second submit.
    setProgress({ text: t(texts.underWay) });
    const { savedIn, failure } = await submitBugReport({
      description,
      chatId: (attachesChat && attached) || null,
      projectPath,
      screenshot: report.screenshotBase64,
    });
    // A saved report names its folder, and otherwise the failure is shown if there is one.
    const text = savedIn ? t("common:bugReport.local.saved", { folder: savedIn }) : failure;
    // With neither a folder nor a failure, the text set before the request remains as the outcome.
    if (!text) return;
    // Reads the store anew, because `report` is still the state from the render in which the
    // submit began and would count as open even after the user closed the dialog.
    if (useErrorReportStore.getState().isOpen) return setProgress({ text });
    const { showTransientToast } = useNotificationQueueStore.getState();
    showTransientToast(failure ? t("common:bugReport.deliveryFailed") : text, "info");
  };

  return (
    <Dialog onCancel={leave} aria-labelledby={titleId}>
      <DialogTitle id={titleId}>{t(texts.title)}</DialogTitle>
      {progress !== "writing" ? (
        <>
          <p role="status" className={styles.outcome}>
            {progress.text}
          </p>
          <DialogButtons>
            <Button variant="primary" autoFocus onClick={report.close}>
              {t("common:buttons.close")}
            </Button>
          </DialogButtons>
        </>
      ) : (
        <form
          onSubmit={(event) => {
            // Without this the browser would submit the form itself and load the page again.
            event.preventDefault();
            void submit();
          }}
        >
          <TextArea
            ref={startAtEnd}
            autoFocus
            aria-label={t("common:bugReport.descriptionPlaceholder")}
            placeholder={t("common:bugReport.descriptionPlaceholder")}
            className={styles.description}
            value={description}
            onChange={(event) => setDescription(event.target.value)}
          />
          <p className={styles.hint}>{t(texts.hint)}</p>
          {!isStudio && (
            <label className={styles.attach}>
              <input
                type="checkbox"
                checked={attachesChat && attached !== undefined}
                disabled={attached === undefined}
                onChange={(event) => setAttachesChat(event.target.checked)}
              />
              {t("common:bugReport.attachChat")}
            </label>
          )}
          {!isStudio && !attached && <p className={styles.hint}>{t("common:bugReport.noRecentChats")}</p>}
          {!isStudio && !report.targetChatId && attached && (
            <Select
              aria-label={t("common:bugReport.attachChat")}
              className={styles.chats}
              disabled={!attachesChat}
              value={attached}
              onChange={(event) => setSelectedChat(event.target.value)}
            >
              {recentChats.map(({ id, title, updatedAt }) => (
                <option key={id} value={id}>
                  {`${title} (${formatDateTime(new Date(updatedAt))})`}
                </option>
              ))}
            </Select>
          )}
          <DialogButtons>
            <Button onClick={discard}>{t("common:buttons.cancel")}</Button>
            <Button variant="primary" type="submit">
              {t(texts.submit)}
            </Button>
          </DialogButtons>
        </form>
      )}
    </Dialog>
  );
}
