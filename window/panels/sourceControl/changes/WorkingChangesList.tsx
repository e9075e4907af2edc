/*
 * Lists the working files in a staged and an unstaged section, with buttons to stage, unstage,
 * stash or discard one file or a whole section. `listItems` flattens the sections into one row
 * list, which `drawItem` renders. Most buttons call a write directly, but discarding first stores
 * the files in `targets`, which opens the confirmation. The writes don't return new rows here: the
 * list is redrawn from the store's `workingFiles`.
 */
import { useMemo, useState } from "react";
import type { GitWorkingFile } from "../../../../contract";
import { type TextKey, useTranslation } from "../../../i18n";
import {
  ArchiveIcon,
  Badge,
  type Icon,
  IconButton,
  MinusIcon,
  PlusIcon,
  passFocusOn,
  UndoIcon,
} from "../../../kit";
import { FileButton, Muted, ReadError, Row, RowActions, RowList, rowButton, StatusLetter } from "../pieces";
import { useSourceControlStore } from "../store";
import { useShowDiff } from "../useShowDiff";
import { isStagedChange, isUnstagedChange, selectionOf, statusLetterFor } from "../workingFiles";
import { discardFiles, stageFiles, stashFiles, unstageFiles } from "../writes";
import styles from "./changes.module.css";
import { DiscardConfirmModal } from "./DiscardConfirmModal";

/**
 * `run` gets all files of a section from its header, or an array of one from a file's row. Its
 * result is ignored.
 */
interface Action {
  icon: Icon;
  label: TextKey;
  run(files: GitWorkingFile[]): unknown;
}

/** One row: a section's header, or a file in it. */
type Item = { staged: boolean } & ({ files: GitWorkingFile[]; file?: undefined } | { file: GitWorkingFile });

/**
 * Staged files come first, and an empty section has no header. A file that passes both tests is
 * listed twice: with `a` staged and `b` in both states, the items are header, `a`, `b`, header,
 * `b`.
 */
function listItems(all: GitWorkingFile[]): Item[] {
  return [true, false].flatMap((staged) => {
    const files = all.filter(staged ? isStagedChange : isUnstagedChange);
    return files.length > 0 ? [{ staged, files }, ...files.map((file) => ({ staged, file }))] : [];
  });
}

/** Staging moves or removes a file's row, which loses the focus. This gives it back to the row, or to the next file. */
function keepFocusInList(button: HTMLElement): void {
  // This id must stay the same as the `testId` given to `RowList` below, or the list isn't found.
  const list = button.closest<HTMLElement>('[data-testid="scm-working-changes"]');
  const listFiles = () => [...(list?.getElementsByClassName(rowButton) ?? [])] as HTMLElement[];
  const files = listFiles();
  // A section header's button lies in no file's row, which gives -1. The focus then goes to the
  // first file.
  const own = files.findIndex((file) => file.parentElement?.contains(button));
  // The own row comes first, then those after it, then those before it from the nearest back. For
  // `a b c d` with the button in `c`, the order is `c d b a`.
  const nearest = own < 0 ? [] : [...files.slice(own), ...files.slice(0, own).reverse()];
  // Passed as a function so that the rows are checked when it is called, not now. `isConnected`
  // skips rows that have been removed by then, and the list is read afresh if none of the old ones
  // is left.
  passFocusOn(list, () => nearest.find((file) => file.isConnected) ?? listFiles()[0]);
}

export function WorkingChangesList() {
  const { t } = useTranslation();
  // Without a list the text says that files are loading; an empty list says that there are no
  // changes.
  const files = useSourceControlStore((state) => state.workingFiles);
  const error = useSourceControlStore((state) => state.workingError);
  const selection = useSourceControlStore((state) => state.selection);
  const isBusy = useSourceControlStore((state) => state.busy !== null);
  const items = useMemo(() => listItems(files ?? []), [files]);
  const showDiff = useShowDiff();
  // The files the discard question is about. The dialog is open exactly while this is set.
  const [targets, setTargets] = useState<GitWorkingFile[]>();

  const stage: Action = { icon: PlusIcon, label: "common:sourceControl.stage", run: stageFiles };
  const unstage: Action = { icon: MinusIcon, label: "common:sourceControl.unstage", run: unstageFiles };
  // Only opens the question. The files are discarded when the dialog is confirmed.
  const discard: Action = { icon: UndoIcon, label: "common:sourceControl.discard", run: setTargets };
  const stashAll: Action = { icon: ArchiveIcon, label: "common:sourceControl.stashAll", run: stashFiles };
  const discardAll: Action = { ...discard, label: "common:sourceControl.discardAll" };

  // The suffix adds the file's path to the accessible label, so that equal buttons in different
  // rows can be told apart. The tooltip leaves it out.
  const buttons = (actions: Action[], of: GitWorkingFile[], suffix = "") => (
    <RowActions>
      {actions.map(({ icon, label, run }) => (
        <IconButton
          key={label}
          icon={icon}
          iconSize={14}
          label={t(label) + suffix}
          tooltip={{ content: t(label) }}
          disabled={isBusy}
          onClick={({ currentTarget }) => {
            // Must come before the action, while the button's row is still in the list and its
            // neighbours can be recorded.
            keepFocusInList(currentTarget);
            run(of);
          }}
        />
      ))}
    </RowActions>
  );

  function drawItem(item: Item) {
    const { staged, file } = item;
    if (!file)
      return (
        <Row data-testid={staged ? "scm-staged-header" : "scm-changes-header"}>
          <h3 className={styles.title}>
            {t(staged ? "common:sourceControl.stagedChanges" : "common:sourceControl.changes")}
          </h3>
          {buttons(staged ? [unstage] : [stashAll, discardAll, stage], item.files)}
          <Badge>{item.files.length}</Badge>
        </Row>
      );
    // The section is compared as well, because one path can have a row in both.
    const isSelected =
      selection?.kind === "working" && selection.path === file.path && selection.staged === staged;
    return (
      <Row data-selected={isSelected || undefined}>
        <FileButton
          path={file.path}
          origPath={file.origPath}
          onSelect={() => showDiff(selectionOf(file, staged))}
        />
        {buttons(staged ? [unstage] : [discard, stage], [file], `: ${file.path}`)}
        <StatusLetter letter={statusLetterFor(file, staged)} />
      </Row>
    );
  }

  // Makes a handler that closes the dialog and then passes the files to `write`, or just closes it
  // when there is none. `targets` is the value from this render, so clearing the state first
  // doesn't lose the files.
  const settle = (write?: Action["run"]) => () => {
    setTargets(undefined);
    if (targets) write?.(targets);
  };

  if (error) return <ReadError error={error} />;
  // Row keys join section and path, so a file in both sections gets two distinct keys, such as
  // `true:a.ts` and `false:a.ts`. A header's key ends after the colon.
  return (
    <>
      {items.length === 0 ? (
        <Muted>{t(files ? "common:sourceControl.noChanges" : "common:sourceControl.loading")}</Muted>
      ) : (
        <div className={styles.list}>
          <RowList
            items={items}
            keyOf={({ staged, file }) => `${staged}:${file?.path ?? ""}`}
            testId="scm-working-changes"
          >
            {drawItem}
          </RowList>
        </div>
      )}
      {targets && (
        <DiscardConfirmModal
          targets={targets}
          onCancel={settle()}
          onConfirm={settle(discardFiles)}
          onStashInstead={settle(stashFiles)}
        />
      )}
    </>
  );
}
