/*
 * Draws a phone and a computer with lanes between them as one SVG. The state of phone access gives
 * the colour and, through `CHAPTERS`, a chapter that decides about lit lanes, comets and the
 * barrier. The shapes come from the geometry module; whether the drawing may move is passed to the
 * stylesheet as `data-moving`.
 */
import { useSyncExternalStore } from "react";
import { usePrefersReducedMotion } from "../../kit";
import { useSettingsModalStore } from "../../settings";
import styles from "./field.module.css";
import {
  CHAPTERS,
  COMPUTER_X,
  cometsOf,
  DISPATCH_LIT_LANE_ORDER,
  LANES,
  PHONE_X,
  TAILS,
  Y,
} from "./fieldGeometry";
import { PHONE_ACCESS_TONE_COLOURS, type PhoneAccessState, phoneAccessTone } from "./phoneAccessState";

interface StudioDispatchFieldProps {
  state: PhoneAccessState;
  attachedClientCount: number;
  /**
   * The id of an element elsewhere on the page whose text names the drawing for screen readers.
   */
  labelledBy: string;
}

/**
 * Defined outside the component so that it stays the same function. With a new one on each render,
 * `useSyncExternalStore` would subscribe again every time.
 */
function followVisibility(changed: () => void): () => void {
  document.addEventListener("visibilitychange", changed);
  return () => document.removeEventListener("visibilitychange", changed);
}

/** The drawing behind the page: what moves between phone and computer tells the state at a glance. */
export function StudioDispatchField({ state, attachedClientCount, labelledBy }: StudioDispatchFieldProps) {
  // An array instead of `||`, because all three hooks have to run on every render; a short circuit
  // would skip some and break React's order of hooks. One true entry is enough to remove
  // `data-moving`.
  const reasonsToRest = [
    usePrefersReducedMotion(),
    useSyncExternalStore(followVisibility, () => document.hidden),
    useSettingsModalStore(({ isOpen }) => isOpen),
  ];
  const chapter = CHAPTERS[state];
  // With two phones attached, the first two lanes of the fixed order light up. `slice` stops at
  // the end of the list, so more phones than lanes do no harm.
  const litLanes = chapter === "flowing" ? DISPATCH_LIT_LANE_ORDER.slice(0, attachedClientCount) : [];
  // `pathLength` makes every lane count as 1000 units long, whatever its real length, so dash
  // lengths and offsets mean the same share of each lane. The barrier runs from 118 units above
  // `Y` to 118 below it and is therefore centred on that height.
  return (
    // biome-ignore lint/a11y/noSvgWithoutTitle: the headline of the page names it
    <svg
      role="img"
      aria-labelledby={labelledBy}
      viewBox="0 0 1200 640"
      preserveAspectRatio="xMidYMid slice"
      className={styles.field}
      style={{ color: PHONE_ACCESS_TONE_COLOURS[phoneAccessTone(state)] }}
      data-chapter={chapter}
      data-lit-lanes={litLanes.length}
      data-moving={!reasonsToRest.includes(true) || undefined}
    >
      <path d={TAILS} strokeWidth={1.4} opacity={0.07} />
      {LANES.map((d, lane) => (
        <path
          key={d}
          d={d}
          pathLength={1000}
          className={styles.lane}
          opacity={litLanes.includes(lane) ? 0.3 : 0.12}
        />
      ))}
      {chapter === "blocked" && <path d={`M833 ${Y - 118}v236`} className={styles.barrier} />}
      {cometsOf(chapter, litLanes).map(({ lane, motion, ms, delay, still, opacity }) => (
        <path
          key={`${motion}${lane}`}
          d={LANES[lane]}
          pathLength={1000}
          className={styles.comet}
          data-comet={motion}
          strokeDashoffset={still}
          opacity={opacity}
          style={{ animationDuration: `${ms}ms`, animationDelay: `${delay}ms` }}
        />
      ))}
      <g className={`${styles.device} ${styles.phone}`}>
        <rect x={PHONE_X - 32} y={Y - 52} width={64} height={104} rx={12} />
        <path d={`M${PHONE_X - 14} ${Y - 34}h28M${PHONE_X - 10} ${Y + 38}h20`} />
      </g>
      <g className={styles.device} opacity={0.75}>
        <rect x={COMPUTER_X - 60} y={Y - 52} width={120} height={80} rx={8} />
        <rect x={COMPUTER_X - 72} y={Y + 36} width={144} height={10} rx={5} />
      </g>
    </svg>
  );
}
