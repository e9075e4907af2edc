import { useState } from "react";
import { openNewWindow } from "../../bridge";
import { switchWorkspaceMode } from "../../core";
import { useTranslation } from "../../i18n";
import mark from "../../icon.svg";
import { Menu } from "../../kit";
import { useProjectSwitch } from "../app/projectSwitch";
import { QuitConfirmModal } from "../dialogs/QuitConfirmModal";
import { useDocsViewerStore } from "../docs/docsViewerStore";
import { RailButton } from "./RailButton";

/** What a desktop program has in its menu bar. */
export function AppMenuButton() {
  const { t } = useTranslation();
  const [anchorRect, setAnchorRect] = useState<DOMRect>();
  const [repliesAtRisk, setRepliesAtRisk] = useState(0);
  const quit = () => {
    setRepliesAtRisk(0);
    window.hostAPI.send("app:quit");
  };
  const askToQuit = async () => {
    const count = await window.hostAPI.chatCountGenerating();
    if (count) setRepliesAtRisk(count);
    else quit();
  };
  return (
    <>
      <RailButton
        id="vantre"
        title={t("common:sidePanel.vantreAlt")}
        icon={<img src={mark} width={22} height={22} alt="" />}
        onClick={(event) => setAnchorRect(event.currentTarget.getBoundingClientRect())}
      />
      {anchorRect && (
        <Menu
          ariaLabel={t("common:sidePanel.vantreAlt")}
          anchorRect={anchorRect}
          align="start"
          onClose={() => setAnchorRect(undefined)}
          items={[
            ...(["code", "studio"] as const).map((mode) => ({
              id: mode,
              label: t(`settings:workspaceMode.mode.${mode}`),
              selected: mode === "code",
              onSelect: () => switchWorkspaceMode(mode),
            })),
            {
              id: "switch-project",
              separatorBefore: true,
              label: t("common:appMenu.switchProject"),
              onSelect: () => useProjectSwitch.getState().request(),
            },
            {
              id: "new-window",
              label: t("common:appMenu.newWindow"),
              onSelect: openNewWindow,
            },
            {
              id: "docs",
              label: t("common:appMenu.docs"),
              onSelect: () => useDocsViewerStore.getState().open(),
            },
            {
              id: "quit",
              label: t("common:appMenu.quit"),
              separatorBefore: true,
              onSelect: () => void askToQuit(),
            },
          ]}
        />
      )}
      {repliesAtRisk > 0 && (
        <QuitConfirmModal count={repliesAtRisk} onQuit={quit} onStay={() => setRepliesAtRisk(0)} />
      )}
    </>
  );
}
