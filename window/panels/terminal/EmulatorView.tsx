/*
 * Shows one terminal of a split: its header, its screen and a short notice over the screen. The
 * emulator outlives this component, so the view only attaches it to an element, keeps its size in
 * step and looks it up again by id. `useEmulatorIn` has to open the emulator before the effects
 * here focus it or declare it ready for commands. Commands arrive as window events, and copied
 * output leaves through the clipboard or a "terminal-capture" event.
 */
import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from "react";
import { raise } from "../../bridge";
import { debounceLatest, resolvePlatform } from "../../core";
import { useTranslation } from "../../i18n";
import { isTyping } from "../../keyboard";
import { useWindowEvent } from "../../kit";
import { copyOutput } from "./clipboardKeys";
import { emulatorOf } from "./Emulator";
import { useTerminalProfileStore } from "./profileStore";
import { TerminalHeader, type TerminalPanelProps } from "./TerminalHeader";
import styles from "./TerminalPane.module.css";
import { shellName, TERMINAL_COLOURS, terminalForm } from "./terminalForms";
import { takesKeyboard } from "./terminalKeys";
import { type TerminalMeta, useTerminalStore } from "./terminalStore";

/**
 * The keys are also the last part of the translation keys under `common:terminal`, so a new notice
 * needs a text of the same name.
 */
const NOTICE_MS = { executingCommand: 1500, nothingToCopy: 2500 };
/** Resizing waits this long, because each new size makes the running program redraw itself. */
const FIT_AFTER_MS = 80;

interface EmulatorViewProps extends TerminalPanelProps {
  meta: TerminalMeta;
  isActive: boolean;
}

export function EmulatorView({ meta, isActive, ...panel }: EmulatorViewProps) {
  const { t } = useTranslation();
  const { id } = meta;
  const area = useRef<HTMLDivElement>(null);
  // An object rather than a bare name, so that raising the same notice again restarts its timer.
  // Two commands 1000 ms apart keep the notice until 2500 ms after the first.
  const [notice, setNotice] = useState<{ name: keyof typeof NOTICE_MS }>();
  const profile = useTerminalProfileStore(({ profiles }) =>
    profiles.find((one) => one.id === meta.profileId),
  );
  const shell = terminalForm(resolvePlatform()).label(meta, profile);
  const isShown = useEmulatorIn(area, id, panel.isCollapsed);

  useEffect(() => {
    // Waits for `isShown`, because xterm can take the focus only after `showIn` has opened it in
    // the page.
    if (isShown && isActive && takesKeyboard()) emulatorOf(id).focus();
  }, [id, isShown, isActive]);
  useEffect(() => {
    if (!notice) return;
    const timer = setTimeout(() => setNotice(undefined), NOTICE_MS[notice.name]);
    return () => clearTimeout(timer);
  }, [notice]);
  useWindowEvent("vantre-terminal-write", ({ cmd }) => {
    // The event reaches the view of each terminal in a split. Without this check the command would
    // run in all of them.
    if (!isActive) return;
    const emulator = emulatorOf(id);
    // `run` needs the shell's name to decide whether a command of several lines must be wrapped in
    // braces.
    emulator.run(cmd, shellName(meta));
    // Focuses the terminal, because the command may ask for a password, which mustn't be typed into the chat. If the
    // user is writing in the chat, the focus stays there.
    const isWriting = isTyping() && document.activeElement?.closest("[contenteditable]");
    if (!isWriting) emulator.focus();
    setNotice({ name: "executingCommand" });
  });
  useEffect(() => {
    if (!isShown || !isActive) return;
    const emulator = emulatorOf(id);
    emulator.takesCommands = true;
    // Uses the emulator from the effect's start. Looking it up again here could create a new one
    // if the terminal has been disposed of meanwhile.
    return () => {
      emulator.takesCommands = false;
    };
  }, [id, isShown, isActive]);

  const copyLatest = () => {
    // The block is the selected text or, without a selection, the latest command. If there is
    // neither, it is null and the clipboard stays as it is.
    const block = emulatorOf(id).readBlock();
    if (block) copyOutput(block.text);
    return block;
  };
  const copyToPrompt = () => {
    const block = copyLatest();
    if (block) raise("terminal-capture", { ...block, shell });
    else setNotice({ name: "nothingToCopy" });
  };
  // Bound to the capture phase, so this terminal is already the active one when xterm handles the
  // click or the focus.
  const activate = () => useTerminalStore.getState().setActive(id);

  return (
    <div
      className={styles.terminal}
      data-terminal-id={id}
      data-active={isActive || undefined}
      onPointerDownCapture={activate}
    >
      <TerminalHeader
        shell={shell}
        onCopyLatest={({ detail: clicks }) => {
          copyLatest();
          // Otherwise the next command would be typed elsewhere. `clicks` is 0 for the keyboard, which stays here.
          if (clicks) emulatorOf(id).focus();
        }}
        onCopyToPrompt={copyToPrompt}
        {...panel}
      />
      <div
        className={styles.screen}
        style={{ background: TERMINAL_COLOURS.background }}
        hidden={panel.isCollapsed}
      >
        <div ref={area} className={styles.area} onFocusCapture={activate} />
        {notice && (
          <div role="status" className={styles.notice}>
            {t(`common:terminal.${notice.name}`)}
          </div>
        )}
      </div>
    </div>
  );
}

/** Keeps the emulator as large as `area`. Returns whether the emulator is shown. */
function useEmulatorIn(area: RefObject<HTMLElement | null>, id: number, isCollapsed: boolean): boolean {
  const [isShown, setShown] = useState(false);
  useLayoutEffect(() => {
    const element = area.current;
    // Collapsing only marks the emulator as not shown. The emulator itself stays, with its
    // scrollback and its shell.
    if (!element || isCollapsed) return setShown(false);
    const show = () => {
      // `showIn` needs an area with a size. The check of `metas` matters because `emulatorOf`
      // creates a missing emulator, so a late call would bring back one for a removed terminal.
      if (!element.clientWidth || !element.clientHeight || !useTerminalStore.getState().metas[id]) return;
      emulatorOf(id).showIn(element);
      setShown(true);
    };
    const showSoon = debounceLatest<void>(show, FIT_AFTER_MS);
    const observer = new ResizeObserver(() => showSoon());
    observer.observe(element);
    // Shows the terminal at once, before the browser paints. Only later size changes wait for the
    // 80 ms.
    show();
    return () => {
      observer.disconnect();
      // A fit that is still waiting would otherwise run after the area was collapsed or given to
      // another terminal.
      showSoon.cancel();
    };
  }, [area, id, isCollapsed]);
  return isShown;
}
