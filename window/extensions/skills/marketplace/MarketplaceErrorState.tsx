/*
 * Explains a failed marketplace request and offers to repeat it. With `stale` set it is a warning
 * that gives the age of the cached results, otherwise an error with the full reason.
 */
import { type Translate, useTranslation } from "../../../i18n";
import { Button, Note } from "../../../kit";
import parts from "../../parts/parts.module.css";
import { searchMarketplace, useMarketplaceStore } from "./marketplaceStore";

/**
 * Maps the store's error reasons to parts of translation keys. Each value needs both a `Title` and
 * a `Body` text.
 */
const REASONS = {
  unreachable: "unreachable",
  "server-error": "serverError",
  "rate-limited": "rateLimited",
  unknown: "unknown",
} as const;

/**
 * Each unit is rounded from the one before, and the rounded value picks the next unit. An age of
 * 90 minutes gives 1.5 and so 2 hours, and 1416 minutes give 23.6, rounded to 24, which is shown
 * as 1 day.
 */
function formatCacheAge(time: number | undefined, t: Translate): string {
  // A missing time, or 0, gets a vague wording instead of an age counted from 1970.
  if (!time) return t("settings:skills.marketplace.relativeAge.earlier");
  if (Date.now() - time < 60_000) return t("settings:skills.welcome.relativeJustNow");
  const minutes = Math.round((Date.now() - time) / 60_000);
  const hours = Math.round(minutes / 60);
  if (minutes < 60) return t("settings:marketplaceErrorState.minutesAgo", { minutes });
  return hours < 24
    ? t("settings:marketplaceErrorState.hoursAgo", { hours })
    : t("settings:marketplaceErrorState.daysAgo", { days: Math.round(hours / 24) });
}

/** Says that the registry failed, and whether an older list is shown instead. */
export function MarketplaceErrorState({ installedCount }: { installedCount: number }) {
  const { t } = useTranslation();
  // The retry repeats the `query` from here. While `loading` is set its click does nothing, so
  // requests don't pile up, yet the button isn't disabled.
  const { query, stale, errorReason, cachedAt, loading } = useMarketplaceStore();
  if (!errorReason) return null;
  const title = t(`settings:skills.marketplace.error.${REASONS[errorReason]}Title`);
  return (
    <Note tone={stale ? "warning" : "error"} className={parts.group}>
      {stale ? (
        t("settings:marketplaceErrorState.showingCachedResults", { age: formatCacheAge(cachedAt, t), title })
      ) : (
        <>
          <strong>{title}</strong>
          {t(`settings:skills.marketplace.error.${REASONS[errorReason]}Body`)}{" "}
          {installedCount > 0 && t("settings:skills.marketplace.error.installedStillAvailable")}
        </>
      )}
      <div>
        <Button small aria-busy={loading} onClick={() => loading || searchMarketplace(query)}>
          {t(loading ? "common:buttons.retrying" : "common:buttons.retry")}
        </Button>
      </div>
    </Note>
  );
}
