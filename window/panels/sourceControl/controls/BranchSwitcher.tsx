/*
 * Lets the user choose whose history the graph shows: a fixed branch, or whichever one the head is
 * on. The button shows the current choice and opens `BranchMenu`, which filters the repository's
 * branches by the search text. Choosing closes the menu and calls `selectBranch` or `followHead`,
 * and the new state comes back through the store. Arrow keys move through the menu by way of
 * `moveFocus`.
 */
import { type KeyboardEvent, type ReactNode, useState } from "react";
import { useTranslation } from "../../../i18n";
import { Badge, CheckIcon, ChevronDownIcon, isCommitEnterKey, Popover, SearchBox } from "../../../kit";
import { followHead, selectBranch } from "../loads";
import { EndOfText, Muted, RowList } from "../pieces";
import { useSourceControlStore } from "../store";
import styles from "./switchers.module.css";

/** Selects the branch whose history the graph shows. */
export function BranchSwitcher() {
  const { t } = useTranslation();
  const { repo, branch, branchMode } = useSourceControlStore();
  // Both the place for the menu and the sign that it is open. It is measured at the click, and
  // clearing it closes the menu.
  const [anchorRect, setAnchorRect] = useState<DOMRect>();
  if (!repo) return null;
  const label = branch ?? t("common:sourceControl.detached");
  const follows = branchMode === "auto";
  return (
    <>
      <button
        type="button"
        className={styles.chip}
        title={
          follows
            ? t("common:sourceControl.followingHead")
            : t("common:sourceControl.pinnedToBranch", { branch: label })
        }
        aria-haspopup="dialog"
        data-testid="scm-branch-switcher"
        onClick={({ currentTarget }) => setAnchorRect(currentTarget.getBoundingClientRect())}
      >
        {follows && <Badge tone="accent">{t("common:sourceControl.autoFollow")}</Badge>}
        <EndOfText text={label} />
        <ChevronDownIcon size={12} />
      </button>
      {anchorRect && <BranchMenu anchorRect={anchorRect} onClose={() => setAnchorRect(undefined)} />}
    </>
  );
}

/**
 * Moves through the search field and the buttons in document order, and tells the caller whether
 * the key was an arrow. At either end the focus stays put, but the key still counts as handled:
 * from the search field at index 0, ArrowUp looks up index -1 and finds nothing.
 */
function moveFocus({ key, currentTarget }: KeyboardEvent<HTMLElement>): boolean {
  const step = { ArrowDown: 1, ArrowUp: -1 }[key];
  // Other keys are left alone, so typing in the search field keeps working.
  if (!step) return false;
  // Collected anew at each key press, because the search changes which branches have buttons.
  const stops = [...currentTarget.querySelectorAll<HTMLElement>("input, button")];
  stops[stops.indexOf(document.activeElement as HTMLElement) + step]?.focus();
  return true;
}

function BranchMenu({ anchorRect, onClose }: { anchorRect: DOMRect; onClose: () => void }) {
  const { t } = useTranslation();
  const { repo, branch, branchMode } = useSourceControlStore();
  const [search, setSearch] = useState("");
  const wanted = search.trim().toLowerCase();
  // An empty search matches all branches. Without a repository the list is empty.
  const matches = repo?.branches.filter((name) => name.toLowerCase().includes(wanted)) ?? [];
  // The head's branch is marked only while another choice is pinned. In auto mode there is neither
  // a tag nor a branch name in the hint.
  const taggedHead = branchMode === "pinned" && repo?.branch;
  // Called without a name, it goes back to following the head. The menu closes at once and doesn't
  // wait for the history to load.
  const choose = (name?: string) => {
    onClose();
    void (name ? selectBranch(name) : followHead());
  };
  return (
    <Popover
      role="dialog"
      aria-label={t("common:sourceControl.switchBranch")}
      className={styles.menu}
      anchorRect={anchorRect}
      onClose={onClose}
      onKeyDown={(event) => moveFocus(event) && event.preventDefault()}
    >
      <SearchBox
        className={styles.search}
        autoFocus
        value={search}
        label={t("common:sourceControl.searchBranches")}
        onChange={({ target }) => setSearch(target.value)}
        onKeyDown={(event) => {
          // Enter chooses only when a single branch is left. If `feat` matches `feat/a` and
          // `feat/b`, nothing is chosen and the menu stays open.
          if (!isCommitEnterKey(event) || matches.length !== 1) return;
          // Otherwise the same key would press the switcher's button, to which the focus returns.
          event.preventDefault();
          choose(matches[0]);
        }}
      />
      <Choice isChosen={branchMode === "auto"} onClick={() => choose()}>
        {t("common:sourceControl.autoFollow")}
        <small>
          {taggedHead
            ? t("common:sourceControl.autoFollowHintWithBranch", { branch: taggedHead })
            : t("common:sourceControl.autoFollowHint")}
        </small>
      </Choice>
      <RowList items={matches} keyOf={(name) => name} testId="scm-branches">
        {(name) => (
          <Choice isChosen={name === branch} onClick={() => choose(name)}>
            <EndOfText text={name} />
            {name === taggedHead && <Badge tone="accent">{t("common:sourceControl.headBranchTag")}</Badge>}
          </Choice>
        )}
      </RowList>
      {matches.length === 0 && (
        <Muted>
          {t(
            repo?.branches.length
              ? "common:sourceControl.noBranchMatches"
              : "common:sourceControl.noBranches",
          )}
        </Muted>
      )}
      {repo?.detached && !wanted && <Muted>{t("common:sourceControl.detached")}</Muted>}
    </Popover>
  );
}

/**
 * The check icon is in the markup of chosen and unchosen entries alike; `aria-pressed` carries the
 * difference. In auto mode the first entry and the shown branch's row can both be pressed, since a
 * row compares just the name.
 */
const Choice = ({
  isChosen,
  onClick,
  children,
}: {
  isChosen: boolean;
  onClick: () => void;
  children: ReactNode;
}) => (
  <button type="button" className={styles.choice} aria-pressed={isChosen} onClick={onClick}>
    <CheckIcon size={14} />
    {children}
  </button>
);
