/*
 * Draws one commit of the graph as a button with its lanes, subject, author and first ref, plus a
 * button that takes the commit into a new chat. Whether the row is the head or expanded is read
 * from the store, so a click changes the row only by way of `toggleCommit`.
 */
import type { GitCommit } from "../../../../contract";
import { createCommitRef, serializeCommitToken, useTabActions } from "../../../chat";
import { usePaneLayoutStore } from "../../../core";
import { useTranslation } from "../../../i18n";
import { BranchIcon, CloudIcon, IconButton, RobotIcon, TagIcon } from "../../../kit";
import { toggleCommit } from "../loads";
import { EndOfText, Row, RowActions, rowButton } from "../pieces";
import { useSourceControlStore } from "../store";
import { useShowDiff } from "../useShowDiff";
import styles from "./CommitGraph.module.css";
import { CommitRowGraph, laneColor } from "./LaneDrawing";
import { type GraphRow, parseRefDecoration } from "./lanes";

const REF_ICONS = { local: BranchIcon, remote: CloudIcon, tag: TagIcon };

export function CommitRow({ commit, row, width }: { commit: GitCommit; row: GraphRow; width: number }) {
  const { t } = useTranslation();
  const { sha, shortSha, subject, body, author, date, parents } = commit;
  // The selectors return booleans, so a new head or expanded commit renders only the rows whose
  // answer changes.
  const isHead = useSourceControlStore(({ repo }) => repo?.head === sha);
  const isExpanded = useSourceControlStore(({ expandedSha }) => expandedSha === sha);
  const { handleAddChat, handleSelectTab } = useTabActions();
  const showDiff = useShowDiff();
  const refs = commit.refs.map(parseRefDecoration);
  // Only the first ref gets a badge, and a commit without refs gets none. The tooltip names all of
  // them.
  const RefIcon = refs[0] && REF_ICONS[refs[0].kind];
  // Filtering drops the line of refs when there are none, so the tooltip doesn't end in an empty
  // line.
  const facts = [`${author} · ${date}`, sha, refs.map(({ name }) => name).join(", ")]
    .filter(Boolean)
    .join("\n");

  const toggle = () => {
    // Opening a commit also shows its whole diff, as no path is given. Collapsing it leaves the
    // shown diff alone.
    if (!isExpanded) showDiff({ kind: "commit", sha });
    void toggleCommit(sha);
  };
  const askAi = () => {
    // Read at the click, so rows don't depend on the branch or repository and the mention gets
    // their current values.
    const { branch, activeRepoPath } = useSourceControlStore.getState();
    const mention = createCommitRef(sha, shortSha, branch ?? undefined, subject, activeRepoPath ?? undefined);
    // The prompt isn't sent. It ends in a space so that the question can be typed right after the
    // mention.
    void handleAddChat({
      prompt: `${serializeCommitToken(mention)} `,
      autoSend: false,
      paneId: usePaneLayoutStore.getState().activePaneId,
      // The new chat's id is known only once its tab exists, so the tab is selected from this
      // callback.
      onTabCreated: (chatId) => handleSelectTab(chatId),
    });
  };

  return (
    <Row className={styles.row} data-selected={isExpanded || undefined}>
      <button
        type="button"
        className={`${rowButton} ${styles.commit}`}
        title={[subject, body.trim(), facts].filter(Boolean).join("\n\n")}
        aria-expanded={isExpanded}
        onClick={toggle}
      >
        <CommitRowGraph row={row} parents={parents} isHead={isHead} width={width} />
        <span className={styles.subject}>{subject}</span>
        <span className={styles.author}>· {author}</span>
        {RefIcon && (
          <span
            className={styles.ref}
            data-on-accent={row.circleColor === 0 || undefined}
            style={{ background: laneColor(row.circleColor) }}
          >
            <RefIcon size={10} />
            <EndOfText text={refs[0].name} />
          </span>
        )}
      </button>
      <RowActions>
        <IconButton
          icon={RobotIcon}
          iconSize={14}
          className={styles.ask}
          label={t("common:sourceControl.askAi")}
          onClick={askAi}
        />
      </RowActions>
    </Row>
  );
}
