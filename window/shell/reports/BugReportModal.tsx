import { useId, useState } from "react";
import { useIsStudioMode } from "../../core";
import { useTranslation } from "../../i18n";
import { Button, ModalButtons, ModalContent, ModalPortal, ModalTitle } from "../../kit";
import { useNotificationQueueStore } from "../../notices";
import { useErrorReportStore } from "../../transcript";
import styles from "./BugReportModal.module.css";
import { submitBugReport } from "./submitBugReport";
import { useRecentChats } from "./useRecentChats";

/** Where the user tells about a problem. */
export function BugReportModal({ projectPath }: { projectPath: string }) {
  const isOpen = useErrorReportStore((state) => state.isOpen);
  return isOpen && <BugReportForm projectPath={projectPath} />;
}

type Progress = "writing" | "sent" | { failure: string };

function BugReportForm({ projectPath }: { projectPath: string }) {
  const { t } = useTranslation();
  const titleId = useId();
  const isStudio = useIsStudioMode();
  const report = useErrorReportStore();
  const recentChats = useRecentChats(projectPath);
  const [description, setDescription] = useState(report.failedDescription ?? "");
  const [attachesChat, setAttachesChat] = useState(true);
  const [selectedChat, setSelectedChat] = useState(report.failedChatId);
  const [progress, setProgress] = useState<Progress>("writing");

  const chosenChat = recentChats.find(({ id }) => id === selectedChat) ?? recentChats[0];
  const offersChats = !isStudio && !report.targetChatId;

  const submit = async () => {
    const chatId = report.targetChatId ?? (attachesChat || !offersChats ? chosenChat?.id : undefined);
    setProgress("sent");
    const failure = await submitBugReport({
      description,
      chatId: chatId ?? null,
      projectPath,
      screenshot: report.screenshotBase64,
    });
    if (!failure) return;
    if (useErrorReportStore.getState().isOpen) setProgress({ failure });
    else
      useNotificationQueueStore.getState().showTransientToast(t("common:bugReport.deliveryFailed"), "info");
  };

  return (
    <ModalPortal onCancel={report.close}>
      <ModalContent aria-labelledby={titleId} className={styles.box}>
        <ModalTitle id={titleId}>
          {isStudio ? t("common:bugReport.studioTitle") : t("common:bugReport.title")}
        </ModalTitle>
        {progress !== "writing" ? (
          <>
            <p role="status" className={styles.outcome}>
              {progress === "sent" ? t("common:bugReport.submitSuccess") : progress.failure}
            </p>
            <ModalButtons>
              <Button variant="primary" autoFocus onClick={report.close}>
                {t("common:buttons.close")}
              </Button>
            </ModalButtons>
          </>
        ) : (
          <form
            onSubmit={(event) => {
              event.preventDefault();
              void submit();
            }}
          >
            <textarea
              // biome-ignore lint/a11y/noAutofocus: the dialog was opened to write here
              autoFocus
              aria-label={t("common:bugReport.descriptionPlaceholder")}
              placeholder={t("common:bugReport.descriptionPlaceholder")}
              className={styles.description}
              value={description}
              onChange={(event) => setDescription(event.target.value)}
            />
            <p className={styles.hint}>
              {isStudio ? t("common:bugReport.studioNotice") : t("common:bugReport.descriptionHint")}
            </p>
            {offersChats && (
              <>
                <label className={styles.attach}>
                  <input
                    type="checkbox"
                    checked={attachesChat && recentChats.length > 0}
                    disabled={recentChats.length === 0}
                    onChange={(event) => setAttachesChat(event.target.checked)}
                  />
                  {t("common:bugReport.attachChat")}
                </label>
                {recentChats.length === 0 ? (
                  <p className={styles.hint}>{t("common:bugReport.noRecentChats")}</p>
                ) : (
                  <select
                    aria-label={t("common:bugReport.attachChat")}
                    className={styles.chats}
                    disabled={!attachesChat}
                    value={chosenChat?.id}
                    onChange={(event) => setSelectedChat(event.target.value)}
                  >
                    {recentChats.map(({ id, title, updatedAt }) => (
                      <option key={id} value={id}>
                        {`${title} (${new Date(updatedAt).toLocaleString()})`}
                      </option>
                    ))}
                  </select>
                )}
              </>
            )}
            <ModalButtons>
              <Button onClick={report.close}>{t("common:buttons.cancel")}</Button>
              <Button variant="primary" type="submit">
                {t("common:bugReport.submit")}
              </Button>
            </ModalButtons>
          </form>
        )}
      </ModalContent>
    </ModalPortal>
  );
}
