import { darkPalette } from "../../core";
import { type MicState, useOrbStageStore } from "./orbStageStore";
import type { OrbNews } from "./orbWorker";

const TELL_MS = 33;
const { bloomBlue, bloomViolet, bloomCyan, bloomMagenta, bgMid } = darkPalette.onboardingAurora;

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

/**
 * Draws the orb until the returned function is called. A worker draws it, because compiling the shader would
 * block the page. Without a graphics card, each frame would block it too.
 */
export function drawOrb(element: HTMLCanvasElement, onFailure: () => void): () => void {
  const worker = new Worker(new URL("./orbWorker.ts", import.meta.url), { type: "module" });
  worker.onmessage = worker.onerror = onFailure;
  function news(): OrbNews {
    const { micState, getLevel } = useOrbStageStore.getState();
    return { mood: orbMoods[micState], loudness: getLevel() };
  }
  const canvas = element.transferControlToOffscreen();
  worker.postMessage({ ...news(), canvas }, [canvas]);
  const timer = setInterval(() => worker.postMessage(news()), TELL_MS);
  return () => {
    clearInterval(timer);
    worker.terminate();
  };
}
