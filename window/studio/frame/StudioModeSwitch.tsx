/*
 * Draws the button that names the current workspace mode and opens a menu with both modes,
 * followed by the program's own entries. `StudioMenu` hands its trigger properties to the function
 * below, which must spread them on the button for the menu to work.
 */
import { switchWorkspaceMode, useWorkspaceMode } from "../../core";
import { useTranslation } from "../../i18n";
import mark from "../../icon.svg";
import { ChevronDownIcon, programMenu, takeLostFocus } from "../../kit";
import { StudioMenu } from "../parts/StudioMenu";
import styles from "./frame.module.css";

/**
 * With `compact`, the name and the arrow are left out. The name is still in the `aria-label`, so
 * screen readers announce the mode in both forms, and the test id differs.
 */
export function StudioModeSwitch({ compact = false }: { compact?: boolean }) {
  const { t } = useTranslation();
  const current = useWorkspaceMode();
  const label = t("common:studio.mode.switchLabel");
  const name = t(`settings:workspaceMode.mode.${current}`);
  return (
    <StudioMenu
      label={label}
      items={[
        ...(["studio", "code"] as const).map((mode) => ({
          id: `workspace-mode-${mode}`,
          label: t(`settings:workspaceMode.mode.${mode}`),
          description: t(`common:studio.mode.${mode}Description`),
          selected: mode === current,
          onSelect: () => switchWorkspaceMode(mode),
        })),
        ...programMenu(t),
      ]}
    >
      {(trigger) => (
        <button
          ref={takeLostFocus}
          type="button"
          className={styles.modeSwitch}
          title={label}
          aria-label={`${label}: ${name}`}
          data-testid={compact ? "studio-mode-switch-compact" : "studio-mode-switch"}
          {...trigger}
        >
          <img src={mark} width={18} height={18} alt="" />
          {!compact && <span className={styles.leaf}>{name}</span>}
          {!compact && <ChevronDownIcon size={13} />}
        </button>
      )}
    </StudioMenu>
  );
}
