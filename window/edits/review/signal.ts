export interface Signal<Values extends unknown[]> {
  /** The returned function ends the subscription. */
  subscribe(listener: (...values: Values) => void): () => void;
  emit(...values: Values): void;
}

/** Listeners of one kind. Where there is a present value, a new one hears it at once. */
export function createSignal<Values extends unknown[]>(present?: () => Values): Signal<Values> {
  const listeners = new Set<(...values: Values) => void>();
  return {
    subscribe: (listener) => {
      listeners.add(listener);
      if (present) listener(...present());
      return () => void listeners.delete(listener);
    },
    emit: (...values) => {
      for (const listener of [...listeners]) listener(...values);
    },
  };
}
