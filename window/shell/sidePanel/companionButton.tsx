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
      // The panel explains the suggestion. If it's already open, `selectTopPanel` would close it.
      if (nudge) showTopPanel("companion");
      else selectTopPanel("companion");
    },
  };
}

/** Unmounted while hidden, unlike other panels, because it starts a conversation and turns on the microphone. */
export function CompanionSlot() {
  const [isActive, isOn, isCollapsed] = [useIsActive(), useIsCompanionOn(), useIsTopCollapsed()];
  const isShown = isActive && isOn && !isCollapsed;
  const isTalkOpen = useIsTalkOpen();
  // Selects another panel if there is no open conversation. Otherwise a new one would start when the column is shown
  // again.
  const isLeft = isActive && !isShown && !isTalkOpen;
  useEffect(() => {
    if (isLeft) showFiles();
  }, [isLeft]);
  useEffect(() => {
    if (!isShown) return;
    const { leftWidth } = useLayoutStore.getState();
    if (leftWidth >= PANEL_WIDTH) return;
    // The column is wider while it shows the companion. Afterwards it gets its old width back, unless the
    // user has changed it meanwhile.
    useLayoutStore.setState({ leftWidth: PANEL_WIDTH });
    return () => {
      if (useLayoutStore.getState().leftWidth === PANEL_WIDTH) useLayoutStore.setState({ leftWidth });
    };
  }, [isShown]);
  return isShown && <CompanionPanel onRequestClose={showFiles} />;
}

export function StudioCompanionButton({ hasProject }: { hasProject: boolean }) {
  const [label, isOn, isActive] = [useCompanionName(), useIsCompanionOn(), useIsActive()];
  const toggle = () => {
    useCompanionNudgeStore.getState().acknowledge();
    if (isActive && hasProject) return showFiles();
    useLayoutStore.setState({ activePanel: "companion" });
    // Opens a chat without a project, because a conversation needs a project or such a chat.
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

/** The companion's panel in the studio layout. It's beside the panes, so that it can point at everything in them. */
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
