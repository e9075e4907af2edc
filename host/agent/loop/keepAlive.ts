import type { Emit } from "./events";

const SILENCE_MS = 20_000;

export interface KeptAlive {
  emit: Emit;
  /** called after a sign of life, which takes a shown waiting time off the screen */
  afterBeat?: () => void;
  stop(): void;
}

/** Tells the window now and then that a silent run still lives, or it would give the run up. */
export function keepAlive(emit: Emit, silenceMs = SILENCE_MS): KeptAlive {
  // Not the date: that can be put back.
  let heardAt = performance.now();
  let timer = setTimeout(beat, silenceMs);
  const kept: KeptAlive = {
    emit: (event) => {
      if (event.delta || event.toolCallStart || event.toolCall || event.toolDelta || event.toolResult)
        heardAt = performance.now();
      emit(event);
    },
    stop: () => clearTimeout(timer),
  };
  function beat(): void {
    const left = heardAt + silenceMs - performance.now();
    if (left <= 0) {
      heardAt = performance.now();
      emit({ delta: { type: "keep-alive", text: "" } });
      kept.afterBeat?.();
    }
    timer = setTimeout(beat, left > 0 ? left : silenceMs);
  }
  return kept;
}
