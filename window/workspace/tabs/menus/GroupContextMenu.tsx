/*
 * Shows a popover in which a tab group can be renamed, recoloured, dissolved or closed. The name
 * and colour go straight to the tab actions, while closing the whole group is left to the caller's
 * closeGroup. Picking a colour leaves the popover open, so several can be tried in a row.
 * Finishing the name or choosing one of the items below the line closes it.
 */
import { TAB_GROUP_COLORS, type TabGroup, useTabActions } from "../../../chat";
import { useTranslation } from "../../../i18n";
import { Popover } from "../../../kit";
import { GroupNameField } from "../faces/GroupNameField";
import styles from "./GroupContextMenu.module.css";

interface GroupContextMenuProps {
  group: TabGroup;
  /** the number of the group's tabs in this pane */
  tabCount: number;
  anchorRect: DOMRect;
  onClose: () => void;
  closeGroup: (groupId: string) => void;
}

/** Changes a group's name and colour, and removes the group with or without its tabs. */
export function GroupContextMenu({
  group,
  tabCount,
  anchorRect,
  onClose,
  closeGroup,
}: GroupContextMenuProps) {
  const { t } = useTranslation();
  const { renameGroup, setGroupColor, deleteGroup } = useTabActions();
  // Builds an item that closes the popover before it runs its action. The item for ungrouping is
  // left out when this pane has none of the group's tabs, but the one for removing the group is
  // there even then.
  const item = (label: string, run: () => void) => (
    <button
      type="button"
      className={styles.item}
      onClick={() => {
        onClose();
        run();
      }}
    >
      {label}
    </button>
  );
  return (
    <Popover role="dialog" aria-label={group.name} anchorRect={anchorRect} align="start" onClose={onClose}>
      <div className={styles.menu}>
        <GroupNameField
          groupName={group.name}
          placeholder={t("chat:tabGroups.groupNamePlaceholder")}
          onRename={(name) => renameGroup(group.id, name)}
          onDone={onClose}
        />
        <div className={styles.colors}>
          {TAB_GROUP_COLORS.map((color) => (
            <button
              type="button"
              key={color}
              title={color}
              aria-label={color}
              aria-pressed={color === group.color}
              className={styles.color}
              style={{ background: color }}
              onClick={() => setGroupColor(group.id, color)}
            />
          ))}
        </div>
        <hr className={styles.line} />
        {tabCount > 0 && item(t("chat:tabGroups.ungroup"), () => deleteGroup(group.id))}
        {item(t("chat:tabGroups.removeGroup"), () => closeGroup(group.id))}
      </div>
    </Popover>
  );
}
