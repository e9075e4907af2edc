// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { createFakeTransport } from "./fakeTransport";
import { raiseOwnEvents } from "./ownEvents";

it("takes the menu's keys before the window does, except those of a terminal's shell", () => {
  const transport = createFakeTransport();
  const raised: string[] = [];
  for (const channel of ["new-tab", "close-current-tab", "reopen-closed-tab"])
    transport.on(channel, () => raised.push(channel));
  raiseOwnEvents(transport);
  const seenByWindow = vi.fn();
  window.addEventListener("keydown", seenByWindow);
  document.body.innerHTML = '<p></p><div class="xterm"><i></i></div>';
  const press = (key: string, options: KeyboardEventInit = {}, target = "p") => {
    const event = new KeyboardEvent("keydown", {
      key,
      ctrlKey: true,
      bubbles: true,
      cancelable: true,
      ...options,
    });
    document.querySelector(target)?.dispatchEvent(event);
    // The result tells whether the shortcut was taken, since taking it also cancels the browser's
    // default action.
    return event.defaultPrevented;
  };

  // The repeated Ctrl+W is cancelled as well but raises nothing, so four presses give only three
  // events. Holding the keys down therefore doesn't close one tab after another.
  expect([press("t"), press("w"), press("T", { shiftKey: true }), press("w", { repeat: true })]).toEqual([
    true,
    true,
    true,
    true,
  ]);
  expect(raised).toEqual(["new-tab", "close-current-tab", "reopen-closed-tab"]);
  expect(seenByWindow).not.toHaveBeenCalled();
  // These presses are left alone: the first starts inside `.xterm`, the second lacks Ctrl and the
  // third adds Alt. They bubble up to the window's listener, hence the count of 3 below.
  expect([press("w", {}, "i"), press("w", { ctrlKey: false }), press("w", { altKey: true })]).toEqual([
    false,
    false,
    false,
  ]);
  expect(seenByWindow).toHaveBeenCalledTimes(3);
});
