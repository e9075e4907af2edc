/*
 * Lists the commits beside their branch graph, with the files of at most one expanded commit
 * between them. Commits and files come from the store; `computeGraphRows` derives the lanes, and
 * everything is flattened into one list of items, which `RowList` draws through `drawItem`.
 * Clicking a file selects its diff, and the last row loads more commits. Whether files are
 * missing, empty or failed is told only by the text of a single substitute row.
 */
import { useMemo } from "react";
import { useShallow } from "zustand/react/shallow";
import type { GitCommit, GitCommitFile } from "../../../../contract";
import { useTranslation } from "../../../i18n";
import { readErrorText } from "../gitCalls";
import { loadMoreCommits } from "../loads";
import { ChangeCounts, FileButton, Muted, ReadError, Row, RowList, StatusLetter } from "../pieces";
import { useSourceControlStore } from "../store";
import { useShowDiff } from "../useShowDiff";
import styles from "./CommitGraph.module.css";
import { CommitRow } from "./CommitRow";
import { graphWidth, PassingLanes } from "./LaneDrawing";
import { computeGraphRows, type GraphRow } from "./lanes";

/** One row of the list. All rows have the same height, including those of the expanded commit. */
type Item =
  | { kind: "commit" | "totals" | "noFiles"; commit: GitCommit; row: GraphRow }
  | { kind: "file"; commit: GitCommit; row: GraphRow; file: GitCommitFile }
  | { kind: "more" };

/**
 * Paths are enough for file rows because only one commit is expanded at a time. The kind must be
 * part of the other keys, as the commit, totals and empty rows share the same hash.
 */
const keyOf = (item: Item) =>
  item.kind === "more"
    ? "more"
    : item.kind === "file"
      ? `file:${item.file.path}`
      : item.kind + item.commit.sha;

/**
 * A file without a count adds 0, so counts of 3, null and 4 give 7.
 */
const sum = (files: GitCommitFile[], count: "additions" | "deletions") =>
  files.reduce((total, file) => total + (file[count] ?? 0), 0);

export function CommitGraph() {
  const { t } = useTranslation();
  // The selector builds a new object at each call. `useShallow` compares its fields, so unrelated
  // changes in the store don't render the graph again.
  const { commits, commitsError, hasMoreCommits, expandedSha, files, filesError, selection, isLoading } =
    useSourceControlStore(
      useShallow(({ commits, commitsError, hasMoreCommits, expandedSha, selection, ...state }) => ({
        ...{ commits, commitsError, hasMoreCommits, expandedSha, selection },
        files: state.commitFiles[expandedSha ?? ""],
        filesError: state.commitFilesError,
        isLoading: state.loading.commits,
      })),
    );
  const showDiff = useShowDiff();
  // Lanes depend on the commits alone, so expanding a commit doesn't compute them again.
  const rows = useMemo(() => computeGraphRows(commits ?? []), [commits]);
  const width = useMemo(() => graphWidth(rows), [rows]);
  const items = useMemo(() => {
    const listed = (commits ?? []).flatMap((commit, place): Item[] => {
      // Rows and commits are matched by position, so `computeGraphRows` must return one row per
      // commit in the same order.
      const at = { commit, row: rows[place] };
      if (commit.sha !== expandedSha) return [{ kind: "commit", ...at }];
      // Files that aren't loaded and an empty list both give one substitute row, so an expanded
      // commit has at least three rows. With 4 files it has six: commit, totals and the files.
      const lines: Item[] = files?.length
        ? files.map((file) => ({ kind: "file", file, ...at }))
        : [{ kind: "noFiles", ...at }];
      return [{ kind: "commit", ...at }, { kind: "totals", ...at }, ...lines];
    });
    // The row for loading more is an item of the list, so it scrolls with the commits and comes
    // after the last one.
    return hasMoreCommits ? [...listed, { kind: "more" as const }] : listed;
  }, [commits, rows, expandedSha, files, hasMoreCommits]);

  function drawItem(item: Item) {
    if (item.kind === "more")
      return (
        <button type="button" className={styles.more} disabled={isLoading} onClick={loadMoreCommits}>
          {t(isLoading ? "common:sourceControl.loading" : "common:sourceControl.loadMore")}
        </button>
      );
    const { commit, row } = item;
    if (item.kind === "commit") return <CommitRow commit={commit} row={row} width={width} />;
    const file = item.kind === "file" ? item.file : undefined;
    // The hash is compared too, because the same path can be selected in another commit.
    const isSelected =
      file && selection?.kind === "commit" && selection.sha === commit.sha && selection.path === file.path;
    // An error comes first. Otherwise `files` tells the cases apart: undefined is still loading,
    // an empty list is a commit without files.
    const noFiles = filesError
      ? readErrorText(filesError)
      : t(files ? "common:sourceControl.noFiles" : "common:sourceControl.loading");
    // These rows lie between two commits, so they continue the lanes that leave the commit above.
    // Without them the graph would have gaps at the expanded commit.
    return (
      <Row className={styles.row} data-selected={isSelected || undefined}>
        <PassingLanes lanes={row.output} width={width} />
        {item.kind === "noFiles" && (
          <span className={styles.remark} title={noFiles}>
            {noFiles}
          </span>
        )}
        {item.kind === "totals" && (
          <>
            <span className={`${styles.remark} ${styles.totals}`}>
              {t("common:sourceControl.filesChanged")}
            </span>
            {files && (
              <ChangeCounts additions={sum(files, "additions")} deletions={sum(files, "deletions")} />
            )}
          </>
        )}
        {file && (
          <>
            <StatusLetter letter={file.status} />
            <FileButton
              path={file.path}
              origPath={file.origPath}
              onSelect={() => showDiff({ kind: "commit", sha: commit.sha, path: file.path })}
            />
            <ChangeCounts {...file} />
          </>
        )}
      </Row>
    );
  }

  if (commitsError) return <ReadError error={commitsError} />;
  // `commits` is still null before the first load, which separates loading from a history without
  // commits.
  if (items.length === 0)
    return <Muted>{t(commits ? "common:sourceControl.noCommits" : "common:sourceControl.loading")}</Muted>;
  return (
    <RowList items={items} keyOf={keyOf} testId="scm-commit-graph">
      {drawItem}
    </RowList>
  );
}
