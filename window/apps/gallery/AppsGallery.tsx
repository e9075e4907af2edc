/*
 * Lists the user's apps with search, category filter, sorting and one featured app, and opens the
 * detail panel and the guide on top. What is shown is worked out again on each render from the app
 * list and a few state values, so no filtered copy can go stale. Installing and enabling are left
 * to the flows object, which is handed on to the cards and the panel. With no apps at all, an
 * invitation to install one takes the place of the toolbar and the grid.
 */
import { useState } from "react";
import {
  AppIcon,
  Button,
  ChipButton,
  EmptyState,
  HelpIcon,
  PlusIcon,
  SearchBox,
  Select,
  takeLostFocus,
} from "../../kit";
import { type ListedApp, useAppsTranslation } from "../../routines";
import { isRunnable } from "../parts/AppStatus";
import { AppCard, FeaturedApp } from "./AppCard";
import { AppDetailPanel } from "./AppDetailPanel";
import { AppsExplainerStrip, AppsGuide } from "./AppsGuide";
import styles from "./gallery.module.css";
import { readAppRecents } from "./recents";
import type { AppFlows } from "./useAppFlows";

interface AppsGalleryProps {
  apps: ListedApp[];
  flows: AppFlows;
  /** hidden while an app is open, so that it keeps its search and filters */
  isHidden: boolean;
  onOpen(appId: string): void;
}

export function AppsGallery({ apps, flows, isHidden, onOpen }: AppsGalleryProps) {
  const t = useAppsTranslation();
  const [query, setQuery] = useState("");
  const [chosenCategory, setCategory] = useState<string>();
  const [sort, setSort] = useState("recent");
  const [detailId, setDetailId] = useState<string>();
  const [isGuideOpen, setGuideOpen] = useState(false);
  // The component stays mounted and returns null, which is what preserves the search, category and
  // sort order. React needs the same hooks in each render, so a new hook has to go above this
  // return.
  if (isHidden) {
    // Setting state while rendering makes React render again at once. The condition ends that
    // after one extra pass, and the detail panel doesn't reappear when the gallery comes back.
    if (detailId) setDetailId(undefined);
    return null;
  }

  const categories = [...new Set(apps.map((app) => app.category))].sort((a, b) => a.localeCompare(b));
  // The choice counts only while that category exists and there is another one. If the last app of
  // the chosen category is uninstalled, this becomes undefined and the whole list shows again.
  // With a single category the chips are hidden, so a filter still in force could not be cleared.
  const category = categories.find((one) => one === chosenCategory && categories.length > 1);
  // The fields are joined with spaces before the search, so a query may run across two of them:
  // "clock world" finds the name "Clock" with the tagline "World time". An empty query matches
  // everything, because each string includes the empty string.
  const found = apps.filter(
    (app) =>
      (!category || app.category === category) &&
      [app.name, app.tagline, app.category, app.description]
        .join(" ")
        .toLowerCase()
        .includes(query.trim().toLowerCase()),
  );
  // Sorting in place is fine here because filter has made a new array, so the prop keeps its
  // order. The "recent" choice doesn't sort and shows the apps in the order they arrived.
  if (sort === "name") found.sort((a, b) => a.name.localeCompare(b.name));
  // Without candidates there is no featured app, so the card disappears while the user searches or
  // filters.
  const candidates = query || category ? [] : apps.filter(isRunnable);
  // Stored ids are newest first, and one without a runnable app yields an empty array, which
  // flatMap drops. With the ids a, b and only b still runnable, b is featured. If none is left,
  // the first runnable app takes its place.
  const [recent] = readAppRecents().flatMap((id) => candidates.find((app) => app.id === id) ?? []);
  const featured = recent ?? candidates[0];
  // The state holds an id and not a record, so the panel gets the current data and closes by
  // itself when the app leaves the list.
  const detailed = apps.find(({ id }) => id === detailId);
  const actions = { flows, onOpen, onSelect: setDetailId };

  const learn = (
    <Button data-testid="apps-learn" onClick={() => setGuideOpen(true)}>
      <HelpIcon size={14} /> {t("apps:actions.howItWorks")}
    </Button>
  );
  // A function, because the empty page and the toolbar show the same button with different labels.
  const install = (label: string) => (
    <Button variant="primary" data-testid="install-app" onClick={() => flows.startInstall()}>
      <PlusIcon size={14} /> {label}
    </Button>
  );

  // The "all" chip stands for undefined, so it appears pressed whenever no category is in force,
  // even if an outdated choice is still stored. Cards are marked ambiguous when another app in the
  // full list has the same name, whether or not the search shows that one. The explainer strip
  // appears for an empty list and also for a search without results.
  return (
    <div className={styles.page}>
      <div className={styles.column}>
        <h1>{t("apps:hero.title")}</h1>
        <p className={styles.lead}>{t("apps:hero.subtitle")}</p>
        {apps.length === 0 ? (
          <EmptyState
            icon={AppIcon}
            title={t("apps:empty.title")}
            detail={t("apps:empty.body")}
            className={styles.empty}
            data-testid="apps-empty"
          >
            {install(t("apps:empty.installCta"))}
            {learn}
          </EmptyState>
        ) : (
          <>
            <div className={styles.row}>
              <SearchBox
                ref={takeLostFocus}
                className={styles.search}
                label={t("apps:toolbar.searchPlaceholder")}
                data-testid="apps-search"
                value={query}
                onChange={(event) => setQuery(event.target.value)}
              />
              <span className={styles.count}>{t("apps:toolbar.appCount", { count: apps.length })}</span>
              <Select
                aria-label={t("apps:toolbar.sortLabel")}
                className={styles.sort}
                value={sort}
                onChange={(event) => setSort(event.target.value)}
              >
                <option value="recent">{t("apps:toolbar.sortRecent")}</option>
                <option value="name">{t("apps:toolbar.sortName")}</option>
              </Select>
              {learn}
              {install(`${t("apps:toolbar.install")} ${t("apps:toolbar.installExt")}`)}
            </div>
            {featured && <FeaturedApp app={featured} isRecent={recent !== undefined} {...actions} />}
            {categories.length > 1 && (
              <div className={styles.row}>
                {[undefined, ...categories].map((one) => (
                  <ChipButton
                    key={one ?? ""}
                    title={one}
                    aria-pressed={one === category}
                    onClick={() => setCategory(one)}
                  >
                    <span className={styles.category}>{one ?? t("apps:toolbar.categoryAll")}</span>
                  </ChipButton>
                ))}
              </div>
            )}
            <h2 className={styles.label}>
              {found.length > 0
                ? `${t(query ? "apps:toolbar.results" : "apps:toolbar.yourApps")} · ${found.length}`
                : t("apps:toolbar.noResults", { query })}
            </h2>
            <div className={styles.grid}>
              {found.map((app) => (
                <AppCard
                  key={app.id}
                  app={app}
                  isAmbiguous={apps.some((other) => other !== app && other.name === app.name)}
                  {...actions}
                />
              ))}
            </div>
          </>
        )}
        {found.length === 0 && <AppsExplainerStrip />}
      </div>
      {detailed && (
        <AppDetailPanel app={detailed} flows={flows} onOpen={onOpen} onClose={() => setDetailId(undefined)} />
      )}
      {isGuideOpen && <AppsGuide onClose={() => setGuideOpen(false)} onInstall={flows.startInstall} />}
    </div>
  );
}
