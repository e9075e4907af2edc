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

/** A click that is the first of two mustn't fold the group away under the second. */
const DOUBLE_CLICK_MS = 300;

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
  const waitingToggle = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(waitingToggle.current), []);
  const toggle = () => {
    waitingToggle.current = undefined;
    props.onToggleCollapsed(id);
  };
  const click = ({ detail }: MouseEvent) => {
    if (isEditing || detail > 1) return;
    // A click by keyboard, whose detail is 0, is never the first of two.
    if (detail === 0) toggle();
    else waitingToggle.current = setTimeout(toggle, DOUBLE_CLICK_MS);
  };
  const rename = () => {
    // After two slow clicks, the first has toggled it already.
    if (waitingToggle.current === undefined) toggle();
    clearTimeout(waitingToggle.current);
    setEditing(true);
  };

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
