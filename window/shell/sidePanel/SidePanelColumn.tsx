/*
 * Lays out the rail in two groups and turns each RAIL entry into a button. EntryButton gets its
 * state and click handler from the entry's own action hook, or from usePanelAction if there is
 * none.
 */
import { useTranslation } from "../../i18n";
import { RAIL } from "../features/rail";
import { useIsTopCollapsed, useLayoutStore } from "../layout/layoutStore";
import { AppMenuButton } from "./AppMenuButton";
import { RailButton } from "./RailButton";
import type { RailAction, RailEntry } from "./railEntry";
import styles from "./SidePanelColumn.module.css";

/** The rail: the narrow column of buttons at the window's left edge. */
export function SidePanelColumn() {
  // The filter keeps the order of RAIL, which therefore decides the order of the buttons within a
  // group.
  const buttonsOf = (wanted: RailEntry["group"]) =>
    RAIL.filter(({ group }) => group === wanted).map((entry) => <EntryButton key={entry.id} entry={entry} />);
  return (
    <nav data-single-click className={`side-panel-wrapper ${styles.rail}`}>
      <div className={styles.group}>
        <AppMenuButton />
        {buttonsOf("top")}
      </div>
      <div className={styles.group}>{buttonsOf("bottom")}</div>
    </nav>
  );
}

function usePanelAction(id: string): RailAction {
  const isActive = useLayoutStore(({ activePanel }) => activePanel === id);
  const isCollapsed = useIsTopCollapsed();
  // An active panel doesn't count as selected while the top zone is collapsed, because nothing of
  // it is visible then.
  return { selected: isActive && !isCollapsed, onClick: () => useLayoutStore.getState().selectTopPanel(id) };
}

const always = () => true;

/** Each button always has the same entry, so it's safe to call the entry's hooks. */
function EntryButton({ entry }: { entry: RailEntry }) {
  const { t } = useTranslation();
  const { id, title, label, icon: EntryIcon, Badge, useIsOffered = always } = entry;
  const useAction: (id: string) => RailAction = entry.useAction ?? usePanelAction;
  // The action is spread last over the button's props, so a label key in it replaces the entry's
  // label, even if its value is undefined. RailButton then falls back to the title.
  const action = useAction(id);
  // This return comes after the hooks, so their order stays the same when the offer changes.
  if (!useIsOffered()) return null;
  return (
    <RailButton
      id={id}
      title={t(title)}
      label={label && t(label)}
      icon={
        <>
          <EntryIcon size={20} />
          {Badge && <Badge />}
        </>
      }
      {...action}
    />
  );
}
