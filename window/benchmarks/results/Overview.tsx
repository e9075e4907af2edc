/*
 * Turns the cases of a run into four charts: a status ring, pass rates by attempt, and average
 * cost and time. chartDataOf computes all the figures once, and the chart components only scale
 * and draw them. The ring and the pass rates each keep their own hover state, so moving the
 * pointer doesn't compute the figures again.
 */
import { memo, type ReactNode, useState } from "react";
import { formatDecimal, useTranslation } from "../../i18n";
import shared from "../benchmarks.module.css";
import { Section } from "../parts";
import type { ShownCase } from "./caseStatus";
import { type ChartData, chartDataOf } from "./figures";
import { dollars, seconds } from "./formats";
import styles from "./results.module.css";

export const Overview = memo(({ cases }: { cases: ShownCase[] }) => {
  const { t } = useTranslation();
  const { statusPieData, passRateData, costTimeData } = chartDataOf(
    cases,
    t("settings:benchmarkResults.total"),
  );
  return (
    <Section title={t("settings:benchmark.overview")}>
      <div className={styles.charts}>
        <Chart title={t("settings:benchmark.testStatusDistribution")}>
          <StatusRing slices={statusPieData} total={cases.length} />
        </Chart>
        <Chart title={t("settings:benchmark.passRateByAttempt")}>
          <PassRates columns={passRateData} />
        </Chart>
        <Chart title={t("settings:benchmark.averageCost")}>
          <Averages rows={costTimeData} field="avgCost" format={dollars} />
        </Chart>
        <Chart title={t("settings:benchmark.averageTime")}>
          <Averages rows={costTimeData} field="avgTime" format={seconds} />
        </Chart>
      </div>
    </Section>
  );
});

const Chart = ({ title, children }: { title: string; children: ReactNode }) => (
  <figure className={shared.column}>
    <figcaption>{title}</figcaption>
    {children}
  </figure>
);

const Swatch = ({ colour }: { colour: string }) => (
  <i className={styles.swatch} style={{ background: colour }} />
);

/**
 * Both values are percentages of the ring. Each edge consists of two arcs, because a single arc can't draw a full ring.
 */
function slicePath(from: number, length: number): string {
  // Converts a share of the slice into a point around the centre (60, 60). Dividing a percentage
  // by 50 gives multiples of π, so 100 is a full turn. Zero points right, and angles run clockwise
  // because y grows downwards. With from 25 and length 50, the share 0.5 gives 50 / 50 × π = π,
  // which at radius 50 is the point (10, 60).
  const at = (radius: number, share: number) => {
    const angle = ((from + length * share) / 50) * Math.PI;
    return `${60 + radius * Math.cos(angle)} ${60 + radius * Math.sin(angle)}`;
  };
  // Each half covers at most 180 degrees, so the large-arc flag can stay 0 for slices of any size.
  const outer = `A50 50 0 0 1 ${at(50, 0.5)} A50 50 0 0 1 ${at(50, 1)}`;
  // Runs backwards, from share 1 to share 0 with the opposite sweep flag, so that the outline
  // closes into a band and doesn't cross itself.
  const inner = `A15 15 0 0 0 ${at(15, 0.5)} A15 15 0 0 0 ${at(15, 0)}`;
  return `M${at(50, 0)} ${outer} L${at(15, 1)} ${inner} Z`;
}

function StatusRing({ slices, total }: { slices: ChartData["statusPieData"]; total: number }) {
  // Shared by the ring and its list, so pointing at either one marks both. The centre shows the
  // count of the marked slice. With nothing marked, or with an index that no longer exists, it
  // falls back to the total.
  const [hovered, setHovered] = useState<number>();
  // Neighbouring slices get hues that are far apart: 0, 137.5, 275, then 412.5 % 360 = 52.5.
  const colour = (index: number) => `hsl(${(137.5 * index) % 360}, 70%, 60%)`;
  // The attribute is absent while nothing is hovered and false on the other slices during a hover,
  // so styles can tell these two cases apart.
  const hover = (index: number) => ({
    onPointerEnter: () => setHovered(index),
    onPointerLeave: () => setHovered(undefined),
    "data-hovered": hovered === undefined ? undefined : hovered === index,
  });
  return (
    <div className={styles.ring}>
      <svg width={120} height={120} viewBox="0 0 120 120" aria-hidden>
        {slices.map(({ status, percentage }, index) => (
          <path
            key={status}
            d={slicePath(
              slices.slice(0, index).reduce((sum, before) => sum + before.percentage, 0),
              percentage,
            )}
            fill={colour(index)}
            {...hover(index)}
          />
        ))}
        <text x={60} y={60} textAnchor="middle" dominantBaseline="central" fill="currentColor">
          {slices[hovered ?? -1]?.count ?? total}
        </text>
      </svg>
      <ul>
        {slices.map(({ status, percentage }, index) => (
          <li key={status} {...hover(index)}>
            <Swatch colour={colour(index)} />
            {status} {formatDecimal(percentage, 1)}%
          </li>
        ))}
      </ul>
    </div>
  );
}

