/*
 * Shows one run from the list it is given: state, times, project, branch, changed files and
 * result. The caller owns the selection; `Pager` reports a choice through `onSelectRun`, and the
 * new run comes back as a prop. The card itself keeps two things: the cache of final texts it
 * hands to `LastRunResult`, and the id of the run open in the viewer. Opening a run's chat goes
 * one of two ways: a finished run of the window's own project becomes a tab through `reopenAsTab`,
 * and any other run opens in `RoutineRunChat`.
 */
import { useState } from "react";
import { type RoutineRun, readRunConfigSnapshot } from "../../../contract";
import { chatStore, getChatRegistryStore, isSameProjectPath } from "../../chat";
import { useCurrentProjectPath } from "../../core";
import { useUndecidedFiles } from "../../edits";
import { toShownPath } from "../../files";
import { useTranslation } from "../../i18n";
import {
  BranchIcon,
  Button,
  ChevronLeftIcon,
  ChevronRightIcon,
  Chip,
  FolderIcon,
  IconButton,
  Muted,
  Row,
  StopIcon,
} from "../../kit";
import { useNotificationQueueStore } from "../../notices";
import { Card } from "../parts/parts";
import { RunStatusPill } from "../parts/RunStatusPill";
import { useRoutinesStore } from "../stores/routinesStore";
import { projectDisplayName } from "../texts/labels";
import { formatFullDateTime, formatRunTimes } from "../texts/times";
import styles from "./detail.module.css";
import { isRunning } from "./kicks";
import { LastRunResult, type ResultCache } from "./LastRunResult";
import { RoutineRunChat } from "./RoutineRunChat";

interface LastRunCardProps {
  /** newest first */
  runs: RoutineRun[];
  /**
   * Must be an element of `runs` itself, not a copy, because `indexOf` finds its position by
   * identity. With a copy the index would be -1 and the pager would count wrongly.
   */
  run: RoutineRun;
  now: number;
  /** null selects the latest run */
  onSelectRun(runId: string | null): void;
}

/** One run of a routine, and what it produced. */
export function LastRunCard({ runs, run, now, onSelectRun }: LastRunCardProps) {
  const { t } = useTranslation();
  const currentPath = useCurrentProjectPath();
  // Kept in state so that the same map lives as long as the card. `LastRunResult` is mounted anew
  // for each run and finds earlier texts here. Writing to the map doesn't render anything.
  const [cache] = useState<ResultCache>(() => new Map());
  // The run whose chat is open in `RoutineRunChat`. It stays open when a newer run starts.
  const [viewedId, setViewedId] = useState<string | null>(null);
  // Looked up again on every render, so the viewer gets the run's current data. If the run drops
  // out of the list, nothing is found and the viewer disappears.
  const viewed = runs.find(({ id }) => id === viewedId);
  // A run without a target project of its own counts as belonging to the window's current project.
  const projectOf = (one: RoutineRun) => readRunConfigSnapshot(one).target_project ?? currentPath;
  const { status, started_at, chat_session_id: chatId } = run;
  const project = projectOf(run);
  // A run of `/a` seen from a window on `/b` opens in the viewer, and so does a run that is still
  // going, even in the window's own project.
  const opensAsTab = !isRunning(run) && isSameProjectPath(project, currentPath);
  const openTitle = opensAsTab ? "reopenTab" : "viewer";
  // The default applies only if the snapshot has no `project` at all. A null there stays null and
  // hides the folder chip.
  const { use_worktree, target_branch: branch, project: origin = project } = readRunConfigSnapshot(run);

  async function open() {
    if (!chatId || !project) return;
    if (!opensAsTab) return setViewedId(run.id);
    // Both paths name the same project at this point. The window's own form goes first as the key
    // for the chat registry.
    if (!(await reopenAsTab(currentPath ?? project, chatId)))
      useNotificationQueueStore.getState().showTransientError(t("routines:lastRun.chatNotFound"));
  }

  // The key on `LastRunResult` gives each run a fresh component. Without it, the text of the
  // previous run would stay in its state after paging. Changed files wait until the run has ended.
  return (
    <Card data-testid="routine-last-run-card">
      <Row>
        <RunStatusPill status={status} showLabel dot={isRunning(run) ? "still" : undefined} />
        <Muted title={formatFullDateTime(started_at)}>{formatRunTimes(run, now)}</Muted>
        {origin && (
          <Chip icon={FolderIcon} title={origin}>
            {projectDisplayName(origin)}
          </Chip>
        )}
        {use_worktree && branch && (
          <Chip icon={BranchIcon} title={t("routines:list.branchTitle", { branch })}>
            {branch}
          </Chip>
        )}
        <Row className={styles.end}>
          {runs.length > 1 && <Pager runs={runs} index={runs.indexOf(run)} onSelectRun={onSelectRun} />}
          {isRunning(run) && <StopButton run={run} />}
          <Button
            data-testid="routine-last-run-open"
            disabled={!chatId}
            title={t(`routines:lastRun.openTitle.${chatId ? openTitle : "noChat"}`)}
            onClick={open}
          >
            {t("routines:lastRun.openFullRun")}
          </Button>
        </Row>
      </Row>
      {chatId && !isRunning(run) && <ChangedFiles chatId={chatId} project={project} />}
      <div className={styles.surface}>
        <LastRunResult key={run.id} run={run} projectPath={project} cache={cache} />
      </div>
      {viewed?.chat_session_id && (
        <RoutineRunChat
          run={viewed}
          chatId={viewed.chat_session_id}
          projectPath={projectOf(viewed) ?? ""}
          onClose={() => setViewedId(null)}
        />
      )}
    </Card>
  );
}

