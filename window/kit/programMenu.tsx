import type { ReactNode } from "react";
import { openNewWindow, raise } from "../bridge";
import { nameOfKey, type Translate, useTranslation } from "../i18n";
import mark from "../icon.svg";
import { isMac, keysOf } from "../keyboard";
import type { MenuItem } from "./Menu";
import { MenuButton } from "./MenuButton";
import styles from "./programMenu.module.css";

const shownKeys = (id: Parameters<typeof keysOf>[0]) =>
  keysOf(id)
    .map(nameOfKey)
    .join(isMac() ? "" : "+");

/** Menu entries for the whole program. Every screen has a menu that ends with them. */
export const programMenu = (t: Translate): MenuItem[] => [
  {
    id: "settings",
    separatorBefore: true,
    label: t("settings:title"),
    trailing: shownKeys("openSettings"),
    onSelect: () => raise("open-settings"),
  },
  { id: "docs", label: t("common:appMenu.docs"), onSelect: () => raise("open-docs") },
  {
    id: "new-window",
    label: t("common:appMenu.newWindow"),
    trailing: shownKeys("newWindow"),
    onSelect: openNewWindow,
  },
  { id: "quit", separatorBefore: true, label: t("common:appMenu.quit"), onSelect: quitProgram },
];

/** The host asks the user first if something would be lost. */
export const quitProgram = (): void => window.hostAPI.send("app:quit");

/** The program's logo with this menu, for a screen without a menu of its own. */
export function ProgramMenuButton({ children }: { children?: ReactNode }) {
  const { t } = useTranslation();
  const label = t("common:sidePanel.vantreAlt");
  return (
    <MenuButton ariaLabel={label} align="start" items={programMenu(t)}>
      {(button) => (
        <button
          type="button"
          className={styles.button}
          aria-label={label}
          data-testid="program-menu"
          {...button}
        >
          <img src={mark} width={22} height={22} alt="" />
          {children}
        </button>
      )}
    </MenuButton>
  );
}
