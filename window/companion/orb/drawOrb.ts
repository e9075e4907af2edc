import { darkPalette } from "../../core";
import { everyFrame } from "../logo/TurningLogo";
import { type MicState, useOrbStageStore } from "./orbStageStore";

const { bloomBlue, bloomViolet, bloomCyan, bloomMagenta, bgMid } = darkPalette.onboardingAurora;

/** Three colours as nine fractions, then the speed. */
const mood = (colours: string[], speed: number) => [
  ...colours.flatMap((hex) => [1, 3, 5].map((at) => Number.parseInt(hex.slice(at, at + 2), 16) / 255)),
  speed,
];
const orbMoods: Record<MicState, number[]> = {
  idle: mood([bloomBlue, bloomViolet, bgMid], 0.32),
  listening: mood([bloomCyan, bloomBlue, bloomViolet], 0.7),
  thinking: mood([bloomViolet, bloomMagenta, bloomBlue], 0.55),
  speaking: mood([bloomBlue, bloomCyan, bloomViolet], 0.85),
};

const VERTEX =
  "attribute vec2 corner; varying vec2 p; void main() { p = corner * .5; gl_Position = vec4(corner, 0., 1.); }";
const FRAGMENT = `
precision highp float;
varying vec2 p;
uniform vec3 tint[3];
uniform float t, audio;
float fall(float from, float to, float x) { return 1. - smoothstep(to, from, x); }
float chance(vec2 at) { return fract(43758.5453123 * sin(dot(at, vec2(127.1, 311.7)))); }
float noise(vec2 at) {
  vec2 cell = floor(at), f = smoothstep(0., 1., fract(at));
  return mix(mix(chance(cell), chance(cell + vec2(1, 0)), f.x), mix(chance(cell + vec2(0, 1)), chance(cell + 1.), f.x), f.y);
}
float fractal(vec2 at) {
  float sum = 0., weight = .5;
  for (int octave = 0; octave < 4; octave++) { sum += weight * noise(at); at *= 2.05; weight *= .55; }
  return sum;
}
void main() {
  float d = length(p), c = cos(.22 * t), s = sin(.22 * t), R = .34 + .05 * audio;
  vec2 q = vec2(p.x * c - p.y * s, p.x * s + p.y * c);
  float u = fractal(2.4 * q + vec2(.18, .13) * t), v = fractal(4.2 * q - vec2(.11, .16) * t);
  vec3 colour = mix(mix(tint[2], tint[1], smoothstep(.15, .85, (u + v) / 2.)), tint[0], .75 * min(1., 1.8 * abs(u - v)));
  float body = fall(R + .015, R - .015, d);
  float rim = max(0., fall(R + .005, R - .005, d) - fall(R - .005, R - .035, d));
  float glint = .55 * fall(.14, 0., distance(p, vec2(-.08, .1)));
  // It ends within the canvas, whose corners would show otherwise.
  float halo = .18 * fall(R + .28, R + .005, d) * (1. - body) * fall(.5, .4, d);
  gl_FragColor = vec4(
    colour * body * (.85 + .4 * u) * (1. + .35 * audio) + mix(colour, tint[0], .35) * rim * .7 + tint[1] * halo + glint * body,
    min(1., body + .5 * rim + halo));
}`;

/** Draws the orb until the answer is called. Nothing where the graphics card can't. */
export function drawOrb(canvas: HTMLCanvasElement): (() => void) | undefined {
  const gl = canvas.getContext("webgl", { antialias: false });
  if (!gl) return undefined;
  const release = () => gl.getExtension("WEBGL_lose_context")?.loseContext();
  const program = gl.createProgram();
  for (const [kind, source] of [
    [gl.VERTEX_SHADER, VERTEX],
    [gl.FRAGMENT_SHADER, FRAGMENT],
  ] as const) {
    const shader = gl.createShader(kind);
    if (!shader) return void release();
    gl.shaderSource(shader, source);
    gl.compileShader(shader);
    gl.attachShader(program, shader);
  }
  gl.linkProgram(program);
  if (!gl.getProgramParameter(program, gl.LINK_STATUS)) return void release();
  // biome-ignore lint/correctness/useHookAtTopLevel: WebGL's, not a hook
  gl.useProgram(program);
  gl.bindBuffer(gl.ARRAY_BUFFER, gl.createBuffer());
  gl.bufferData(gl.ARRAY_BUFFER, new Float32Array([-1, -1, 1, -1, -1, 1, 1, 1]), gl.STATIC_DRAW);
  gl.enableVertexAttribArray(0);
  gl.vertexAttribPointer(0, 2, gl.FLOAT, false, 0, 0);
  const [tint, t, audio] = ["tint", "t", "audio"].map((name) => gl.getUniformLocation(program, name));

  let look = orbMoods[useOrbStageStore.getState().micState];
  let level = 0;
  let swirl = 0;
  let drawnAt: number | undefined;
  const stop = everyFrame((time) => {
    if (gl.isContextLost()) return stop();
    const { micState, getLevel } = useOrbStageStore.getState();
    look = look.map((value, at) => value + 0.07 * (orbMoods[micState][at] - value));
    const loudness = getLevel();
    level += (loudness > level ? 0.75 : 0.12) * (loudness - level);
    // Summed up: time multiplied by a changing speed would make the pattern race at each change of mood.
    swirl += ((time - (drawnAt ?? time)) / 1000) * look[9];
    drawnAt = time;
    gl.uniform3fv(tint, look.slice(0, 9));
    gl.uniform1f(t, swirl);
    gl.uniform1f(audio, Math.min(1, level));
    gl.drawArrays(gl.TRIANGLE_STRIP, 0, 4);
  });
  return () => {
    stop();
    release();
  };
}
