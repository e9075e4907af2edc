/*
 * Draws the dock's tabs, the caller's buttons and the toggle that opens or closes the list. The
 * open state and the chosen tab belong to the caller; a click or key only reports the choice. Tabs
 * with a count of zero are left out of both the row and the keyboard order.
 */
import type { KeyboardEvent, ReactNode } from "react";
import { useTranslation } from "../../i18n";
import { ChevronDownIcon, ChevronUpIcon, ClockIcon, IconButton, Spinner } from "../../kit";
import styles from "./Dock.module.css";
import { DOCK_TABS, type DockCounts, type DockTab } from "./dockTabs";

interface DockTabBarProps {
  idPrefix: string;
  panelId: string;
  counts: DockCounts;
  activeTab: DockTab;
  isOpen: boolean;
  onSelectTab(tab: DockTab): void;
  onToggleOpen(): void;
  /** buttons for the open list */
  children: ReactNode;
}

/**
 * The tab buttons, the panel's `labelledBy` and the focus lookup below have to agree on this
 * format.
 */
export const dockTabId = (idPrefix: string, tab: DockTab): string => `${idPrefix}-tab-${tab}`;

const LABELS = {
  queue: "chat:dock.tabQueue",
  tasks: "chat:dock.tabTasks",
  agents: "chat:dock.tabAgents",
} as const;

export function DockTabBar(props: DockTabBarProps) {
  const { idPrefix, panelId, counts, activeTab, isOpen, onSelectTab, onToggleOpen, children } = props;
  const { t } = useTranslation();
  const shown = DOCK_TABS.filter((tab) => counts[tab] > 0);

  // Arrow keys wrap round. With three tabs, right from index 2 gives (2 + 1) % 3 = 0, and left
  // from index 0 gives `at(-1)`, the last. Other keys find no target and keep their usual effect.
  const moveByKey = (event: KeyboardEvent, from: DockTab) => {
    const at = shown.indexOf(from);
    const target = {
      ArrowRight: shown[(at + 1) % shown.length],
      ArrowLeft: shown.at(at - 1),
      Home: shown[0],
      End: shown.at(-1),
    }[event.key];
    if (!target) return;
    event.preventDefault();
    onSelectTab(target);
    document.getElementById(dockTabId(idPrefix, target))?.focus();
  };

  return (
    <div className={styles.bar}>
      <div role="tablist" aria-label={t("chat:dock.aria")} className={styles.tabs}>
        {shown.map((tab) => {
          // A closed dock has no selected tab and no panel to point at, but the active tab keeps
          // its `tabIndex` of 0, so that Tab can still reach it.
          const isSelected = isOpen && tab === activeTab;
          return (
            <button
              key={tab}
              type="button"
              role="tab"
              id={dockTabId(idPrefix, tab)}
              aria-selected={isSelected}
              aria-controls={isSelected ? panelId : undefined}
              tabIndex={tab === activeTab ? 0 : -1}
              className={styles.tab}
              onClick={() => onSelectTab(tab)}
              onKeyDown={(event) => moveByKey(event, tab)}
            >
              {tab === "queue" ? <ClockIcon size={12} /> : <Spinner size={10} />}
              {t(LABELS[tab])} <span className={styles.count}>{counts[tab]}</span>
            </button>
          );
        })}
      </div>
      {children}
      <IconButton
        icon={isOpen ? ChevronDownIcon : ChevronUpIcon}
        label={t(isOpen ? "chat:dock.collapse" : "chat:dock.expand")}
        aria-expanded={isOpen}
        tooltip={{ direction: "top" }}
        onClick={onToggleOpen}
      />
    </div>
  );
}
