import { useEffect } from "react";
import { CompanionPanel, useCompanionNudgeStore } from "../../companion";
import { useCompanionConfig } from "../../core";
import { useTranslation } from "../../i18n";
import { RailDot } from "../../kit";
import { useIsTopCollapsed, useLayoutStore } from "../layout/layoutStore";
import type { RailAction } from "./railEntry";

const PANEL_WIDTH = 380;

const useHasNudge = () => useCompanionNudgeStore(({ nudge }) => nudge !== null);
const useIsActive = () => useLayoutStore(({ activePanel }) => activePanel === "companion");
const showFiles = () => useLayoutStore.setState({ activePanel: "folder" });

export const useIsCompanionOn = () => useCompanionConfig().enabled;
export const CompanionBadge = () => useHasNudge() && <RailDot testId="companion-nudge-badge" />;

export function useCompanionAction(): RailAction {
  const { t } = useTranslation();
  return {
    selected: useIsActive(),
    label: t(useHasNudge() ? "common:sidePanel.companionAltSuggestion" : "common:sidePanel.companionAlt"),
    onClick() {
      useCompanionNudgeStore.getState().acknowledge();
      useLayoutStore.getState().selectTopPanel("companion");
    },
  };
}

/** Unlike other panels it doesn't stay when hidden: out of sight, it mustn't listen. */
export function CompanionSlot() {
  const [isActive, isOn, isCollapsed] = [useIsActive(), useIsCompanionOn(), useIsTopCollapsed()];
  const isShown = isActive && isOn && !isCollapsed;
  useEffect(() => {
    if (!isShown) return void (isActive && showFiles());
    const { leftWidth } = useLayoutStore.getState();
    if (leftWidth >= PANEL_WIDTH) return;
    // The other panels get their width back, unless the user has chosen another one.
    useLayoutStore.setState({ leftWidth: PANEL_WIDTH });
    return () => {
      if (useLayoutStore.getState().leftWidth === PANEL_WIDTH) useLayoutStore.setState({ leftWidth });
    };
  }, [isActive, isShown]);
  return isShown && <CompanionPanel onRequestClose={showFiles} />;
}
