/*
 * Renders the commit form of the source control panel: the message field, the main action button
 * with its menu, the branch line and the notices. Each render condenses the store's repository
 * state into one `situation` object, from which `pickPrimaryCommitAction` selects the main button
 * and `isActionEnabled` decides what can be clicked. The chosen action is looked up in `ACTIONS`
 * and runs a write, whose progress comes back through `selectWriting` and changes the labels and
 * locks. The hints are computed once and reused as tooltips, menu details and the text beside the
 * upstream branch.
 */
import { type KeyboardEvent, useEffect, useState } from "react";
import { resolveEffectiveMainPreset } from "../../../catalogue";
import { useUnsavedFiles } from "../../../chat";
import { useGlobalStore } from "../../../core";
import { isPathInside, pathBaseName, pathSep } from "../../../files";
import { useTranslation } from "../../../i18n";
import { Button, ChevronDownIcon, CloseIcon, IconButton, Menu, SparkleIcon, StopIcon } from "../../../kit";
import { useMainModelPresetOrDefault } from "../../../models";
import { setCommitMessage } from "../messageDrafts";
import { EndOfText } from "../pieces";
import { getWorkingRoot, selectWriting, useSourceControlStore, type WriteKind } from "../store";
import { isStagedChange, isUnstagedChange, pathsOf } from "../workingFiles";
import { commit, pull, push, stageFiles, stopWriting, suggestCommitMessage } from "../writes";
import styles from "./CommitBox.module.css";
import { type CommitAction, isActionEnabled, pickPrimaryCommitAction } from "./commitActions";

/**
 * The two commits are wrapped so that a click event can't arrive as the options of `commit`. The
 * order of the keys is also the order of the menu, which is built from `Object.keys`.
 */
const ACTIONS: Record<CommitAction, () => unknown> = {
  commit: () => commit(),
  commitAll: () => commit({ stageAll: true }),
  push,
  pull,
};

/**
 * Only these three writes rename the main button while they run. During any other write it keeps
 * the name of the primary action.
 */
const BUSY_LABELS = {
  commit: "common:sourceControl.committing",
  push: "common:sourceControl.pushing",
  pull: "common:sourceControl.pulling",
} as const;

/**
 * How many of the files that a commit leaves out are named. For git, a renamed file is a deleted and a new one, so one of
 * them may be needed by the rest of the commit.
 */
const MOST_NAMED = 5;

/** Most git commands finish sooner, so the stop button would only flicker. */
const STOPPABLE_AFTER_MS = 500;

/**
 * Becomes true once the same write has run for `STOPPABLE_AFTER_MS`, which swaps the menu button
 * for the stop button.
 */
function useIsLongWrite(writing: WriteKind | null): boolean {
  const [isLong, setLong] = useState(false);
  useEffect(() => {
    // Each change of write starts a new wait. Without this, a push directly after a long commit
    // would show the stop button at once.
    setLong(false);
    // A running suggestion never counts as long, so this component shows no stop button for it.
    if (!writing || writing === "suggest") return;
    // The third argument is handed to the callback, so this calls `setLong(true)`.
    const timer = setTimeout(setLong, STOPPABLE_AFTER_MS, true);
    // A write that ends after 300 ms clears its timer here, so the stop button never appears for
    // it.
    return () => clearTimeout(timer);
  }, [writing]);
  return isLong;
}

