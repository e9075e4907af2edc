import type { Emit } from "./events";

const SILENCE_MS = 20_000;

export interface KeptAlive {
  emit: Emit;
  /** called after each "keep-alive" event; that event removes a notice of waiting, and this shows it again */
  afterBeat?: () => void;
  stop(): void;
}

/** Tells the window now and then that a silent run still lives. Without that, the window would give the run up. */
export function keepAlive(emit: Emit, silenceMs = SILENCE_MS): KeptAlive {
  // `performance.now()` keeps running evenly when the computer's clock is set.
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