/** Names the files that the run has changed and that the user hasn't reviewed yet. */
function ChangedFiles({ chatId, project }: { chatId: string; project: string | null }) {
  const { t } = useTranslation();
  // Paths are shortened relative to the project. With no such files, the component returns false,
  // which renders nothing.
  const files = useUndecidedFiles(chatId).map(({ filePath }) => toShownPath(project ?? "", filePath));
  return files.length > 0 && <Muted>{t("routines:lastRun.changedFiles", { files: files.join(", ") })}</Muted>;
}

/**
 * Resolves to whether the chat could be reopened. The reload comes first and is awaited, so the
 * tab opens on the reloaded messages. A failed reload is swallowed, and reopening goes ahead with
 * the copy at hand. A chat that is still generating isn't reloaded.
 */
async function reopenAsTab(project: string, chatId: string): Promise<boolean> {
  const { _messagesBySession, getChatStateBySession, _restoreChatMessages } = chatStore.getState();
  // Reloads the chat, because this window may hold an incomplete copy from the middle of the run.
  if (_messagesBySession.get(chatId)?.length && !getChatStateBySession(chatId)?.isGenerating)
    await _restoreChatMessages(chatId).catch(() => {});
  return getChatRegistryStore(project).getState().reopenChat(chatId);
}

function StopButton({ run }: { run: RoutineRun }) {
  const { t } = useTranslation();
  const [isStopping, setStopping] = useState(false);

  // Stays busy until the runs have been reloaded, not just until the stop request returns.
  // Otherwise the button would offer to stop the same run again while the list still shows it as
  // running.
  async function stop() {
    const { stopRun, loadRuns } = useRoutinesStore.getState();
    const routineId = run.routine_id ?? undefined;
    setStopping(true);
    await stopRun(run.id, routineId);
    await loadRuns(routineId);
    setStopping(false);
  }

  return (
    <Button
      data-testid="routine-last-run-stop"
      title={t("routines:lastRun.stopTitle")}
      busy={isStopping}
      onClick={stop}
    >
      {!isStopping && <StopIcon size={12} />}
      {t(isStopping ? "routines:lastRun.stopping" : "routines:lastRun.stop")}
    </Button>
  );
}

/**
 * Index 0 is the newest run, so going older raises the index. The position counts from the oldest:
 * of 5 runs, index 0 shows 5 / 5 and index 4 shows 1 / 5.
 */
function Pager({
  runs,
  index,
  onSelectRun,
}: Pick<LastRunCardProps, "runs" | "onSelectRun"> & { index: number }) {
  const { t } = useTranslation();
  // Stepping newer from index 3 selects `runs[2]`, but from index 1 it passes null instead of the
  // id of the newest run. The card then follows the latest run rather than sticking to this one.
  // The disabled states at both ends keep the lookups inside the list.
  return (
    <>
      {index > 0 && (
        <Button
          variant="quiet"
          data-testid="routine-last-run-go-recent"
          title={t("routines:lastRun.latestTitle")}
          onClick={() => onSelectRun(null)}
        >
          {t("routines:lastRun.latest")}
        </Button>
      )}
      <IconButton
        icon={ChevronLeftIcon}
        label={t("routines:lastRun.olderRun")}
        data-testid="routine-last-run-older"
        disabled={index === runs.length - 1}
        onClick={() => onSelectRun(runs[index + 1].id)}
      />
      <span className={styles.position} data-testid="routine-last-run-position">
        {runs.length - index} / {runs.length}
      </span>
      <IconButton
        icon={ChevronRightIcon}
        label={t("routines:lastRun.newerRun")}
        data-testid="routine-last-run-newer"
        disabled={index === 0}
        onClick={() => onSelectRun(index > 1 ? runs[index - 1].id : null)}
      />
    </>
  );
}