export function CommitBox() {
  const { t } = useTranslation();
  const { repo, workingFiles, commitMessage, writeNotice } = useSourceControlStore();
  // Before the files are loaded this is an empty list, so no hint about files left out can appear.
  const unstaged = workingFiles?.filter(isUnstagedChange) ?? [];
  const writing = useSourceControlStore(selectWriting);
  const isLongWrite = useIsLongWrite(writing);
  const { mainModelPreset } = useMainModelPresetOrDefault();
  // The rectangle is also the menu's open state: undefined means closed.
  const [anchorRect, setAnchorRect] = useState<DOMRect>();
  // Without a repository both counts are 0, so neither push nor pull becomes the primary action
  // because of them.
  const { ahead = 0, behind = 0, upstream, inProgressOperation: operation } = repo ?? {};
  // A message of only spaces or line breaks counts as no message.
  const situation = {
    hasMessage: commitMessage.trim() !== "",
    hasStaged: workingFiles?.some(isStagedChange) ?? false,
    hasUnstaged: unstaged.length > 0,
    hasTracked: workingFiles?.some(({ kind }) => kind !== "untracked") ?? false,
    ahead,
    behind,
  };
  const primary = pickPrimaryCommitAction(situation);
  // Both a running write and an unfinished git operation block new actions. The stop button isn't
  // bound to this, as it is needed exactly while a write runs.
  const isLocked = Boolean(writing || operation);
  // A commit of all changes takes only tracked files, as in git itself, also if they were renamed in the file tree.
  const newFiles = unstaged.filter(({ kind, origPath }) => kind === "untracked" && !origPath);
  // If something tracked has changed, a commit of all changes is possible and the hint counts the
  // new files it skips. If not, such a commit would have nothing to take, so the text is the one
  // for that error.
  const newFilesHint = situation.hasTracked
    ? t("common:sourceControl.newFilesLeftOut", { count: newFiles.length })
    : t("common:sourceControl.error.ONLY_NEW_FILES");
  // A command such as `git mv` may have staged something without the user's knowledge. Then only that is committed.
  const leftOut = pathsOf(situation.hasStaged ? unstaged : newFiles);
  // Example: with 1 staged and 3 unstaged files, the hint speaks of the unstaged ones. With
  // nothing staged, 3 edited and 2 new files, it speaks of the 2 new ones.
  const leftOutHint = situation.hasStaged
    ? t("common:sourceControl.unstagedLeftOut", { count: leftOut.length })
    : newFilesHint;
  // Edits that aren't saved aren't on disk, so git can't see them. Files outside the working root
  // are dropped, because this commit doesn't concern them.
  const unsaved = [...useUnsavedFiles()].filter((path) => isPathInside(path, getWorkingRoot(), pathSep));
  // An undefined hint makes the main button fall back to its label as tooltip and hides the
  // matching count beside the upstream branch.
  const hints: Partial<Record<CommitAction, string>> = {
    commitAll: newFiles.length > 0 ? newFilesHint : t("common:sourceControl.commitAllHint"),
    push: ahead > 0 ? t("common:sourceControl.outgoing", { count: ahead }) : undefined,
    pull: behind > 0 ? t("common:sourceControl.incoming", { count: behind }) : undefined,
  };

  const label = t(
    writing === "commit" || writing === "push" || writing === "pull"
      ? BUSY_LABELS[writing]
      : `common:sourceControl.${primary}`,
  );

  // Commits on Ctrl+Enter or Cmd+Enter. Enter alone returns early and still inserts a line break.
  const commitByKey = (event: KeyboardEvent) => {
    if (event.key !== "Enter" || !(event.ctrlKey || event.metaKey)) return;
    event.preventDefault();
    event.stopPropagation();
    // The button's `disabled` state doesn't cover the keyboard, so lock and message are tested
    // again here. Staged changes take precedence: with 1 staged and 2 edited files, the shortcut
    // commits just the staged one.
    if (!isLocked && isActionEnabled("commitAll", situation))
      ACTIONS[situation.hasStaged ? "commit" : "commitAll"]();
  };
  const suggest = () => {
    // Providers and key states are read at the time of the click, so changes to them don't render
    // this component again.
    const { providers, apiKeyValidationStatus } = useGlobalStore.getState();
    void suggestCommitMessage(
      resolveEffectiveMainPreset(mainModelPreset, providers, apiKeyValidationStatus).effectivePreset,
    );
  };

  // The message stays editable during a write, as only an unfinished operation disables the field.
  // The notices sit in a permanent `role="status"` element so that screen readers announce them
  // when they appear.
  return (
    <div className={styles.box}>
      <div className={styles.field} data-suggesting={writing === "suggest" || undefined}>
        <textarea
          value={commitMessage}
          placeholder={t("common:sourceControl.messagePlaceholder")}
          aria-label={t("common:sourceControl.messagePlaceholder")}
          disabled={Boolean(operation)}
          onChange={({ target }) => setCommitMessage(target.value)}
          onKeyDown={commitByKey}
        />
        <IconButton
          icon={SparkleIcon}
          iconSize={14}
          label={t("common:sourceControl.suggestMessage")}
          tooltip={{ wrapperStyles: { position: "absolute", top: 3, right: 3 } }}
          disabled={isLocked}
          onClick={suggest}
        />
      </div>
      <div className={styles.actions}>
        <Button
          variant="primary"
          title={hints[primary] ?? label}
          data-testid="scm-primary-action"
          disabled={isLocked || !isActionEnabled(primary, situation)}
          onClick={ACTIONS[primary]}
        >
          {label}
        </Button>
        {isLongWrite ? (
          <Button
            title={t("common:buttons.stop")}
            aria-label={t("common:buttons.stop")}
            onClick={stopWriting}
          >
            <StopIcon size={14} />
          </Button>
        ) : (
          <Button
            title={t("common:sourceControl.moreActions")}
            aria-label={t("common:sourceControl.moreActions")}
            aria-haspopup="menu"
            disabled={isLocked}
            onClick={({ currentTarget }) => setAnchorRect(currentTarget.getBoundingClientRect())}
          >
            <ChevronDownIcon size={14} />
          </Button>
        )}
      </div>
      {anchorRect && (
        <Menu
          ariaLabel={t("common:sourceControl.moreActions")}
          anchorRect={anchorRect}
          onClose={() => setAnchorRect(undefined)}
          items={(Object.keys(ACTIONS) as CommitAction[]).map((id) => ({
            id,
            label: t(`common:sourceControl.${id}`),
            trailing: hints[id],
            disabled: !isActionEnabled(id, situation),
            onSelect: ACTIONS[id],
          }))}
        />
      )}
      {upstream && (
        <div className={styles.sync}>
          <EndOfText text={upstream} />
          {hints.pull && <span>{hints.pull}</span>}
          {hints.push && <span>{hints.push}</span>}
        </div>
      )}
      <div role="status">
        {situation.hasMessage && !operation && leftOut.length > 0 && (
          <div className={styles.notice} data-tone="hint">
            <div className={styles.said}>
              <p>
                {[leftOutHint, ...leftOut.slice(0, MOST_NAMED)].join("\n")}
                {leftOut.length > MOST_NAMED && "\n…"}
              </p>
              <Button disabled={isLocked} onClick={() => stageFiles(unstaged)}>
                {t("common:sourceControl.stageAll")}
              </Button>
            </div>
          </div>
        )}
        {situation.hasMessage && !operation && unsaved.length > 0 && (
          <div className={styles.notice} data-tone="hint">
            {t("common:sourceControl.unsavedLeftOut", {
              names: unsaved.map((path) => pathBaseName(path)).join(", "),
            })}
          </div>
        )}
        {operation && (
          <div className={styles.notice} data-tone="error">
            {t("common:sourceControl.midOperation", { operation })}
          </div>
        )}
        {/* Errors are shown during a merge too, because discarding or stashing files can fail then. */}
        {writeNotice &&
          (!operation || (writeNotice.tone === "error" && writeNotice.code !== "CONFLICTS")) && (
            <div className={styles.notice} data-tone={writeNotice.tone}>
              <div className={styles.said}>
                <p>{writeNotice.text}</p>
                {writeNotice.code === "REMOTE_AHEAD" && (
                  <Button disabled={isLocked} onClick={pull}>
                    {t("common:sourceControl.pull")}
                  </Button>
                )}
              </div>
              <IconButton
                icon={CloseIcon}
                iconSize={12}
                label={t("common:sourceControl.dismiss")}
                tooltip={{ direction: "left" }}
                onClick={() => useSourceControlStore.setState({ writeNotice: null })}
              />
            </div>
          )}
      </div>
    </div>
  );
}
