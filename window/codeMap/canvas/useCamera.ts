import { type RefObject, useEffect, useLayoutEffect, useState } from "react";
import type { Box } from "./layout";

export const MIN_ZOOM = 0.2;
export const MAX_ZOOM = 4;
/** The largest zoom for fitting the map, so that a few nodes don't fill the screen. */
const MAX_FIT = 1.2;

export interface CodeMapCanvasControls {
  fit(): void;
  zoomBy(factor: number): void;
  setZoom(level: number): void;
}

interface Camera {
  x: number;
  y: number;
  zoom: number;
}

const clamp = (zoom: number, most = MAX_ZOOM) => Math.min(most, Math.max(MIN_ZOOM, zoom));

/** The element's last size. While its tab is hidden, the element has no size. */
export function useSize(element: RefObject<HTMLElement | null>) {
  const [size, setSize] = useState({ width: 0, height: 0 });
  useLayoutEffect(() => {
    const observer = new ResizeObserver(([{ contentRect }]) => {
      if (contentRect.width && contentRect.height)
        setSize({ width: contentRect.width, height: contentRect.height });
    });
    if (element.current) observer.observe(element.current);
    return () => observer.disconnect();
  }, [element]);
  return size;
}

/** Fits the whole box into view until the user pans or zooms. A new level is fitted again. */
export function useCamera(
  surface: RefObject<Element | null>,
  size: { width: number; height: number },
  box: Box | null,
  level: string | null,
) {
  const { width, height } = size;
  const [chosen, setChosen] = useState<(Camera & { level: string | null }) | null>(null);
  if (chosen && chosen.level !== level) setChosen(null);

  function fitted(): Camera {
    if (!box) return { x: 0, y: 0, zoom: 1 };
    const zoom = clamp(
      Math.min((width - 80) / (box.right - box.left), height / (box.bottom - box.top)),
      MAX_FIT,
    );
    return {
      zoom,
      x: (width - (box.left + box.right) * zoom) / 2,
      y: (height - (box.top + box.bottom) * zoom) / 2,
    };
  }
  const camera = chosen ?? fitted();
  const change = (next: (now: Camera) => Camera) => setChosen((now) => ({ ...next(now ?? camera), level }));
  const panBy = (dx: number, dy: number) => change(({ x, y, zoom }) => ({ x: x + dx, y: y + dy, zoom }));
  const zoomBy = (factor: number, atX = width / 2, atY = height / 2) =>
    change((now) => {
      const zoom = clamp(now.zoom * factor);
      return { zoom, x: atX - ((atX - now.x) * zoom) / now.zoom, y: atY - ((atY - now.y) * zoom) / now.zoom };
    });

  // React's own wheel listener is passive, so it couldn't prevent a pinch from zooming the whole page.
  useEffect(() => {
    const element = surface.current as HTMLElement | null;
    const onWheel = (event: WheelEvent) => {
      event.preventDefault();
      const { left = 0, top = 0 } = element?.getBoundingClientRect() ?? {};
      zoomBy(
        2 ** (-event.deltaY * (event.ctrlKey ? 0.01 : 0.002)),
        event.clientX - left,
        event.clientY - top,
      );
    };
    element?.addEventListener("wheel", onWheel, { passive: false });
    return () => element?.removeEventListener("wheel", onWheel);
  });

  const controls: CodeMapCanvasControls = {
    fit: () => setChosen(null),
    zoomBy,
    setZoom: (zoom) => zoomBy(zoom / camera.zoom),
  };
  return { camera, panBy, controls };
}
