import type { PhoneAccessState } from "./phoneAccessState";

/** In a drawing of 1200 by 640: a phone and a computer, and seven lanes between them. */
export const PHONE_X = 280;
export const COMPUTER_X = 980;
export const Y = 470;

const OFFSETS = [0, 1, 2, 3, 4, 5, 6].map((lane) => 46 * (lane - 3));

export const LANES = OFFSETS.map((by) => `M${PHONE_X} ${Y}C460 ${Y + by} 800 ${Y + by} ${COMPUTER_X} ${Y}`);

/** The lanes go on beyond both ends, and out of the picture. */
export const TAILS = OFFSETS.map((by) => Y + 2.2 * by)
  .map((y) => `M-60 ${y}C60 ${y} 170 ${Y} ${PHONE_X} ${Y}M${COMPUTER_X} ${Y}C1090 ${Y} 1200 ${y} 1260 ${y}`)
  .join("");

export const DISPATCH_LIT_LANE_ORDER = [3, 2, 4, 1, 5, 0, 6];

export const CHAPTERS = {
  off: "dark",
  checking: "asking",
  connecting: "reaching",
  signIn: "blocked",
  restart: "blocked",
  ready: "waiting",
  active: "flowing",
} as const satisfies Record<PhoneAccessState, string>;

/** A dash that runs along a lane. */
interface Comet {
  lane: number;
  motion: "in" | "out" | "reach" | "cross";
  ms: number;
  delay: number;
  /** its dash offset while nothing moves */
  still: number;
  opacity: number;
}

export function cometsOf(chapter: (typeof CHAPTERS)[PhoneAccessState], litLanes: number[]): Comet[] {
  switch (chapter) {
    case "asking":
      return [{ lane: 3, motion: "cross", ms: 5200, delay: 0, still: -500, opacity: 0.4 }];
    case "waiting":
      return [{ lane: 3, motion: "cross", ms: 4400, delay: 0, still: -480, opacity: 0.9 }];
    case "reaching":
      return [3, 2, 4].map((lane, at) => ({
        lane,
        motion: "reach",
        ms: 2100,
        delay: 420 * at,
        still: -640,
        opacity: 0.75,
      }));
    default:
      return litLanes.flatMap((lane, at) => [
        { lane, motion: "in", ms: 2400, delay: 300 * at, still: -320 - 90 * at, opacity: 0.8 },
        { lane, motion: "out", ms: 2400, delay: 1200 + 300 * at, still: 90 * at - 700, opacity: 0.5 },
      ]);
  }
}
