/*
 * Runs an animation loop that redraws the canvas while the component is mounted. An effect chooses
 * the source of the levels, the analyser first and then getFrequencyData, and hands them to
 * drawWaveform with the time and colour. A change in any of the effect's dependencies stops the
 * old loop and starts a new one.
 */
import { useEffect, useRef } from "react";
import { drawWaveform, type WaveformStyle } from "./drawWaveform";
import styles from "./VoiceWaveform.module.css";

export interface VoiceWaveformProps {
  state: "idle" | "listening" | "processing" | "speaking";
  analyser?: AnalyserNode | null;
  /** used instead of an analyser */
  getFrequencyData?: () => Uint8Array | null | undefined;
  style?: WaveformStyle;
  /** px */
  width?: number;
  height?: number;
  /** "currentColor" uses the colour of the text */
  color?: string;
  animateIdle?: boolean;
}

/** Draws the sound level of a microphone or voice. */
export function VoiceWaveform({
  state,
  analyser,
  getFrequencyData,
  style = "bars",
  width = 28,
  height = 28,
  color = "#3b82f6",
  animateIdle = true,
}: VoiceWaveformProps) {
  const canvas = useRef<HTMLCanvasElement>(null);

  useEffect(() => {
    const element = canvas.current;
    if (!element || (state === "idle" && !animateIdle)) return;
    const readData = () => {
      if (!analyser) return getFrequencyData?.() ?? null;
      const data = new Uint8Array(analyser.frequencyBinCount);
      analyser.getByteFrequencyData(data);
      return data;
    };
    const shownColor = color === "currentColor" ? getComputedStyle(element).color : color;
    const draw = () => {
      // Null makes drawWaveform show its calm wave, so an idle component ignores the analyser even
      // if one is given.
      const data = state === "idle" ? null : readData();
      drawWaveform(element, style, { data, time: performance.now() / 1000, color: shownColor });
      // The variable is declared further down, which works because draw first runs in a later
      // animation frame.
      frame = requestAnimationFrame(draw);
    };
    let frame = requestAnimationFrame(draw);
    return () => cancelAnimationFrame(frame);
  }, [state, analyser, getFrequencyData, style, color, animateIdle]);

  return (
    <span className={`${styles.frame} ${styles[state]}`}>
      <canvas ref={canvas} width={width} height={height} />
    </span>
  );
}
