/*
 * Draws a chip with the active repository and opens a menu of all known ones. The list and the
 * active path come from the shared store; opening the menu also starts a refresh, and choosing an
 * entry passes its root to `selectRepository`, after which the store's new state changes the chip.
 */
import { useState } from "react";
import { useTranslation } from "../../../i18n";
import { Badge, ChevronDownIcon, Menu } from "../../../kit";
import { refreshRepositories, selectRepository } from "../loads";
import { EndOfText } from "../pieces";
import { selectWriting, useSourceControlStore } from "../store";
import styles from "./switchers.module.css";

/** Selects one of several repositories below the project's folder. */
export function RepoSwitcher() {
  const { t } = useTranslation();
  const { repositories, activeRepoPath } = useSourceControlStore();
  // Blocks switching while a write runs. It disables the chip and also hides a menu that was
  // already open when the write began.
  const isWriting = useSourceControlStore(selectWriting) !== null;
  const [anchorRect, setAnchorRect] = useState<DOMRect>();
  // Undefined if the active path isn't in the list. The chip then shows a general label and no
  // badge.
  const active = repositories.find(({ root }) => root === activeRepoPath);
  if (repositories.length === 0) return null;
  return (
    <>
      <button
        type="button"
        className={styles.chip}
        title={t("common:sourceControl.switchRepository")}
        aria-haspopup="menu"
        disabled={isWriting}
        onClick={({ currentTarget }) => {
          // The menu opens at once with the entries already known, and is drawn again when the
          // refresh updates the store.
          void refreshRepositories();
          setAnchorRect(currentTarget.getBoundingClientRect());
        }}
      >
        <EndOfText text={active?.relativePath ?? t("common:sourceControl.repository")} />
        {active?.changeCount ? <Badge>{active.changeCount}</Badge> : null}
        <ChevronDownIcon size={12} />
      </button>
      {anchorRect && !isWriting && (
        <Menu
          ariaLabel={t("common:sourceControl.repository")}
          anchorRect={anchorRect}
          onClose={() => setAnchorRect(undefined)}
          items={repositories.map(({ root, relativePath, branch, changeCount }) => ({
            id: root,
            label: relativePath,
            selected: root === activeRepoPath,
            trailing: (branch !== null || changeCount !== null) && (
              <>
                {branch ?? t("common:sourceControl.detached")}{" "}
                {changeCount !== null && <Badge>{changeCount}</Badge>}
              </>
            ),
            onSelect: () => void selectRepository(root),
          }))}
        />
      )}
    </>
  );
}
