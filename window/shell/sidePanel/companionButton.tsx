import { useEffect } from "react";
import { CompanionPanel, useCompanionNudgeStore, useHearsBehind, useIsTalkOpen } from "../../companion";
import { useCompanionConfig } from "../../core";
import { useTranslation } from "../../i18n";
import { IconButton, RailDot, SparkleIcon } from "../../kit";
import { newLooseChat } from "../../studio";
import styles from "../layout/AppLayout.module.css";
import { useIsTopCollapsed, useLayoutStore } from "../layout/layoutStore";
import type { RailAction } from "./railEntry";

const PANEL_WIDTH = 380;

const useHasNudge = () => useCompanionNudgeStore(({ nudge }) => nudge !== null);
const useIsActive = () => useLayoutStore(({ activePanel }) => activePanel === "companion");
const showFiles = () => useLayoutStore.setState({ activePanel: "folder" });

const useCompanionName = () => {
  const { t } = useTranslation();
  const name = t(useHasNudge() ? "common:sidePanel.companionAltSuggestion" : "common:sidePanel.companionAlt");
  return useHearsBehind() ? `${name} · ${t("common:companion.panel.status.listening")}` : name;
};

export const useIsCompanionOn = () => useCompanionConfig().enabled;
export function CompanionBadge() {
  const [hasNudge, hears] = [useHasNudge(), useHearsBehind()];
  if (hasNudge) return <RailDot testId="companion-nudge-badge" />;
  return hears && <RailDot testId="companion-listening-badge" />;
}

export function useCompanionAction(): RailAction {
  const isCollapsed = useIsTopCollapsed();
  return {
    selected: useIsActive() && !isCollapsed,
    label: useCompanionName(),
    onClick() {
      const { nudge, acknowledge } = useCompanionNudgeStore.getState();
      const { showTopPanel, selectTopPanel } = useLayoutStore.getState();
      acknowledge();
      // A suggestion is said in the panel, also when that is there already.
      if (nudge) showTopPanel("companion");
      else selectTopPanel("companion");
    },
  };
}

/** Unlike other panels it doesn't stay when hidden, since showing it begins a talk, or goes on listening. */
export function CompanionSlot() {
  const [isActive, isOn, isCollapsed] = [useIsActive(), useIsCompanionOn(), useIsTopCollapsed()];
  const isShown = isActive && isOn && !isCollapsed;
  const isTalkOpen = useIsTalkOpen();
  // Without an open talk the panel is left, or it would begin one when the column comes back.
  const isLeft = isActive && !isShown && !isTalkOpen;
  useEffect(() => {
    if (isLeft) showFiles();
  }, [isLeft]);
  useEffect(() => {
    if (!isShown) return;
    const { leftWidth } = useLayoutStore.getState();
    if (leftWidth >= PANEL_WIDTH) return;
    // The other panels get their width back, unless the user has chosen another one.
    useLayoutStore.setState({ leftWidth: PANEL_WIDTH });
    return () => {
      if (useLayoutStore.getState().leftWidth === PANEL_WIDTH) useLayoutStore.setState({ leftWidth });
    };
  }, [isShown]);
  return isShown && <CompanionPanel onRequestClose={showFiles} />;
}

/** In the studio, which has no rail. */
export function StudioCompanionButton({ hasProject }: { hasProject: boolean }) {
  const [label, isOn, isActive] = [useCompanionName(), useIsCompanionOn(), useIsActive()];
  const toggle = () => {
    useCompanionNudgeStore.getState().acknowledge();
    if (isActive && hasProject) return showFiles();
    useLayoutStore.setState({ activePanel: "companion" });
    // A talk belongs to a project, or to the chats that have none.
    if (!hasProject) void newLooseChat();
  };
  return (
    isOn && (
      <span style={{ position: "relative" }} data-companion-target="companion-sidebar-icon">
        <IconButton
          icon={SparkleIcon}
          label={label}
          tooltip={{ direction: "top" }}
          aria-pressed={isActive && hasProject}
          data-testid="studio-companion"
          onClick={toggle}
        />
        <CompanionBadge />
      </span>
    )
  );
}

/** The companion in the studio. It lies beside the panes, so that it can point at everything in them. */
export function StudioCompanion() {
  const [isOn, isActive] = [useIsCompanionOn(), useIsActive()];
  return (
    isOn &&
    isActive && (
      <aside className={styles.companion}>
        <CompanionPanel onRequestClose={showFiles} />
      </aside>
    )
  );
}