/**
 * The first column covers all cases, so it has the highest attempt number of any language. That is
 * why the legend can be built from it alone.
 */
function PassRates({ columns }: { columns: ChartData["passRateData"] }) {
  const { t } = useTranslation();
  // Holds pointer coordinates relative to the viewport, moved by 12 pixels so that the tip doesn't
  // lie under the pointer.
  const [tip, setTip] = useState<{ left: number; top: number; text: string }>();
  // Later attempts are more opaque: 0.4, 0.55, 0.7 and so on. The total column uses another hue
  // than the languages, and the legend shows the hue of the languages.
  const colour = (hue: number, index: number) => `hsla(${hue}, 70%, 60%, ${0.4 + 0.15 * index})`;
  return (
    <>
      <div className={styles.columns}>
        {columns.map(({ category, attempts }, column) => {
          // The total of the first attempt is the base for the whole bar. Later totals leave out
          // cases with fewer allowed attempts, so shares of them couldn't be stacked. With 2 of 4
          // cases passed by attempt 2, the share is 50%, even if only 2 cases were allowed that
          // attempt.
          const totalTests = attempts[0].total;
          // The default covers the segment of the first attempt, which has no attempt before it to
          // subtract.
          const share = (passed = 0) => (passed / totalTests) * 100;
          const text = attempts
            .map((one) =>
              t("settings:benchmarkResults.attemptTooltipLine", {
                ...one,
                totalTests,
                percentage: formatDecimal(share(one.passed), 1),
              }),
            )
            .join("\n");
          return (
            <div key={category}>
              <span>{category}</span>
              <div
                className={styles.bar}
                role="img"
                aria-label={text}
                onPointerMove={({ clientX, clientY }) =>
                  setTip({ left: clientX + 12, top: clientY + 12, text })
                }
                onPointerLeave={() => setTip(undefined)}
              >
                {attempts.map(({ attempt, passed }, index) => {
                  // Pass counts are cumulative, so a segment shows only what its attempt added:
                  // 25% after the first and 50% after the second give two segments of 25%. An
                  // attempt that added nothing is left out, and a tiny one is raised to 3% to stay
                  // visible.
                  const height = share(passed) - share(attempts[index - 1]?.passed);
                  return (
                    height > 0 && (
                      <div
                        key={attempt}
                        style={{
                          height: `${Math.max(3, height)}%`,
                          background: colour(column ? 200 : 280, index),
                        }}
                      />
                    )
                  );
                })}
              </div>
              <strong>{formatDecimal(share(attempts.at(-1)?.passed), 1)}%</strong>
            </div>
          );
        })}
      </div>
      <div className={shared.row}>
        {columns[0].attempts.map(({ attempt }, index) => (
          <span key={attempt}>
            <Swatch colour={colour(200, index)} />
            {t("settings:benchmarkResults.attemptLabel", { attempt })}
          </span>
        ))}
      </div>
      {tip && (
        <div className={styles.tip} style={{ left: tip.left, top: tip.top }}>
          {tip.text}
        </div>
      )}
    </>
  );
}

function Averages({
  rows,
  field,
  format,
}: {
  rows: ChartData["costTimeData"];
  field: "avgCost" | "avgTime";
  format(value: number): string;
}) {
  // Bars are relative to the largest average in the same chart. If that is 0, no division takes
  // place, because a zero value gets no width at all. Small values are raised to 15% to leave room
  // for their text: 0.02 against 0.5 would be 4%.
  const largest = Math.max(...rows.map((row) => row[field]));
  return rows.map(({ category, [field]: value }) => (
    <div key={category} className={styles.average}>
      <span>{category}</span>
      <div>
        <div
          data-tone={value ? undefined : "idle"}
          style={{ width: value ? `${Math.max(15, (value / largest) * 100)}%` : undefined }}
        >
          {format(value)}
        </div>
      </div>
    </div>
  ));
}
