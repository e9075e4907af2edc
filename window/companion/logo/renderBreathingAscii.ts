/**
 * Renders three spheres, joined by two narrowing tubes, as 56 lines of 160 characters. The surface
 * is sampled once into an array that later calls share; a call rotates the points, projects them
 * and lets the nearest one decide a cell's character.
 */
const BREATHING_COLUMNS = 160;
const BREATHING_ROWS = 56;
const BREATHING_PROJECTION_SCALE = 107.52;
const BREATHING_LUMINANCE_RAMP = ".,-~:;=!*#$@";
const BREATHING_SPHERE_RADIUS = 1.8;
const BREATHING_SPHERES = [
  [-1.7, 3.4],
  [1.7, 0],
  [-1.7, -3.4],
];
const VIEWER_DISTANCE = 12;
const LINE = BREATHING_COLUMNS + 1;

/** Six numbers for each point: its position and its normal. Computed once; each frame only rotates them. */
let surface: Float32Array | undefined;

function makeSurface(): Float32Array {
  // The spheres need 3 * 53 * 210 points and the tubes 2 * 27 * 18 * 35, together 67,410. Smaller
  // steps need a larger array, because writes past its end are dropped silently.
  const points = new Float32Array(6 * 68_000);
  let filled = 0;
  function addSphere(x: number, y: number, radius: number, polarStep: number, step: number): void {
    for (let polar = 0; polar < Math.PI; polar += polarStep)
      for (let azimuth = 0; azimuth < 2 * Math.PI; azimuth += step, filled += 6) {
        points[filled + 3] = Math.sin(polar) * Math.cos(azimuth);
        points[filled + 4] = Math.cos(polar);
        points[filled + 5] = Math.sin(polar) * Math.sin(azimuth);
        points[filled] = x + radius * points[filled + 3];
        points[filled + 1] = y + radius * points[filled + 4];
        points[filled + 2] = radius * points[filled + 5];
      }
  }
  for (const [x, y] of BREATHING_SPHERES) addSphere(x, y, BREATHING_SPHERE_RADIUS, 0.06, 0.03);
  for (const tube of [0, 1]) {
    const [[x, y], [toX, toY]] = BREATHING_SPHERES.slice(tube);
    for (let station = 1; station < 28; station++) {
      const along = station / 28;
      // Thinnest halfway between two spheres: 1.8 * 0.35 = 0.63.
      const radius = BREATHING_SPHERE_RADIUS * (1 - 0.65 * Math.sin(Math.PI * along));
      addSphere(x + (toX - x) * along, y + (toY - y) * along, radius, 0.18, 0.18);
    }
  }
  return points.subarray(0, filled);
}

/** Draws the logo in characters, rotated about its vertical axis. */
export function renderBreathingAscii(angle: number): string {
  surface ??= makeSurface();
  const points = surface;
  const cells = new Uint8Array(LINE * BREATHING_ROWS - 1).fill(32);
  for (let at = BREATHING_COLUMNS; at < cells.length; at += LINE) cells[at] = 10;
  // Zero means empty: a point's nearness is above zero, because the viewer is farther away than
  // the shape reaches.
  const nearest = new Float32Array(cells.length);
  const cos = Math.cos(angle);
  const sin = Math.sin(angle);
  for (let at = 0; at < points.length; at += 6) {
    const nearness = 1 / (cos * points[at + 2] - sin * points[at] + VIEWER_DISTANCE);
    const scale = BREATHING_PROJECTION_SCALE * nearness;
    const column = Math.floor(BREATHING_COLUMNS / 2 + scale * (cos * points[at] + sin * points[at + 2]));
    const row = Math.floor(BREATHING_ROWS / 2 - (scale * points[at + 1]) / 2);
    // Valid only after the range check: column -1 would hit the line break of the row above.
    const cell = row * LINE + column;
    if (
      column < 0 ||
      column >= BREATHING_COLUMNS ||
      row < 0 ||
      row >= BREATHING_ROWS ||
      nearness <= nearest[cell]
    )
      continue;
    nearest[cell] = nearness;
    const light = Math.SQRT1_2 * (points[at + 4] - (cos * points[at + 5] - sin * points[at + 3]));
    // Unlit points get index 1, a comma; a light of 0.5 gives 11 * 0.575 = 6.3 and so an equals
    // sign.
    cells[cell] = BREATHING_LUMINANCE_RAMP.charCodeAt(Math.floor(11 * (0.85 * Math.max(0, light) + 0.15)));
  }
  return new TextDecoder().decode(cells);
}
