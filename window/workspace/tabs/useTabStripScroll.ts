/*
 * Keeps a custom scrollbar in step with a scrolling row of tabs. The element's own `scrollLeft`
 * holds the position: wheel, track click and thumb drag only write to it, and the resulting scroll
 * event leads to a new measurement, which then moves the thumb through React state. Size and
 * content changes take the same path through observers. The caller must attach `tabsContainerRef`
 * to the scrolling element, since the listeners are set up on it after mounting.
 */
import { type MouseEvent, useEffect, useRef, useState } from "react";

const MIN_THUMB_PX = 30;
/** Without this factor, the wheel would scroll a row of tabs too slowly. */
const WHEEL_FACTOR = 4;

interface ScrollMeasure {
  /** the width and height of the whole strip, with the buttons beside the tabs */
  stripSize: string;
  /** the width and height of all tabs together */
  contentSize: string;
  isOverflowing: boolean;
  scrollbarWidth: number;
  scrollbarLeft: number;
}

export function measureStrip(
  strip: Pick<HTMLElement, "clientWidth" | "scrollWidth" | "scrollLeft"> &
    Partial<Pick<HTMLElement, "scrollHeight" | "parentElement">>,
): ScrollMeasure {
  const { clientWidth: visible, scrollWidth: content, scrollLeft } = strip;
  return {
    stripSize: `${strip.parentElement?.clientWidth} ${strip.parentElement?.clientHeight}`,
    contentSize: `${content} ${strip.scrollHeight}`,
    isOverflowing: content > visible,
    scrollbarWidth: Math.max((visible / content) * visible, MIN_THUMB_PX),
    scrollbarLeft: (scrollLeft / content) * visible,
  };
}

const isSame = (a: ScrollMeasure, b: ScrollMeasure) =>
  a.stripSize === b.stripSize &&
  a.contentSize === b.contentSize &&
  a.isOverflowing === b.isOverflowing &&
  a.scrollbarWidth === b.scrollbarWidth &&
  a.scrollbarLeft === b.scrollbarLeft;

/** Scrolls a row of tabs with the wheel and a thin scrollbar. A column uses the browser's own scrolling. */
export function useTabStripScroll(isVertical: boolean) {
  const tabsContainerRef = useRef<HTMLDivElement>(null);
  const [measure, setMeasure] = useState<ScrollMeasure>({
    stripSize: "",
    contentSize: "",
    isOverflowing: false,
    scrollbarWidth: 0,
    scrollbarLeft: 0,
  });
  const [isDragging, setDragging] = useState(false);

  useEffect(() => {
    const strip = tabsContainerRef.current;
    if (!strip) return;
    let frame = 0;
    const measureSoon = () => {
      // A frame id is never 0, so a burst of events shares one pending measurement until the
      // callback resets `frame`.
      frame ||= requestAnimationFrame(() => {
        frame = 0;
        const next = measureStrip(strip);
        // Returning the old object lets React skip the render when nothing has changed.
        setMeasure((before) => (isSame(before, next) ? before : next));
      });
    };
    const turnWheel = (event: WheelEvent) => {
      event.preventDefault();
      // Nothing reads `deltaMode` here, since Firefox would then give lines instead of pixels.
      strip.scrollLeft += (event.deltaX || event.deltaY) * WHEEL_FACTOR;
    };
    const sizes = new ResizeObserver(measureSoon);
    const contents = new MutationObserver(measureSoon);
    sizes.observe(strip);
    // A renamed or added tab can change `scrollWidth` while the strip keeps its own size, which
    // the ResizeObserver wouldn't report.
    contents.observe(strip, { childList: true, subtree: true, characterData: true });
    strip.addEventListener("scroll", measureSoon);
    // `preventDefault` in `turnWheel` has an effect only in a listener that isn't passive.
    if (!isVertical) strip.addEventListener("wheel", turnWheel, { passive: false });
    measureSoon();
    return () => {
      cancelAnimationFrame(frame);
      sizes.disconnect();
      contents.disconnect();
      strip.removeEventListener("scroll", measureSoon);
      strip.removeEventListener("wheel", turnWheel);
    };
  }, [isVertical]);

  const handleScrollbarClick = (event: MouseEvent<HTMLElement>) => {
    const strip = tabsContainerRef.current;
    const track = event.currentTarget.getBoundingClientRect();
    // Clicks bubbling up from a child, such as the thumb, are ignored. On a 200 pixel track with
    // 1000 pixels of tabs, a click at 50 scrolls to 250.
    if (strip && event.target === event.currentTarget)
      strip.scrollLeft = ((event.clientX - track.left) / track.width) * strip.scrollWidth;
  };

  const endDrag = useRef<() => void>(undefined);
  // Unmounting in the middle of a drag must still remove the window listeners; after a finished
  // drag, calling `release` again changes nothing.
  useEffect(() => () => endDrag.current?.(), []);
  const handleThumbMouseDown = (event: MouseEvent) => {
    const strip = tabsContainerRef.current;
    if (!strip) return;
    event.preventDefault();
    const { clientX: startX } = event;
    const { scrollbarLeft: startLeft, scrollbarWidth } = measureStrip(strip);
    const move = ({ clientX }: globalThis.MouseEvent) => {
      // Moves count from where the drag began. With 200 of 1000 pixels visible, a thumb dragged
      // from 100 to 130 scrolls to 650, and the limit of 160 gives 800, the furthest scroll.
      const left = Math.max(0, Math.min(startLeft + clientX - startX, strip.clientWidth - scrollbarWidth));
      strip.scrollLeft = (left / strip.clientWidth) * strip.scrollWidth;
    };
    const release = () => {
      window.removeEventListener("mousemove", move);
      window.removeEventListener("mouseup", release);
      setDragging(false);
    };
    endDrag.current = release;
    // Listening on the window keeps the drag going when the pointer leaves the thin bar.
    window.addEventListener("mousemove", move);
    window.addEventListener("mouseup", release);
    setDragging(true);
  };

  return { ...measure, isDragging, tabsContainerRef, handleScrollbarClick, handleThumbMouseDown };
}
