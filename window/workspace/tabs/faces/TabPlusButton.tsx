/*
 * Renders a button with a plus icon, either for the strip itself or for one tab group. Without a
 * groupId it counts as the strip's own button, which also makes it the companion's target. Clicks
 * and handled context menus stop here, so the elements around the button don't react to them as
 * well.
 */
import type { ComponentProps, CSSProperties, MouseEvent } from "react";
import { useTranslation } from "../../../i18n";
import { PlusIcon } from "../../../kit";
import styles from "./TabPlusButton.module.css";

/** Identifies the strip's own plus button. All others belong to a tab group. */
export const NEW_CHAT_BUTTON = "new-chat";

interface TabPlusButtonProps {
  onClick: () => void;
  onContextMenu?: (event: MouseEvent) => void;
  groupId?: string;
  groupColor?: string;
  /** shows a text beside the icon */
  isLabelled?: boolean;
  isDragging: boolean;
  /**
   * These are spread last, so a prop given here replaces the button's own prop of the same name.
   */
  dropZoneProps?: ComponentProps<"button">;
}

export function TabPlusButton(props: TabPlusButtonProps) {
  const { groupId = NEW_CHAT_BUTTON, groupColor, isLabelled = false, onContextMenu } = props;
  const { t } = useTranslation();
  const label = t("chat:tabs.newChat");
  return (
    <button
      type="button"
      title={isLabelled ? undefined : label}
      aria-label={label}
      data-single-click
      className={styles.plus}
      data-plus-button={groupId}
      data-companion-target={groupId === NEW_CHAT_BUTTON ? "new-tab-button" : undefined}
      data-dragging={props.isDragging || undefined}
      data-labelled={isLabelled || undefined}
      style={{ "--group": groupColor } as CSSProperties}
      onClick={(event) => {
        event.stopPropagation();
        props.onClick();
      }}
      onContextMenu={(event) => {
        // Without a handler the event bubbles on, for example to a group header that opens its own
        // menu.
        if (!onContextMenu) return;
        event.preventDefault();
        event.stopPropagation();
        onContextMenu(event);
      }}
      {...props.dropZoneProps}
    >
      <PlusIcon size={12} />
      {isLabelled && label}
    </button>
  );
}
