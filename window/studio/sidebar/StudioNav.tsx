/*
 * Draws the studio's main navigation, where a click hands its work to the stores. Which row is
 * marked isn't kept here: it follows from the store's page and the active tab's type.
 * `useShownTabType` gives nothing while a page is open, so the projects row and a tab's row can't
 * both be marked.
 */
import type { ComponentProps } from "react";
import { hostOffers } from "../../core";
import { useTranslation } from "../../i18n";
import { AppIcon, ClockIcon, ComposeIcon, FolderIcon, type Icon } from "../../kit";
import { newLooseChat, openStudioTab } from "../store/projectActions";
import { useStudioPage, useStudioProjectsStore } from "../store/studioProjectsStore";
import { DispatchRow } from "../views";
import styles from "./sidebar.module.css";
import { useShownTabType } from "./useShownTabType";

export function StudioNav() {
  const { t } = useTranslation();
  const page = useStudioPage();
  const tabType = useShownTabType();
  // Read without subscribing: the store creates its actions once, and they fetch fresh state
  // themselves.
  const { openPage } = useStudioProjectsStore.getState();
  return (
    <nav aria-label={t("common:studio.nav.label")}>
      <NavRow icon={ComposeIcon} onClick={newLooseChat}>
        {t("common:studio.nav.new")}
      </NavRow>
      <NavRow icon={FolderIcon} isSelected={page === "projects"} onClick={() => openPage("projects")}>
        {t("common:studio.nav.projects")}
      </NavRow>
      <NavRow icon={ClockIcon} isSelected={tabType === "routines"} onClick={() => openStudioTab("routines")}>
        {t("common:studio.nav.scheduled")}
      </NavRow>
      {hostOffers("phoneAccess") && <DispatchRow />}
      <NavRow icon={AppIcon} isSelected={tabType === "apps"} onClick={() => openStudioTab("apps")}>
        {t("common:studio.nav.applets")}
      </NavRow>
    </nav>
  );
}

interface NavRowProps extends ComponentProps<"button"> {
  icon: Icon;
  isSelected?: boolean;
}

/**
 * `props` is spread last, so a caller's `className` or `aria-current` replaces the one set here
 * instead of adding to it.
 */
export const NavRow = ({ icon: RowIcon, isSelected, children, ...props }: NavRowProps) => (
  <button type="button" className={styles.item} aria-current={isSelected ? "page" : undefined} {...props}>
    <RowIcon size={15} />
    {children}
  </button>
);
