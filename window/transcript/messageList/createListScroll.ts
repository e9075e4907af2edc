import { chatScrollMemory } from "./chatScrollMemory";
import { runScrollRestoreLoop } from "./runScrollRestoreLoop";

/** How the list of a chat scrolls. None of it draws anything. */
export interface ListScroll {
  /** Goes to where the chat was left. */
  open(chatId: string, options: { atBottom: boolean }): void;
  /** Ends what belongs to the shown chat. */
  leave(): void;
  scrollToBottom(): void;
  /** A turn has begun. */
  follow(): void;
  /** The user has sent a message. */
  jumpToBottom(): void;
  /** Rows have grown or shrunk. */
  handleContentChange(): void;
  /** The list itself has grown or shrunk. */
  handleResize(): void;
  handleScroll(): void;
  handleWheel(event: WheelEvent): void;
}

/** How long after a resize of the window a new scroll position doesn't count as the user's choice. */
const HOLD_BACK_MS = 250;
const LEAST_THRESHOLD = 8;
const THRESHOLD_SHARE = 0.02;

/** `isGrowing` tells whether a reply is being written or shown. */
export function createListScroll(list: HTMLElement, isGrowing: () => boolean): ListScroll {
  let chatId = "";
  let generation = 0;
  let isRestoring = false;
  /** stays with the newest line while the rows grow */
  let isFollowing = true;
  /** The user works in the rows, for example opens a call. Rows that grow from that are no news. */
  let isTouched = false;
  let isAtBottom = true;
  let ownSnap: number | undefined;
  let previousTop = 0;
  let knownHeight: number | undefined;
  /** at the last resize; scrolling may know of the next one earlier */
  let heightBefore = 0;
  let heldBackUntil = 0;

  const distance = () => list.scrollHeight - list.clientHeight - list.scrollTop;
  /** Far from the end, the list offers a way back, and says whether something new is there. */
  function markPlace(hasNews: boolean): void {
    if (distance() <= list.clientHeight / 2) delete list.dataset.away;
    else if (hasNews || !list.dataset.away) list.dataset.away = hasNews ? "news" : "yes";
  }
  const isNear = () =>
    distance() <= Math.max(LEAST_THRESHOLD, Math.floor(list.clientHeight * THRESHOLD_SHARE));

  function scrollToBottom(): void {
    list.scrollTop = list.scrollHeight;
    ownSnap = list.scrollTop;
    previousTop = ownSnap;
  }

  function trackHeight(): void {
    if (knownHeight !== undefined && knownHeight !== list.clientHeight)
      heldBackUntil = performance.now() + HOLD_BACK_MS;
    knownHeight = list.clientHeight;
  }

  for (const type of ["pointerdown", "keydown"] as const)
    list.addEventListener(type, () => {
      if (!isGrowing()) isTouched = true;
    });

  function open(nextChatId: string, { atBottom }: { atBottom: boolean }): void {
    chatId = nextChatId;
    const own = ++generation;
    const place = atBottom ? undefined : chatScrollMemory.get(chatId);
    const target = place && !place.isAtBottom ? place.scrollTop : undefined;
    isFollowing = target === undefined;
    isAtBottom = isFollowing;
    isTouched = false;
    isRestoring = true;
    delete list.dataset.away;
    // The end of a list is right from the first frame. For any other place it's hidden until it gets there.
    list.style.visibility = target === undefined ? "" : "hidden";
    runScrollRestoreLoop({
      isCurrent: () => own === generation,
      scroll: () => {
        if (target === undefined) scrollToBottom();
        else list.scrollTop = target;
      },
      contentHeight: () => list.scrollHeight,
      hasArrived: target === undefined ? undefined : () => list.scrollTop >= target - 1,
      onDone: () => {
        list.style.visibility = "";
        previousTop = list.scrollTop;
        ownSnap = undefined;
        requestAnimationFrame(() => {
          if (own !== generation) return;
          isRestoring = false;
          markPlace(false);
        });
      },
    });
  }

  function handleScroll(): void {
    if (isRestoring) return;
    trackHeight();
    const top = list.scrollTop;
    const before = previousTop;
    previousTop = top;
    const isOwn = ownSnap !== undefined && Math.abs(top - ownSnap) < 1;
    ownSnap = undefined;
    markPlace(false);
    const isNearEnd = isNear();
    isAtBottom = isOwn || isNearEnd;
    if (list.scrollHeight > list.clientHeight && performance.now() >= heldBackUntil)
      chatScrollMemory.set(chatId, { isAtBottom, scrollTop: top });
    if (isOwn) return;
    const isUp = top < before - 0.5;
    if (isUp && distance() > 2) isFollowing = false;
    else if (!isUp && isNearEnd) isFollowing = true;
  }

  /** Whether something between the target and the list takes an upward turn of the wheel. */
  function isTakenInside(target: EventTarget | null): boolean {
    for (
      let element = target as HTMLElement | null;
      element && element !== list;
      element = element.parentElement
    )
      if (
        element.scrollTop > 0 &&
        element.scrollHeight > element.clientHeight &&
        /auto|scroll/.test(getComputedStyle(element).overflowY)
      )
        return true;
    return false;
  }

  return {
    open,
    leave: () => {
      generation++;
      isRestoring = false;
      list.style.visibility = "";
    },
    scrollToBottom,
    follow: () => {
      isFollowing = isAtBottom;
      isTouched = false;
      if (isFollowing) scrollToBottom();
    },
    jumpToBottom: () => {
      isFollowing = true;
      isAtBottom = true;
      isTouched = false;
      scrollToBottom();
    },
    handleContentChange: () => {
      // Diagrams and pictures still grow while a place above the end is being restored, which has its own loop.
      if (isRestoring && !isFollowing) return;
      if (isFollowing && (isGrowing() || !isTouched)) scrollToBottom();
      markPlace(isGrowing());
    },
    handleResize: () => {
      trackHeight();
      if (list.clientHeight < heightBefore && isAtBottom && !isRestoring) scrollToBottom();
      heightBefore = list.clientHeight;
    },
    handleScroll,
    handleWheel: ({ deltaY, target }) => {
      if (deltaY < 0 && isFollowing && list.scrollTop > 0 && !isTakenInside(target)) isFollowing = false;
    },
  };
}
