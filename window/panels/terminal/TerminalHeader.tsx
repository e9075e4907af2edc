/*
 * Draws the bar above a terminal, with the collapse button, the copy buttons and the controls that
 * open more terminals. It also serves a panel without terminals: `shell` is then undefined, the
 * title is generic and the copy buttons are left out. Copying is left to the parent through
 * callbacks, while new terminals and splits are started from here. Profiles and the default come
 * from the profile store, so the menu follows changes there.
 */
import type { MouseEventHandler } from "react";
import type { TerminalProfile } from "../../../contract";
import { raise } from "../../bridge";
import { useTranslation } from "../../i18n";
import {
  ChatIcon,
  ChevronDownIcon,
  CopyIcon,
  IconButton,
  MenuButton,
  type MenuItem,
  PlusIcon,
  SettingsIcon,
  SplitViewIcon,
} from "../../kit";
import { newTerminal, splitTerminal } from "./openTerminals";
import { getTerminalProfileIcon, useTerminalProfileStore } from "./profileStore";
import styles from "./TerminalHeader.module.css";

export interface TerminalPanelProps {
  projectPath: string;
  isCollapsed: boolean;
  onToggleCollapse: () => void;
}

interface TerminalHeaderProps extends TerminalPanelProps {
  /** undefined while the panel has no terminal */
  shell?: string;
  /**
   * Receives the mouse event, because the caller reads `detail` from it to tell a pointer click
   * from the keyboard.
   */
  onCopyLatest?: MouseEventHandler;
  onCopyToPrompt?: () => void;
}

/**
 * One object for all the buttons here, so the tooltip prop stays the same between renders.
 */
const TO_THE_LEFT = { direction: "left" } as const;

export function TerminalHeader({
  shell,
  onCopyLatest,
  onCopyToPrompt,
  projectPath,
  isCollapsed,
  onToggleCollapse,
}: TerminalHeaderProps) {
  const { t } = useTranslation();
  const { profiles, defaultProfileId } = useTerminalProfileStore();
  // `start` is either `newTerminal` or `splitTerminal`. Without a profile it receives `undefined`
  // and has to choose one itself.
  const open = (start: typeof newTerminal, profile?: TerminalProfile) => {
    // Expands the panel first, because a terminal can't be shown in an area without a size. The
    // callback is a toggle, so calling it on an open panel would collapse it.
    if (isCollapsed) onToggleCollapse();
    void start(projectPath, { profile });
  };

  const items: MenuItem[] = [
    ...profiles.map((profile) => {
      const ProfileIcon = getTerminalProfileIcon(profile.icon);
      // The prefix keeps profile ids apart from the fixed entries: a profile with the id "split"
      // becomes "profile:split". `trailing` is false for profiles other than the default, so they
      // get no badge.
      return {
        id: `profile:${profile.id}`,
        label: profile.name,
        icon: <ProfileIcon size={14} />,
        trailing: profile.id === defaultProfileId && t("common:terminal.defaultBadge"),
        onSelect: () => open(newTerminal, profile),
      };
    }),
    {
      id: "split",
      label: t("common:terminal.splitTerminal"),
      icon: <SplitViewIcon size={14} />,
      separatorBefore: true,
      // Passes no profile, like the plus button, whereas the entries above name theirs.
      onSelect: () => open(splitTerminal),
    },
    {
      id: "settings",
      label: t("common:terminal.configureSettings"),
      icon: <SettingsIcon size={14} />,
      separatorBefore: true,
      onSelect: () => raise("open-settings", { tab: "terminal" }),
    },
  ];

  return (
    <div data-single-click className={styles.header}>
      <button type="button" className={styles.title} aria-expanded={!isCollapsed} onClick={onToggleCollapse}>
        <ChevronDownIcon size={14} />
        <span>{shell ? t("common:terminalHeader.title", { shell }) : t("settings:tabs.terminal.alt")}</span>
      </button>
      {shell && (
        <>
          <button
            type="button"
            className={styles.toPrompt}
            aria-label={t("common:terminal.copyToPrompt")}
            title={t("common:terminal.copyToPrompt")}
            onClick={onCopyToPrompt}
          >
            <ChatIcon size={14} />
            <span>{t("common:terminal.copyToPrompt")}</span>
          </button>
          <IconButton
            icon={CopyIcon}
            iconSize={14}
            label={t("common:terminal.copyLatest")}
            tooltip={TO_THE_LEFT}
            onClick={onCopyLatest}
          />
        </>
      )}
      <IconButton
        icon={PlusIcon}
        label={t("common:terminal.newTerminal")}
        tooltip={TO_THE_LEFT}
        onClick={() => open(newTerminal)}
      />
      <MenuButton items={items} ariaLabel={t("common:terminal.moreTerminals")}>
        {(button) => (
          <IconButton
            icon={ChevronDownIcon}
            iconSize={12}
            label={t("common:terminal.moreTerminals")}
            tooltip={TO_THE_LEFT}
            {...button}
          />
        )}
      </MenuButton>
    </div>
  );
}
