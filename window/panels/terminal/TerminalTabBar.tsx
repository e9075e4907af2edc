/*
 * Draws the vertical list of terminals, in which the user selects and closes them. Selection goes
 * through the terminal store, and the pane redraws from there. Pointer and keyboard differ on
 * purpose: a click moves the focus into the terminal, while the keyboard keeps it in the list so
 * that the next key still works here.
 */
import type { KeyboardEvent } from "react";
import { flushSync } from "react-dom";
import { useShallow } from "zustand/react/shallow";
import { useTranslation } from "../../i18n";
import { CloseIcon, IconButton } from "../../kit";
import { emulatorOf } from "./Emulator";
import { getTerminalProfileIcon, useTerminalProfileStore } from "./profileStore";
import styles from "./TerminalTabBar.module.css";
import { shellName } from "./terminalForms";
import { selectProjectMetas, type TerminalMeta, useTerminalStore } from "./terminalStore";

/** The line in the list that connects the terminals of a split. */
function splitGlyph(meta: TerminalMeta, metas: TerminalMeta[]): string | undefined {
  // The first test keeps terminals without a split apart. Otherwise two missing group ids would
  // count as equal.
  const group = metas.filter(({ splitGroupId }) => splitGroupId && splitGroupId === meta.splitGroupId);
  if (group.length < 2) return;
  // Three terminals in a split get "┌", "├" and "└", and two get only the corners. Comparing by
  // identity works because `meta` comes from the same array.
  return meta === group[0] ? "┌" : meta === group.at(-1) ? "└" : "├";
}

/** The list of the project's terminals, shown when there are several. */
export function TerminalTabBar() {
  const { t } = useTranslation();
  const metas = useTerminalStore(useShallow(selectProjectMetas));
  const activeId = useTerminalStore((state) => state.activeId);
  const profiles = useTerminalProfileStore((state) => state.profiles);
  const { setActive, dispose } = useTerminalStore.getState();
  // Stands after the hooks, because React needs the same hooks in each render, even when nothing
  // is drawn.
  if (metas.length < 2) return null;

  const selectByArrow = (event: KeyboardEvent<HTMLElement>) => {
    const by = { ArrowUp: -1, ArrowDown: 1 }[event.key];
    // Other keys give undefined and pass through. The list doesn't wrap: going up from the first
    // reads index -1, which finds nothing. If the active terminal isn't listed, the arrow down
    // selects the first.
    const next = by && metas[metas.findIndex(({ id }) => id === activeId) + by];
    if (!next) return;
    event.preventDefault();
    setActive(next.id);
    // Moves the focus from a tab's button to the list. Otherwise Enter would press that button and
    // select its terminal again.
    event.currentTarget.focus();
  };

  return (
    <ul className={styles.bar} data-testid="terminal-tab-bar" tabIndex={-1} onKeyDown={selectByArrow}>
      {metas.map((meta) => {
        const { id, profileId } = meta;
        // The profile may be missing from the store, so the icon is then looked up with an empty
        // name.
        const ProfileIcon = getTerminalProfileIcon(profiles.find((one) => one.id === profileId)?.icon ?? "");
        const title = shellName(meta) || t("common:terminalTabBar.terminalTitle", { id });
        return (
          <li key={id} className={styles.tab}>
            <button
              type="button"
              className={styles.name}
              title={title}
              aria-current={id === activeId}
              onClick={({ detail: clicks }) => {
                // Renders at once, so that the terminal is in the page before it gets the focus. A
                // normal update could come only after the call to `focus`, which would then have
                // no effect.
                flushSync(() => setActive(id));
                // `clicks` is 0 when the keyboard selected the terminal. Then the focus stays in the list.
                if (clicks) emulatorOf(id).focus();
              }}
            >
              <span aria-hidden="true" className={styles.glyph}>
                {splitGlyph(meta, metas)}
              </span>
              <ProfileIcon size={12} />
              <span className={styles.title}>{title}</span>
            </button>
            <IconButton
              icon={CloseIcon}
              iconSize={12}
              label={t("common:terminal.closeTerminal")}
              className={styles.close}
              tooltip={{ direction: "left" }}
              onClick={() => dispose(id)}
            />
          </li>
        );
      })}
    </ul>
  );
}
