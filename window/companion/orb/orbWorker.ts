/**
 * Animates the orb on a canvas that the page hands over in its first message. Each message
 * replaces `news`, and the frame loop started by `draw` reads the latest one, so messages and
 * frames needn't keep the same pace. Colours, speed and loudness approach their new values over
 * several frames. If WebGL can't be set up, or its context is lost later, the worker reports the
 * failure and draws no more.
 */
export interface OrbNews {
  /** three colours as nine fractions, then the speed */
  mood: number[];
  loudness: number;
  /** only in the first message */
  canvas?: OffscreenCanvas;
}

/**
 * Turns corners from -1 to 1 into `p` from -0.5 to 0.5, so lengths in the fragment shader are
 * fractions of the canvas's width.
 */
const VERTEX =
  "attribute vec2 corner; varying vec2 p; void main() { p = corner * .5; gl_Position = vec4(corner, 0., 1.); }";
/**
 * Colours each pixel by its distance `d` from the middle. `fall` is 1 up to `to` and 0 from `from`
 * on: in silence `R` is .34, so `body` is full up to .325 and gone at .355. Full loudness raises
 * `R` to .39. Two layers of noise that drift with `t` mix the three colours.
 */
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

let news: OrbNews;
/** The only message that this worker sends. */
const giveUp = () => self.postMessage("failed");

self.onmessage = ({ data }: MessageEvent<OrbNews>) => {
  // Comes before `draw`, which takes its first colours from `news`.
  news = data;
  if (data.canvas) draw(data.canvas);
};

function draw(canvas: OffscreenCanvas): void {
  const gl = canvas.getContext("webgl", { antialias: false });
  if (!gl) return giveUp();
  const program = gl.createProgram();
  for (const [kind, source] of [
    [gl.VERTEX_SHADER, VERTEX],
    [gl.FRAGMENT_SHADER, FRAGMENT],
  ] as const) {
    const shader = gl.createShader(kind);
    if (!shader) return giveUp();
    gl.shaderSource(shader, source);
    gl.compileShader(shader);
    gl.attachShader(program, shader);
  }
  gl.linkProgram(program);
  // Covers the shaders too, because a program with a shader that didn't compile can't be linked.
  if (!gl.getProgramParameter(program, gl.LINK_STATUS)) return giveUp();
  // biome-ignore lint/correctness/useHookAtTopLevel: WebGL's, not a hook
  gl.useProgram(program);
  gl.bindBuffer(gl.ARRAY_BUFFER, gl.createBuffer());
  gl.bufferData(gl.ARRAY_BUFFER, new Float32Array([-1, -1, 1, -1, -1, 1, 1, 1]), gl.STATIC_DRAW);
  gl.enableVertexAttribArray(0);
  gl.vertexAttribPointer(0, 2, gl.FLOAT, false, 0, 0);
  const [tint, t, audio] = ["tint", "t", "audio"].map((name) => gl.getUniformLocation(program, name));

  let look = news.mood;
  let level = 0;
  let swirl = 0;
  // Undefined before the first frame, which therefore adds no movement.
  let drawnAt: number | undefined;
  requestAnimationFrame(function frame(time) {
    // Checked before the next frame is requested, so a lost context also ends the loop.
    if (gl.isContextLost()) return giveUp();
    requestAnimationFrame(frame);
    const { mood, loudness } = news;
    // Goes 7 % of the remaining way in each frame: from 0 towards 1, the values are 0.07, then
    // 0.1351. The speed at index 9 changes in the same way.
    look = look.map((value, at) => value + 0.07 * (mood[at] - value));
    // Rises fast and falls slowly: one frame takes it from 0 to 0.75 when the loudness is 1, but
    // from 1 only down to 0.88 when it's 0.
    level += (loudness > level ? 0.75 : 0.12) * (loudness - level);
    // Adds up the movement. Multiplying the time by a changing speed would make the pattern jump.
    swirl += ((time - (drawnAt ?? time)) / 1000) * look[9];
    drawnAt = time;
    gl.uniform3fv(tint, look.slice(0, 9));
    gl.uniform1f(t, swirl);
    gl.uniform1f(audio, Math.min(1, level));
    gl.drawArrays(gl.TRIANGLE_STRIP, 0, 4);
  });
}
