/**
 * Paints one frame on a canvas in one of three styles. drawWaveform clears the canvas, sets the
 * colours and passes the frame to the matching function in DRAWINGS. Each of these turns levels
 * into shares from 0 to 1, or takes a sine of the time if there is no data, so no state is kept
 * between frames.
 */
export type WaveformStyle = "bars" | "line" | "circular";

export interface WaveformFrame {
  /** levels from 0 to 255, by frequency */
  data: Uint8Array | null;
  /** seconds */
  time: number;
  color: string;
}

const BARS = 8;
const LINE_POINTS = 100;
const CIRCLE_STEPS = 60;

const wave = (angle: number): number => Math.sin(angle % (2 * Math.PI));
/**
 * Picks a single level rather than an average: with 128 levels, a share of 3/8 reads index 48. The
 * index is held to the last entry, and an empty array gives 0.
 */
const levelAt = (data: Uint8Array, share: number): number =>
  (data[Math.min(Math.floor(share * data.length), data.length - 1)] ?? 0) / 255;

/** Draws one frame of a sound level. Without data, it draws a calm wave. */
export function drawWaveform(canvas: HTMLCanvasElement, style: WaveformStyle, frame: WaveformFrame): void {
  const context = canvas.getContext("2d");
  if (!context) return;
  context.clearRect(0, 0, canvas.width, canvas.height);
  context.fillStyle = frame.color;
  context.strokeStyle = frame.color;
  context.lineWidth = 2;
  DRAWINGS[style](context, canvas, frame);
}

type Drawing = (
  context: CanvasRenderingContext2D,
  size: { width: number; height: number },
  frame: WaveformFrame,
) => void;

const DRAWINGS: Record<WaveformStyle, Drawing> = {
  bars: (context, { height }, { data, time }) => {
    for (let bar = 0; bar < BARS; bar++) {
      // The calm wave moves between 0.1 and 0.7 of the height, so no bar vanishes.
      const share = data ? levelAt(data, bar / BARS) : 0.3 * wave(time + 0.2 * bar) + 0.4;
      context.fillRect(4 * bar + 1, (height * (1 - share)) / 2, 2, height * share);
    }
  },
  line: (context, { width, height }, { data, time }) => {
    context.beginPath();
    for (let point = 0; point < LINE_POINTS; point++) {
      const share = point / LINE_POINTS;
      const offset = data ? levelAt(data, share) - 0.5 : 0.2 * wave(time + 0.05 * point);
      // On an empty path the first lineTo only sets the starting point, so no moveTo is needed.
      context.lineTo(share * width, height / 2 + offset * height);
    }
    context.stroke();
  },
  circular: (context, { width, height }, { data, time }) => {
    // The swing is at most 0.5, so the radius reaches at most half the shorter side and the circle
    // stays inside the canvas.
    const base = Math.min(width, height) / 3;
    context.beginPath();
    for (let step = 0; step <= CIRCLE_STEPS; step++) {
      const share = step / CIRCLE_STEPS;
      const swing = data ? 0.5 * levelAt(data, share) : 0.2 * wave(time + 0.1 * step);
      const radius = base * (1 + swing);
      const angle = share * 2 * Math.PI;
      context.lineTo(width / 2 + radius * Math.cos(angle), height / 2 + radius * Math.sin(angle));
    }
    context.closePath();
    context.stroke();
  },
};
