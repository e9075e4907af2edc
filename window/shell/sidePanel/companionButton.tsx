import { useEffect } from "react";
import { CompanionPanel, useCompanionNudgeStore, useHearsBehind, useIsTalkOpen } from "../../companion";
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
export function CompanionBadge() {
  const [hasNudge, hears] = [useHasNudge(), useHearsBehind()];
  if (hasNudge) return <RailDot testId="companion-nudge-badge" />;
  return hears && <RailDot testId="companion-listening-badge" />;
}

export function useCompanionAction(): RailAction {
  const { t } = useTranslation();
  const name = t(useHasNudge() ? "common:sidePanel.companionAltSuggestion" : "common:sidePanel.companionAlt");
  const isCollapsed = useIsTopCollapsed();
  return {
    selected: useIsActive() && !isCollapsed,
    label: useHearsBehind() ? `${name} · ${t("common:companion.panel.status.listening")}` : name,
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
  // A column that comes back mustn't begin one.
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
