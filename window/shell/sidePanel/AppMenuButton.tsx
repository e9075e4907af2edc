/*
 * Puts a rail button at the top of the side rail that opens a menu of workspace modes, a project
 * switch and the shared program commands. MenuButton owns the open state and hands its click
 * handler to the RailButton rendered inside it, so the menu's trigger looks like its neighbours.
 */
import { switchWorkspaceMode } from "../../core";
import { useTranslation } from "../../i18n";
import mark from "../../icon.svg";
import { MenuButton, programMenu } from "../../kit";
import { useProjectSwitch } from "../app/projectSwitch";
import { RailButton } from "./RailButton";

/** The menu with the commands that desktop programs have in their menu bar. */
export function AppMenuButton() {
  const { t } = useTranslation();
  const title = t("common:sidePanel.vantreAlt");
  return (
    <MenuButton
      ariaLabel={title}
      align="start"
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
          // Read from the store at click time, so this component doesn't re-render when the
          // project switch changes.
          onSelect: () => useProjectSwitch.getState().request(),
        },
        ...programMenu(t),
      ]}
    >
      {({ onClick }) => (
        <RailButton
          id="vantre"
          title={title}
          icon={<img src={mark} width={22} height={22} alt="" />}
          onClick={onClick}
        />
      )}
    </MenuButton>
  );
}
