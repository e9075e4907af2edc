import { chatScrollMemory } from "./chatScrollMemory";
import { runScrollRestoreLoop } from "./runScrollRestoreLoop";

/** Controls how the list of a chat scrolls. */
export interface ListScroll {
  /** Scrolls to where the user left the chat, or to the end. */
  open(chatId: string, options: { atBottom: boolean }): void;
  /** Stops restoring the scroll position, since the chat is no longer shown. */
  leave(): void;
  scrollToBottom(): void;
  /** Called when a turn has begun. */
  follow(): void;
  /** Called when the user has sent a message. */
  jumpToBottom(): void;
  /** Called when rows have grown or shrunk. */
  handleContentChange(): void;
  /** Called when the list itself has grown or shrunk. */
  handleResize(): void;
  handleScroll(): void;
  handleWheel(event: WheelEvent): void;
}

/** For this long after the list was resized, its scroll position isn't remembered as the user's choice. */
const HOLD_BACK_MS = 250;
const LEAST_THRESHOLD = 8;
const THRESHOLD_SHARE = 0.02;

/**
 * `isGrowing` returns whether a reply is being written or revealed, or waits for the user's answer. `findQuestion`
 * returns the question that waits for it.
 */
export function createListScroll(
  list: HTMLElement,
  isGrowing: () => boolean,
  findQuestion: () => HTMLElement | undefined = () => undefined,
): ListScroll {
  let chatId = "";
  let generation = 0;
  let isRestoring = false;
  /** the list stays at its end while the rows grow */
  let isFollowing = true;
  /** The user has clicked or typed in the rows. Rows that grow because of that don't scroll the list. */
  let isTouched = false;
  let isAtBottom = true;
  let ownSnap: number | undefined;
  let previousTop = 0;
  /** the height of the rows at the last event */
  let rowsHeight = 0;
  let listHeight = list.clientHeight;
  let heldBackUntil = 0;

  const distance = () => list.scrollHeight - list.clientHeight - list.scrollTop;
  /** Far from the end, the list shows a button that leads there, and marks it if there's something new. */
  function markPlace(hasNews: boolean): void {
    if (distance() <= list.clientHeight / 2) delete list.dataset.away;
    else if (hasNews || !list.dataset.away) list.dataset.away = hasNews ? "news" : "yes";
  }
  const isNear = () =>
    distance() <= Math.max(LEAST_THRESHOLD, Math.floor(list.clientHeight * THRESHOLD_SHARE));

  function scrollToBottom(): void {
    list.scrollTop = list.scrollHeight;
    // What stands below a question doesn't push its beginning out of view, since it's only answered when seen whole.
    const question = findQuestion()?.getBoundingClientRect();
    if (question && question.height <= list.clientHeight)
      list.scrollTop -= Math.max(0, list.getBoundingClientRect().top - question.top);
    ownSnap = list.scrollTop;
    previousTop = ownSnap;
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
    // The end is in place from the first frame. For another position, the list is hidden until it's reached.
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
        rowsHeight = list.scrollHeight;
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
    // A list that was resized is moved by the browser, not by the user. `handleResize` is called next.
    if (isRestoring || list.clientHeight !== listHeight) return;
    const top = list.scrollTop;
    const before = previousTop;
    previousTop = top;
    const areRowsSame = rowsHeight === list.scrollHeight;
    rowsHeight = list.scrollHeight;
    const isOwn = ownSnap !== undefined && Math.abs(top - ownSnap) < 1;
    ownSnap = undefined;
    markPlace(false);
    const isNearEnd = isNear();
    isAtBottom = isOwn || isNearEnd;
    if (list.scrollHeight > list.clientHeight && performance.now() >= heldBackUntil)
      chatScrollMemory.set(chatId, { isAtBottom, scrollTop: top });
    if (isOwn) return;
    const isUp = top < before - 0.5;
    // Shrinking rows move the list up too. If their height is unchanged, the user has scrolled.
    if (isUp && areRowsSame && distance() > 2) isFollowing = false;
    else if (!isUp && isNearEnd) isFollowing = true;
  }

  /** Whether an element between the target and the list scrolls up with the wheel. */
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
      rowsHeight = list.scrollHeight;
      // While a position above the end is being restored, the restore loop takes care of growing rows.
      if (isRestoring && !isFollowing) return;
      // An answered question takes less room, which can bring the user back to the end.
      if (distance() < 1) isFollowing = true;
      if (isFollowing && (isGrowing() || !isTouched)) scrollToBottom();
      markPlace(isGrowing());
    },
    handleResize: () => {
      heldBackUntil = performance.now() + HOLD_BACK_MS;
      if (list.clientHeight < listHeight && isAtBottom && !isRestoring) scrollToBottom();
      listHeight = list.clientHeight;
    },
    handleScroll,
    handleWheel: ({ deltaY, target }) => {
      if (deltaY < 0 && isFollowing && list.scrollTop > 0 && !isTakenInside(target)) isFollowing = false;
    },
  };
}
