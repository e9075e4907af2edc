/*
 * Keeps a set of listeners for each event name and calls them synchronously. A listener that
 * throws is logged and stops neither the other listeners nor the code that emitted the event.
 */
import { LogCategory, logger } from "../../core";

export interface Emitter<Events> {
  on<Name extends keyof Events>(event: Name, listener: (payload: Events[Name]) => void): void;
  off<Name extends keyof Events>(event: Name, listener: (payload: Events[Name]) => void): void;
  /** calls the listeners in the order in which they were added, before it returns */
  emit<Name extends keyof Events>(event: Name, payload: Events[Name]): void;
}

export function createEmitter<Events>(): Emitter<Events> {
  const listeners = new Map<keyof Events, Set<(payload: never) => void>>();
  return {
    on: (event, listener) => {
      // Because this is a Set, a function added twice for one event is called once.
      listeners.set(event, (listeners.get(event) ?? new Set()).add(listener));
    },
    off: (event, listener) => void listeners.get(event)?.delete(listener),
    emit: (event, payload) => {
      // The copy fixes who hears this event: a listener added during the calls waits for the next
      // one.
      for (const listener of [...(listeners.get(event) ?? [])]) {
        try {
          listener(payload as never);
        } catch (error) {
          logger.error(LogCategory.CHAT, "A listener of {} failed: {}", String(event), String(error));
        }
      }
    },
  };
}
