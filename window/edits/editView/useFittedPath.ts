import { type RefObject, useLayoutEffect, useState } from "react";
import { shortenPath } from "./shortenPath";

/** Shortens the path to the width of `slot`. `full` is a hidden element with the whole path, used to measure it. */
export function useFittedPath(
  slot: RefObject<HTMLElement | null>,
  full: RefObject<HTMLElement | null>,
  path: string,
): string {
  const [shown, setShown] = useState(path);
  useLayoutEffect(() => {
    if (!slot.current) return;
    const measure = () => {
      const width = full.current?.offsetWidth;
      const room = slot.current?.clientWidth;
      setShown(width && room ? shortenPath(path, (room / width) * path.length) : path);
    };
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(slot.current);
    return () => observer.disconnect();
  }, [slot, full, path]);
  return shown;
}
