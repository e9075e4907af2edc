import {
  Children,
  type ComponentProps,
  type CSSProperties,
  type MouseEvent,
  type ReactNode,
  useState,
} from "react";
import { getDisplayGroupName, type TabGroup } from "../../../chat";
import { ChevronDownIcon } from "../../../kit";
import { GroupNameField } from "./GroupNameField";
import styles from "./TabGroupHeader.module.css";

interface TabGroupHeaderProps {
  group: TabGroup;
  tabCount: number;
  /** shown while the group is collapsed */
  generatingCount: number;
  /** something happened in a collapsed group */
  isBreathing: boolean;
  /** one of its tabs is the one that the pane shows */
  hasActiveTab: boolean;
  isVertical: boolean;
  onToggleCollapsed: (groupId: string) => void;
  onRename: (groupId: string, name: string) => void;
  onContextMenu: (event: MouseEvent, group: TabGroup) => void;
  groupDragProps: ComponentProps<"div">;
  plusButton?: ReactNode;
  /** the faces of the tabs that can be seen */
  children: ReactNode;
}

/** A group's name, and around it and its tabs the group's colour. */
export function TabGroupHeader(props: TabGroupHeaderProps) {
  const { group, hasActiveTab, isVertical, plusButton, children } = props;
  const { id, isCollapsed, color } = group;
  const [isEditing, setEditing] = useState(false);
  const name = getDisplayGroupName(group.name);
  const hasTabs = Children.count(children) > 0;
  const isCompact = !isVertical && isCollapsed && hasActiveTab && !isEditing;
  const count = props.generatingCount > 0 ? `${props.generatingCount}/${props.tabCount}` : props.tabCount;

  const endEditing = () => setEditing(false);

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it is dragged; its buttons do the rest
    <div
      className={`tab-group-header ${styles.group}`}
      data-group-id={id}
      data-breathing={props.isBreathing || undefined}
      style={{ "--group": color } as CSSProperties}
      onContextMenu={(event) => {
        event.preventDefault();
        event.stopPropagation();
        props.onContextMenu(event, group);
      }}
      {...props.groupDragProps}
    >
      <div className={styles.header}>
        <button
          type="button"
          aria-expanded={!isCollapsed}
          aria-label={isCollapsed ? `${name} ${count}` : name}
          title={name}
          className={styles.toggle}
          data-muted={!hasActiveTab || undefined}
          onClick={() => !isEditing && props.onToggleCollapsed(id)}
          onDoubleClick={() => setEditing(true)}
          onKeyDown={(event) => event.key === "F2" && setEditing(true)}
        >
          <ChevronDownIcon size={10} className={styles.chevron} />
          {!isEditing && !isCompact && <span className={styles.name}>{name}</span>}{" "}
          {isCollapsed && !isEditing && (
            <span className={styles.count} data-generating={props.generatingCount > 0 || undefined}>
              {count}
            </span>
          )}
        </button>
        {isEditing && (
          <GroupNameField
            groupName={group.name}
            onRename={(newName) => props.onRename(id, newName)}
            onDone={endEditing}
            onBlur={endEditing}
          />
        )}
        {isVertical && !isCollapsed && plusButton}
      </div>
      {hasTabs && <div className={styles.tabs}>{children}</div>}
      {!isVertical && !isCollapsed && plusButton}
    </div>
  );
}
