/*
 * Lays out the project's terminals and connects them to the keyboard shortcuts. The terminal store
 * holds one project at a time: `followProject` is called when the path changes, and until the
 * store reports the same project the pane shows no terminals. Once they are in step and no
 * terminal is active, one is requested. If terminals keep ending quickly, the pane shows the last
 * exit and a button instead. The shortcut handlers read the store when the key is pressed, so they
 * don't depend on the last render.
 */
import { useEffect, useRef } from "react";
import { useShallow } from "zustand/react/shallow";
import { isSameProjectPath, normalizeProjectPath } from "../../chat";
import { useTranslation } from "../../i18n";
import { useShortcut } from "../../keyboard";
import { Button, CloseIcon, IconButton, useWindowEvent } from "../../kit";
import { EmulatorView } from "./EmulatorView";
import {
  ensureTerminal,
  followProject,
  MOST_QUICK_ENDS,
  newTerminal,
  useStartFailure,
} from "./openTerminals";
import { TerminalHeader, type TerminalPanelProps } from "./TerminalHeader";
import styles from "./TerminalPane.module.css";
import { TerminalTabBar } from "./TerminalTabBar";
import { isTerminalTabBarFocused } from "./terminalKeys";
import { selectSplitGroup, useTerminalStore } from "./terminalStore";

/** The open project's terminals: the active one with its splits, and the list of all. */
export function TerminalPane(props: TerminalPanelProps) {
  const { projectPath, isCollapsed } = props;
  const panel = useRef<HTMLElement>(null);
  const { t } = useTranslation();
  const isInStep = useTerminalStore((state) => isSameProjectPath(state.projectPath, projectPath));
  // The selector may build a new array on each call. The shallow comparison avoids a render as
  // long as the terminals in it are the same.
  const group = useTerminalStore(useShallow(selectSplitGroup));
  const activeId = useTerminalStore((state) => state.activeId);
  // Entries are stored under the normalized path, so a lookup with the raw path could miss them.
  const end = useTerminalStore((state) => state.endByProject[normalizeProjectPath(projectPath)]);
  // Keeps the terminals of the previous project out of the pane while the store is still
  // switching.
  const shown = isInStep ? group : [];

  useEffect(() => void followProject(projectPath), [projectPath]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a terminal that ends at once changes only `end`
  useEffect(() => {
    // Before the store is in step, a null `activeId` says nothing about this project, and a
    // terminal could be started needlessly.
    if (isInStep && activeId === null) ensureTerminal(projectPath);
  }, [projectPath, isInStep, activeId, end]);

  useWindowEvent("terminal-kill-shortcut", endActiveTerminal);
  useShortcut("killTerminal", endActiveTerminal);
  useShortcut("focusNextPane", (event) => goToPane(event, panel.current, 1));
  useShortcut("focusPrevPane", (event) => goToPane(event, panel.current, -1));
  useShortcut("focusTerminalTabs", () => {
    // Moves the focus out of the terminal, where Tab belongs to the shell. With only one terminal there is no list, so
    // the header gets the focus.
    const list = panel.current?.querySelector<HTMLElement>('[data-testid="terminal-tab-bar"]');
    // The first button in the panel is then the header's title, which collapses or expands the
    // panel.
    (list ?? panel.current?.querySelector("button"))?.focus();
  });

  // Collapsing removes the list and the failure message, but each `EmulatorView` stays mounted and
  // hides only its screen. Its header remains, so the panel can be expanded again.
  return (
    <section
      ref={panel}
      aria-label={t("settings:tabs.terminal.alt")}
      className={styles.panel}
      data-testid="terminal-panel"
    >
      {!isCollapsed && isInStep && <TerminalTabBar />}
      <div className={styles.main}>
        <div className={styles.group} data-split={shown.length > 1 || undefined}>
          {shown.map((meta) => (
            <EmulatorView key={meta.id} meta={meta} isActive={meta.id === activeId} {...props} />
          ))}
          {shown.length === 0 && (
            <div className={styles.terminal}>
              <TerminalHeader {...props} />
              {end && end.quickEnds >= MOST_QUICK_ENDS && <Stopped projectPath={projectPath} {...end} />}
            </div>
          )}
        </div>
        {!isCollapsed && <StartFailure />}
      </div>
    </section>
  );
}

/**
 * Returns whether a terminal was ended. Outside the list of terminals the key is left alone, since
 * the shell may need it.
 */
function endActiveTerminal(): boolean {
  const { activeId, dispose } = useTerminalStore.getState();
  // Compares with null because ids are numbers, and a plain truth test would take 0 for no
  // terminal.
  if (activeId === null || !isTerminalTabBarFocused()) return false;
  dispose(activeId);
  return true;
}

/** Returns whether the key was handled. Without a split, Alt and an arrow key belong to the shell. */
function goToPane(event: KeyboardEvent, panel: HTMLElement | null, by: 1 | -1): boolean {
  if (!panel?.contains(event.target as Node)) return false;
  const state = useTerminalStore.getState();
  const group = selectSplitGroup(state);
  if (group.length < 2) return false;
  const place = group.findIndex(({ id }) => id === state.activeId) + by;
  // Wraps around at both ends. With three terminals, going back from the first gives place -1, and
  // (-1 + 3) % 3 is 2, the last. Without adding the length, the remainder would stay -1 and find
  // nothing.
  const { id } = group[(place + group.length) % group.length];
  state.setActive(id);
  // xterm reads the keyboard through a hidden textarea. `EmulatorView` sets the attribute that is
  // searched for here, so the two must change together.
  panel.querySelector<HTMLElement>(`[data-terminal-id="${id}"] textarea`)?.focus();
  return true;
}

/**
 * Replaces the terminal once `quickEnds` has reached `MOST_QUICK_ENDS`. The output is left out if
 * the program printed nothing, and the button lets the user start another terminal.
 */
function Stopped({
  projectPath,
  exitCode,
  lastWords,
}: {
  projectPath: string;
  exitCode: number;
  lastWords: string;
}) {
  const { t } = useTranslation();
  return (
    <div className={styles.stopped}>
      {lastWords && <pre>{lastWords}</pre>}
      <p role="alert">{t("common:terminal.processExited", { code: exitCode })}</p>
      <Button onClick={() => void newTerminal(projectPath)}>{t("common:terminal.newTerminal")}</Button>
    </div>
  );
}

/**
 * The text lives in a shared store, so dismissing it clears it there and not just in this
 * component. Without a text nothing is drawn.
 */
function StartFailure() {
  const { t } = useTranslation();
  const text = useStartFailure((failure) => failure.text);
  return (
    text && (
      <div role="alert" className={styles.failure}>
        <span>{text}</span>
        <IconButton
          icon={CloseIcon}
          iconSize={14}
          label={t("common:buttons.dismiss")}
          onClick={() => useStartFailure.setState({ text: undefined })}
        />
      </div>
    )
  );
}
