interface RetryOptions {
  maxAttempts?: number;
  /** how many px the element may be away from the top of its list */
  tolerance?: number;
}

const SETTLE_MS = 600;

function scrollerOf(element: Element): Element {
  for (let parent = element.parentElement; parent; parent = parent.parentElement)
    if (["auto", "scroll"].includes(getComputedStyle(parent).overflowY)) return parent;
  return document.scrollingElement ?? document.documentElement;
}

/** Scrolls an element to the top of its list, and again if content above it grows. Returns a function to stop. */
export function scrollIntoViewWithRetry(
  element: Element,
  { maxAttempts = 4, tolerance = 2 }: RetryOptions = {},
): () => void {
  let isCancelled = false;
  const scroller = scrollerOf(element);
  void (async () => {
    for (let attempt = 0; attempt < maxAttempts && !isCancelled; attempt++) {
      element.scrollIntoView({ behavior: "smooth", block: "start" });
      await waitForScrollSettle(scroller, () => isCancelled);
      const distance = element.getBoundingClientRect().top - scroller.getBoundingClientRect().top;
      if (Math.abs(distance) <= tolerance) return;
    }
  })();
  return () => {
    isCancelled = true;
  };
}

/** Returns whether the list stopped scrolling in time. */
function waitForScrollSettle(
  scroller: Element,
  isCancelled: () => boolean,
  timeoutMs = SETTLE_MS,
): Promise<boolean> {
  const start = performance.now();
  let last = Number.NaN;
  let still = 0;
  return new Promise((resolve) => {
    const check = () => {
      still = scroller.scrollTop === last ? still + 1 : 0;
      last = scroller.scrollTop;
      if (isCancelled()) resolve(false);
      else if (still >= 3) resolve(true);
      else if (performance.now() - start >= timeoutMs) resolve(false);
      else requestAnimationFrame(check);
    };
    requestAnimationFrame(check);
  });
}
