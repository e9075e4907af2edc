/*
 * Opens a StudioMenu from an icon button, with one translated label naming both. Entries that are
 * false are left for StudioMenu to drop.
 */
import { useTranslation } from "../../i18n";
import { IconButton, MoreIcon } from "../../kit";
import { StudioMenu, type StudioMenuItem } from "./StudioMenu";

export function MoreMenu({ items, testId }: { items: (StudioMenuItem | false)[]; testId?: string }) {
  const label = useTranslation().t("common:studio.actions.more");
  return (
    <StudioMenu label={label} items={items}>
      {(trigger) => (
        <IconButton icon={MoreIcon} iconSize={14} label={label} data-testid={testId} {...trigger} />
      )}
    </StudioMenu>
  );
}
