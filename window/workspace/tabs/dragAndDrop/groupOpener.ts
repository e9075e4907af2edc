/**
 * Delays the toggle of a group until a drag has rested on it, with at most one timer pending.
 */
const REST_MS = 800;

/** Opens a collapsed group when a dragged tab stays over it. */
export function createGroupOpener(toggle: (groupId: string) => void) {
  let pending: { groupId: string; timer: ReturnType<typeof setTimeout> } | null = null;
  const cancel = (groupId?: string) => {
    if (!pending || (groupId && groupId !== pending.groupId)) return;
    clearTimeout(pending.timer);
    pending = null;
  };
  return {
    cancel,
    openSoon: (groupId: string) => {
      // Repeated calls for the same group mustn't restart the timer, or it would never run out
      // while dragover events keep coming.
      if (pending?.groupId === groupId) return;
      cancel();
      const timer = setTimeout(() => {
        pending = null;
        toggle(groupId);
      }, REST_MS);
      pending = { groupId, timer };
    },
  };
}
