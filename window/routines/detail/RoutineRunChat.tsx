/*
 * Shows the stored chat of one routine run in a read-only dialog. useWatchedChat loads the chat
 * and polls it while the run is live. Its reading is null until the first load, then tells whether
 * the chat is empty or why loading failed. The transcript and the footer button both depend on
 * that reading. The button closes the dialog, switches the window to the run's project and tries
 * to reopen the chat there as a tab.
 */
import { type RoutineRun, readRunConfigSnapshot } from "../../../contract";
import { getChatRegistryStore, getCurrentTabStoreActions, isSameProjectPath } from "../../chat";
import { getProjectStoreState, sleep, useCurrentProjectPath } from "../../core";
import { Trans, useTranslation } from "../../i18n";
import { Button, Chip, CloseIcon, Dialog, EyeIcon, IconButton, Loading, Muted } from "../../kit";
import {
  ChatIdProvider,
  ChatMessages,
  OffersRunContext,
  ReadOnlyTranscriptContext,
  ShownProjectContext,
} from "../../transcript";
import { Cut, InfoLine } from "../parts/parts";
import { RunStatusPill } from "../parts/RunStatusPill";
import { projectDisplayName } from "../texts/labels";
import { isRunning } from "./kicks";
import styles from "./RoutineRunChat.module.css";
import { isChatOpenAsTab, type Reading, useWatchedChat } from "./useWatchedChat";

interface RoutineRunChatProps {
  run: RoutineRun;
  chatId: string;
  projectPath: string;
  onClose(): void;
}

/**
 * The first attempt waits 50 ms and the other 39 wait 500 ms, so the loop sleeps for at most about
 * 19.5 seconds.
 */
const OPEN_ATTEMPTS = 40;

/** Retries, because the project's tabs aren't available right after the switch. */
async function openInProject(projectPath: string, chatId: string): Promise<void> {
  getProjectStoreState()?.setCurrentPath(projectPath);
  // The condition is checked again before each attempt, so the loop ends as soon as reopenChat has
  // made the chat a tab.
  for (let attempt = 0; attempt < OPEN_ATTEMPTS && !isChatOpenAsTab(chatId); attempt++) {
    await sleep(attempt === 0 ? 50 : 500);
    // Fetched anew on each attempt, because the current tab store may change with the project.
    // Reopening has to wait until the store has restored its tabs and is on the run's project;
    // before that, the chat could end up among another project's tabs.
    const tabs = getCurrentTabStoreActions()?.getState();
    if (tabs?.tabsRestored && isSameProjectPath(tabs.currentPath, projectPath))
      await getChatRegistryStore(projectPath).getState().reopenChat(chatId);
  }
}

/** Shows the chat of a run read-only, even if the window shows another project. */
export function RoutineRunChat({ run, chatId, projectPath, onClose }: RoutineRunChatProps) {
  const { t } = useTranslation();
  const currentPath = useCurrentProjectPath();
  // While the run is live, the chat is polled and can't be opened in its project. Once the status
  // changes, the effect in useWatchedChat runs again and reads the chat without a timer.
  const isLive = isRunning(run);
  const reading = useWatchedChat(projectPath, chatId, isLive);
  // The chat may be gone, because a worktree is removed together with its chats.
  const canOpen = !isLive && reading?.error === undefined && reading?.isEmpty === false;
  // Branch and worktree come from the configuration recorded with the run, not from the routine's
  // present settings.
  const { target_branch: branch, use_worktree } = readRunConfigSnapshot(run);
  const project = use_worktree ? t("routines:runChat.isolatedWorktree") : projectDisplayName(projectPath);
  // Together with the next lines this builds the end of a translation key. A run on a branch in
  // another project than the shown one gives "diffProjectOnBranchWithCurrent"; if the window shows
  // no project, it is "diffProjectOnBranch". Each combination needs its own text under
  // routines:runChat.banner.
  const onBranch = branch ? "OnBranch" : "";
  const place = isSameProjectPath(projectPath, currentPath)
    ? (`sameProject${onBranch}` as const)
    : (`diffProject${onBranch}${currentPath ? "WithCurrent" : ""}` as const);

  return (
    <Dialog
      onCancel={onClose}
      aria-label={run.label}
      className={styles.panel}
      data-testid="routine-run-viewer"
    >
      <header className={styles.header}>
        <h2>
          <Cut>{run.label}</Cut>
        </h2>
        <RunStatusPill status={run.status} showLabel testId="routine-run-viewer-status" />
        <Chip icon={EyeIcon}>{t("routines:runChat.readOnly")}</Chip>
        <div className={styles.close}>
          <IconButton
            icon={CloseIcon}
            label={t("routines:runChat.close")}
            data-testid="routine-run-viewer-close"
            onClick={onClose}
          />
        </div>
      </header>
      <div className={styles.banner}>
        <InfoLine>
          <Trans
            i18nKey={`routines:runChat.banner.${place}`}
            values={{ project, branch, current: projectDisplayName(currentPath) }}
            components={{ b: <b /> }}
          />
          {t(isLive ? "routines:runChat.banner.liveTail" : "routines:runChat.banner.staticTail")}
        </InfoLine>
      </div>
      <div className={styles.body}>
        <Transcript projectPath={projectPath} chatId={chatId} isLive={isLive} reading={reading} />
      </div>
      <footer className={styles.footer}>
        <Button
          variant="primary"
          data-testid="routine-run-viewer-open-in-project"
          disabled={!canOpen}
          onClick={() => {
            // openInProject can go on after the dialog has closed, because it uses only its
            // arguments and the stores. On unmounting, useWatchedChat drops the messages it
            // loaded, unless the chat is a tab by then.
            onClose();
            void openInProject(projectPath, chatId);
          }}
        >
          {t("routines:runChat.openInProject", { project })}
        </Button>
        <Muted>{t(isLive ? "routines:runChat.footerNoteLive" : "routines:runChat.footerNoteStatic")}</Muted>
      </footer>
    </Dialog>
  );
}

/**
 * Picks what the dialog's body shows: a loading notice, a notice that the chat is unavailable or
 * failed to load, or the messages.
 */
function Transcript({
  projectPath,
  chatId,
  isLive,
  reading,
}: {
  projectPath: string;
  chatId: string;
  isLive: boolean;
  reading: Reading;
}) {
  const { t } = useTranslation();
  if (!reading)
    return (
      <div className={styles.notice}>
        <Loading>{t("routines:runChat.loadingTranscript")}</Loading>
      </div>
    );
  // An empty chat counts as gone only when the run is over. A live run may not have written its
  // first message yet, so its empty transcript is shown and fills up with the next polls.
  const isGone = reading.error === undefined && reading.isEmpty && !isLive;
  if (isGone || reading.error !== undefined)
    return (
      <div className={styles.notice}>
        <Muted>
          {t(isGone ? "routines:runChat.transcriptUnavailable" : "routines:runChat.loadError", {
            error: reading.error,
          })}
        </Muted>
      </div>
    );
  // ChatMessages gets no messages as props; the provider tells it the chat, whose messages
  // useWatchedChat has put in the chat store. The project is passed on as well, because the window
  // may be showing a different one.
  return (
    <ChatIdProvider chatId={chatId} paneId="routine-run">
      <ReadOnlyTranscriptContext value={true}>
        <OffersRunContext value={false}>
          <ShownProjectContext value={projectPath}>
            <ChatMessages />
          </ShownProjectContext>
        </OffersRunContext>
      </ReadOnlyTranscriptContext>
    </ChatIdProvider>
  );
}
