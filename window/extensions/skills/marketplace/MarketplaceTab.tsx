/*
 * Puts the marketplace together: search on top, the list on the left, and the selected skill with
 * its install actions on the right. Rows are worked out on each render from the query, the results
 * and the lockfile, and the selection is looked up in them, so it can't point to a row that is
 * gone. Clicks and keys both end in `installSelected`, which holds the checks before an install.
 * When `useInstall` reports success, the ribbon shows it.
 */
import { type KeyboardEvent, type RefObject, useEffect, useState } from "react";
import type { SkillInstallScope } from "../../../../contract";
import { Note } from "../../../kit";
import { useInstall } from "../install/useInstall";
import { Ribbon } from "../Ribbon";
import { useSkillInstallPaths } from "../skillPlaces";
import { useSkillsStore } from "../skillsStore";
import { useSuccessRibbon } from "../useSuccessRibbon";
import { InstallActions } from "./InstallActions";
import { MarketplacePreviewPane } from "./MarketplacePreviewPane";
import { MarketplaceSearchBar, SKILL_CATEGORIES, useMarketplaceSearch } from "./MarketplaceSearchBar";
import { MarketplaceSkillList } from "./MarketplaceSkillList";
import { MarketplaceWelcome } from "./MarketplaceWelcome";
import styles from "./marketplace.module.css";
import {
  type MarketplaceRow,
  marketplaceInstallState,
  marketplaceRows,
  registryId,
  sourceOf,
} from "./marketplaceRows";
import { loadFeaturedMarketplace, useMarketplaceStore } from "./marketplaceStore";
import { lookUp } from "./skillUpdates";

export function MarketplaceTab({ searchRef }: { searchRef: RefObject<HTMLInputElement | null> }) {
  const { query, results, installedSnapshots, loading, loadingMore } = useMarketplaceStore();
  const lockfile = useSkillsStore((state) => state.lockfile);
  const { resolveInstallScope } = useSkillInstallPaths();
  const search = useMarketplaceSearch();
  const ribbon = useSuccessRibbon();
  /** the id of a row, or the name of an installed skill */
  const [wanted, setWanted] = useState<string>();
  // `at` is the id of the row for which the user picked the scope. After picking the project scope
  // on row A, an installed row B still uses the scope it's installed in, while a row C that isn't
  // installed takes over the project scope.
  const [choice, setChoice] = useState<{ scope: SkillInstallScope; at?: string }>({ scope: "user-vantre" });
  useEffect(loadFeaturedMarketplace, []);

  // The installed rows come first, as in the list on the screen. The arrow keys step through this
  // order, so the two must match.
  const groups = marketplaceRows(query, results, installedSnapshots, lockfile);
  const rows = [...groups.installed, ...groups.other];
  // Falls back to the first row, so something is selected as soon as there are rows. The test of
  // `wanted` is needed because a row that isn't installed has an undefined name, which would match
  // an undefined `wanted`.
  const selected: MarketplaceRow | undefined =
    rows.find(({ id, installed }) => wanted && [id, installed?.name].includes(wanted)) ?? rows[0];
  // An update replaces the skill where it's installed, unless the user chose another scope for this row.
  const scope = resolveInstallScope(
    (choice.at !== selected?.id && selected?.installed?.scope) || choice.scope,
  );

  // This callback is from the time when the install started, so `lockfile` is the state before it.
  const { install, stateOf, question } = useInstall(({ source, name, version, scope, wasForced }) => {
    if (source.kind !== "registry") return;
    // A forced install counts as an update, and so does one whose name was already in the lockfile
    // for the same scope. The same skill in another scope is a new install.
    const kind = wasForced || lockfile.skills[name]?.[scope] ? "updated" : "installed";
    ribbon.reportInstallSuccess({ kind, name, version, scope, slug: source.slug });
    lookUp(source);
  });

  // Repeats the checks for a running or finished install, because the button stays clickable and
  // the shortcuts come here without passing it.
  function installSelected(at: SkillInstallScope): void {
    if (!selected || stateOf(registryId(selected)).isInstalling) return;
    if (marketplaceInstallState(selected, selected.installed) === "installed") return;
    // Fixes the selection to this row. If it was just the fallback to the first row, the
    // regrouping after the install could select another one.
    setWanted(selected.id);
    // The first argument has to be the same id that `stateOf` is asked for, or the progress and
    // error never reach the button. The scope is resolved here because the shortcuts pass a fixed
    // one.
    install(registryId(selected), sourceOf(selected), resolveInstallScope(at));
  }

  function handleKey(event: KeyboardEvent): void {
    const target = event.target as HTMLElement;
    // React events also bubble out of portals, so a key pressed in a dialog can arrive here
    // although its element is outside the panel; the `contains` test drops it. During text
    // composition, Enter and the arrows belong to the input method.
    if (!selected || !event.currentTarget.contains(target) || event.nativeEvent.isComposing) return;
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    // Past either end the index finds no row, and the selection stays. In a list of three, index 2
    // plus 1 gives undefined and so the current row. The shortcut with Cmd or Ctrl is tested
    // before the plain Enter, so it also works from the search field.
    if (step) setWanted((rows[rows.indexOf(selected) + step] ?? selected).id);
    else if (event.key !== "Enter") return;
    else if (event.metaKey || event.ctrlKey)
      installSelected(event.shiftKey ? "project-vantre" : "user-vantre");
    // Enter only installs from a row of the list. Other buttons handle the key themselves.
    else if (target.dataset.skillId) installSelected(scope);
    else return;
    // Reached just when the key was used here. Without it, Enter would also click the focused row,
    // and the arrows would move the text cursor or scroll.
    event.preventDefault();
    event.stopPropagation();
  }

  // A message about an uninstall shows beside whichever row is selected, while one about an
  // install needs the slug of the selected row.
  const { lastAction } = ribbon;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys of the search field and of the rows
    <div className={styles.panel} onKeyDown={handleKey}>
      <MarketplaceSearchBar search={search} inputRef={searchRef} />
      <div
        className={styles.progress}
        data-busy={((loading || loadingMore) && results.length > 0) || undefined}
      />
      <div className={styles.columns}>
        <MarketplaceSkillList {...groups} selectedId={selected?.id} onSelect={setWanted} />
        <div key={selected?.id} className={styles.detail}>
          {(lastAction?.kind === "uninstalled" || lastAction?.slug === selected?.slug) && (
            <Ribbon ribbon={ribbon} />
          )}
          {ribbon.error && <Note>{ribbon.error}</Note>}
          {selected ? (
            <MarketplacePreviewPane row={selected}>
              <InstallActions
                row={selected}
                {...stateOf(registryId(selected))}
                scope={scope}
                setScope={(scope) => setChoice({ scope, at: selected.id })}
                onInstall={() => installSelected(scope)}
                ribbon={ribbon}
              />
            </MarketplacePreviewPane>
          ) : (
            <MarketplaceWelcome
              onCategorySelect={search.choose}
              onSelectRecent={(name) => {
                // Goes back to all skills, since the chosen skill may not be in the current
                // results. `wanted` keeps the name, and the selection moves to the skill once a
                // row with it appears.
                search.choose(SKILL_CATEGORIES[0]);
                setWanted(name);
              }}
            />
          )}
        </div>
      </div>
      {question}
    </div>
  );
}
