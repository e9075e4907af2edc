/*
 * Draws a small ring that is filled to a given share, with a tooltip that lists the token counts.
 * The outer component splits its props: share and style go to the ring, the rest to the tooltip.
 * Both get finished numbers and keep no state.
 */
import type { CSSProperties } from "react";
import { formatTokenCount } from "../../context";
import { useTranslation } from "../../i18n";
import { Tooltip } from "../../kit";
import type { CacheStats } from "./measureHistory";
import styles from "./TokenCircle.module.css";
import { TOKEN_BREAKDOWN_LABELS } from "./tokenBreakdown";

interface TokenCircleProps {
  /** the used share of the context window, from 0 to 1 */
  pct: number;
  tokenCount: number;
  maxTokens: number;
  /**
   * Counts by part of the prompt. A part that has no label is listed under its key.
   */
  tokenDetails: Readonly<Record<string, number>>;
  title: string;
  cacheStats?: CacheStats | null;
  style?: CSSProperties;
}

/** A ring that shows how full the context window is. Its tooltip lists what fills it. */
export const TokenCircle = ({ pct, style, ...details }: TokenCircleProps) => (
  <Tooltip direction="top" alignment="end" delay={250} content={<TokenDetails {...details} />}>
    <TokenRing pct={pct} style={style} />
  </Tooltip>
);

const RADIUS = 10;
/**
 * The circumference, about 62.8. As the dash length it also sets the gap, so one dash covers the
 * whole circle and the offset decides how much of it is visible.
 */
const LENGTH = 2 * Math.PI * RADIUS;
/**
 * The colour at 50 percent, where the two mixes meet. At 25 percent it's mixed half and half with
 * the accent colour, at 75 percent with the error colour.
 */
const HALF_FULL = "#73956c";

/** The ring's colour: from the accent colour through green to red. */
const ringColour = (percent: number): string =>
  percent <= 50
    ? `color-mix(in srgb, ${HALF_FULL} ${2 * percent}%, var(--vantre-unifiedUi-accent))`
    : `color-mix(in srgb, var(--vantre-unifiedUi-errorText) ${2 * (percent - 50)}%, ${HALF_FULL})`;

function TokenRing({ pct, style }: Pick<TokenCircleProps, "pct" | "style">) {
  // The cap keeps the offset from going below 0 when the prompt is larger than the window. A share
  // of 0.25 gives an offset of about 47.1, which leaves a quarter of the circle drawn.
  const percent = Math.min(100, 100 * pct);
  return (
    <svg width={20} height={20} viewBox="0 0 24 24" className={styles.ring} style={style} aria-hidden="true">
      <circle cx={12} cy={12} r={RADIUS} className={styles.track} />
      <circle
        cx={12}
        cy={12}
        r={RADIUS}
        className={styles.filled}
        stroke={ringColour(percent)}
        strokeDasharray={LENGTH}
        strokeDashoffset={LENGTH * (1 - percent / 100)}
      />
    </svg>
  );
}

/**
 * Rows appear in the order of the object's keys, including those with 0 tokens.
 */
function TokenDetails({
  title,
  tokenCount,
  maxTokens,
  cacheStats,
  tokenDetails,
}: Omit<TokenCircleProps, "pct" | "style">) {
  const { t } = useTranslation();
  return (
    <div className={styles.details}>
      <strong>{title}</strong>
      <div>
        {t("chat:tokenTracker.totalUsage", {
          tokenCount: formatTokenCount(tokenCount),
          maxTokens: formatTokenCount(maxTokens),
        })}
      </div>
      {cacheStats && (
        <div>
          {t("chat:tokenTracker.lastRoundCached", {
            cachedTokens: formatTokenCount(cacheStats.cachedTokens),
            promptTokens: formatTokenCount(cacheStats.promptTokens),
            hitRate: Math.round(cacheStats.hitRatePct),
          })}
        </div>
      )}
      <hr />
      <div>{t("chat:tokenTracker.breakdownTitle")}</div>
      <dl>
        {Object.entries(tokenDetails).map(([part, count]) => (
          <div key={part}>
            <dt>{part in TOKEN_BREAKDOWN_LABELS ? t(TOKEN_BREAKDOWN_LABELS[part]) : part}:</dt>
            <dd>{formatTokenCount(count)}</dd>
          </div>
        ))}
      </dl>
    </div>
  );
}
