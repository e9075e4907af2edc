/*
 * Subscribes a component to a host channel once per channel, while a ref lets each event reach the
 * handler of the latest render.
 */
import { useEffect, useRef } from "react";
import type { EventChannel, Events } from "../../../contract";

export function useHostEvent<C extends EventChannel>(
  channel: C,
  handle: (...args: Parameters<Events[C]>) => void,
): void {
  const latest = useRef(handle);
  latest.current = handle;
  useEffect(
    () =>
      window.hostAPI?.on(channel, (_event: unknown, ...args: unknown[]) =>
        latest.current(...(args as Parameters<Events[C]>)),
      ),
    [channel],
  );
}
