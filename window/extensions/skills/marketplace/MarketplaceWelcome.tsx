/*
 * Fills the empty state of the marketplace with two groups of chips. The category chips pass the
 * whole category to the parent, while the chips of recent installs pass only the skill's name.
 * Recent installs come from the lockfile in the skills store, so they are there without a registry
 * answer. The component keeps no state of its own: a change of the lockfile renders it again.
 */
import { formatDate, type Translate, useTranslation } from "../../../i18n";
import { ChipButton, EmptyState, Row, SkillIcon, Stack } from "../../../kit";
import { Heading } from "../../parts/parts";
import { scopeWord } from "../skillPlaces";
import { useSkillsStore } from "../skillsStore";
import { SKILL_CATEGORIES, type SkillCategory } from "./MarketplaceSearchBar";
import styles from "./marketplace.module.css";
import { registryInstalls } from "./marketplaceRows";

const MOST_RECENT = 5;

/**
 * Rounds down at each step and picks the largest unit that is at least one. For 90 minutes,
 * `minutes` is 90, `hours` is 1 and `days` is 0, so the text says one hour. From 30 days on, the
 * date itself is shown. A time in the future gives negative minutes and reads as just now.
 */
function formatInstalledRelative(date: string | undefined, t: Translate): string {
  const time = Date.parse(date ?? "");
  if (Number.isNaN(time)) return t("settings:skills.welcome.relativeRecently");
  const minutes = Math.floor((Date.now() - time) / 60_000);
  const hours = Math.floor(minutes / 60);
  const days = Math.floor(hours / 24);
  if (minutes < 1) return t("settings:skills.welcome.relativeJustNow");
  if (hours < 1) return t("settings:marketplaceWelcome.relativeMinutesAgo", { minutes });
  if (days < 1) return t("settings:marketplaceWelcome.relativeHoursAgo", { hours });
  return days < 30 ? t("settings:marketplaceWelcome.relativeDaysAgo", { days }) : formatDate(time);
}

interface WelcomeProps {
  onCategorySelect(category: SkillCategory): void;
  onSelectRecent(name: string): void;
}

/** Shown instead of a preview while the list is empty. */
export function MarketplaceWelcome({ onCategorySelect, onSelectRecent }: WelcomeProps) {
  const { t } = useTranslation();
  // Sorting in place is fine here, because the filter in `registryInstalls` returns a new array
  // and the store's data keeps its order.
  const recent = registryInstalls(useSkillsStore((state) => state.lockfile))
    .sort((a, b) => (b.installedAt ?? "").localeCompare(a.installedAt ?? ""))
    .slice(0, MOST_RECENT);
  return (
    <EmptyState
      icon={SkillIcon}
      title={t("settings:skills.welcome.title")}
      detail={t("settings:skills.welcome.body")}
    >
      <Stack className={styles.welcome}>
        <Heading>{t("settings:skills.welcome.popularCategories")}</Heading>
        <Row>
          {SKILL_CATEGORIES.slice(1).map((category) => (
            <ChipButton key={category.id} onClick={() => onCategorySelect(category)}>
              {t(category.label)}
            </ChipButton>
          ))}
        </Row>
        {recent.length > 0 && <Heading>{t("settings:skills.welcome.recentlyInstalled")}</Heading>}
        <Row>
          {recent.map(({ name, scope, version, installedAt }) => (
            <ChipButton
              key={`${name} ${scope}`}
              tone="accent"
              title={t("settings:marketplaceWelcome.installedRelative", {
                relative: formatInstalledRelative(installedAt, t),
              })}
              onClick={() => onSelectRecent(name)}
            >
              {name}{" "}
              {version ? t("settings:marketplaceWelcome.versionPrefix", { version }) : scopeWord(scope)}
            </ChipButton>
          ))}
        </Row>
      </Stack>
    </EmptyState>
  );
}
