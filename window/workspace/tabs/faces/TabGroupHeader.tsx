import {
  Children,
  type ComponentProps,
  type CSSProperties,
  type MouseEvent,
  type ReactNode,
  useEffect,
  useRef,
  useState,
} from "react";
import { getDisplayGroupName, type TabGroup } from "../../../chat";
import { ChevronDownIcon } from "../../../kit";
import { GroupNameField } from "./GroupNameField";
import styles from "./TabGroupHeader.module.css";

interface TabGroupHeaderProps {
  group: TabGroup;
  tabCount: number;
  /** number of running chats, shown while the group is collapsed */
  generatingCount: number;
  /** something new has happened in the collapsed group */
  isBreathing: boolean;
  /** the pane's current tab belongs to the group */
  hasActiveTab: boolean;
  isVertical: boolean;
  onToggleCollapsed: (groupId: string) => void;
  onRename: (groupId: string, name: string) => void;
  onContextMenu: (event: MouseEvent, group: TabGroup) => void;
  groupDragProps: ComponentProps<"div">;
  plusButton?: ReactNode;
  /** the tabs of the group that are visible */
  children: ReactNode;
}

/** Toggling waits this long after a click, since a double click renames the group instead. */
const DOUBLE_CLICK_MS = 300;

export function TabGroupHeader(props: TabGroupHeaderProps) {
  const { group, hasActiveTab, isVertical, plusButton, children } = props;
  const { id, isCollapsed, color } = group;
  const [isEditing, setEditing] = useState(false);
  const name = getDisplayGroupName(group.name);
  const hasTabs = Children.count(children) > 0;
  const isCompact = !isVertical && isCollapsed && hasActiveTab && !isEditing;
  const count = props.generatingCount > 0 ? `${props.generatingCount}/${props.tabCount}` : props.tabCount;

  const endEditing = () => setEditing(false);
  const waitingToggle = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(waitingToggle.current), []);
  const toggle = () => {
    waitingToggle.current = undefined;
    props.onToggleCollapsed(id);
  };
  const click = ({ detail }: MouseEvent) => {
    if (isEditing || detail > 1) return;
    // A click by keyboard has the detail 0. It can't become a double click, so it toggles at once.
    if (detail === 0) toggle();
    else waitingToggle.current = setTimeout(toggle, DOUBLE_CLICK_MS);
  };
  const rename = () => {
    // If the double click was slow, its first click has toggled the group already. This undoes that.
    if (waitingToggle.current === undefined) toggle();
    clearTimeout(waitingToggle.current);
    setEditing(true);
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it can be dragged; its buttons do everything else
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
          onClick={click}
          onDoubleClick={() => !isEditing && rename()}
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
