// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import { Menu, type MenuItem } from "./Menu";

afterEach(cleanup);

const anchorRect = new DOMRect(100, 100, 20, 20);

/**
 * Opens a menu whose labels are the ids, so that tests can find items by their text. The trigger
 * has the focus before the menu is rendered, which gives the menu a place to return it to.
 */
function open(items: (Partial<MenuItem> & { id: string })[]) {
  const onClose = vi.fn();
  const chosen = vi.fn();
  const trigger = document.body.appendChild(document.createElement("button"));
  trigger.focus();
  const { unmount } = render(
    <Menu
      anchorRect={anchorRect}
      ariaLabel="Actions"
      onClose={onClose}
      items={items.map((item) => ({ label: item.id, onSelect: () => chosen(item.id), ...item }))}
    />,
  );
  const press = (...keys: string[]) => {
    // The focused element is looked up again for each key, since the key before may have moved the
    // focus.
    for (const key of keys) fireEvent.keyDown(document.activeElement ?? document.body, { key });
  };
  const highlighted = () => document.querySelector("[data-highlighted]")?.textContent;
  return { onClose, chosen, press, highlighted, trigger, unmount };
}

const items = [{ id: "a" }, { id: "b", disabled: true }, { id: "c" }];

// Nothing is highlighted at first, so ArrowUp starts from the end. The second ArrowDown skips the
// disabled `b`, and the third wraps from `c` to `a`.
test.each([
  [["ArrowDown"], "a"],
  [["ArrowUp"], "c"],
  [["ArrowDown", "ArrowDown"], "c"],
  [["ArrowDown", "ArrowDown", "ArrowDown"], "a"],
  [["End"], "c"],
  [["End", "Home"], "a"],
])("the keys %s reach the item %s", (keys, item) => {
  const menu = open(items);
  menu.press(...keys);
  expect(menu.highlighted()).toBe(item);
});

test("Enter runs the highlighted item and closes; nothing happens on a disabled one", () => {
  const menu = open(items);
  // No item is highlighted yet, so this Enter must neither choose nor close.
  menu.press("Enter");
  fireEvent.click(screen.getByText("b"));
  expect(menu.onClose).not.toHaveBeenCalled();
  menu.press("ArrowDown", "Enter");
  expect(menu.chosen.mock.calls).toEqual([["a"]]);
  expect(menu.onClose).toHaveBeenCalledOnce();
});

test("a key that is held since before, or pressed with another, chooses nothing", () => {
  const menu = open(items);
  // Highlights `a`, which a plain Enter would choose; without this step the test would pass for
  // lack of a highlighted item.
  menu.press("ArrowDown");
  const focused = document.activeElement as Element;
  for (const key of ["Enter", " "])
    for (const other of [{ repeat: true }, { ctrlKey: true }, { altKey: true }])
      fireEvent.keyDown(focused, { key, ...other });
  expect(menu.chosen).not.toHaveBeenCalled();
});

test("a menu without enabled items highlights nothing", () => {
  const menu = open([{ id: "a", disabled: true }]);
  menu.press("ArrowDown", "End", "Enter");
  expect(menu.highlighted()).toBeUndefined();
  expect(menu.chosen).not.toHaveBeenCalled();
});

test("Escape closes the menu alone, and the focus goes back to where it was", () => {
  const underneath = vi.fn();
  // A key bubbles up to `window` last, so this listener hears Escape only if the menu lets it
  // through.
  window.addEventListener("keydown", underneath);
  const menu = open(items);
  expect(screen.getByRole("menu")).toBe(document.activeElement);
  menu.press("Escape");
  expect(menu.onClose).toHaveBeenCalledOnce();
  expect(underneath).not.toHaveBeenCalled();
  // `onClose` is a mock that doesn't remove the menu, so the focus is checked only after
  // unmounting.
  menu.unmount();
  expect(document.activeElement).toBe(menu.trigger);
  window.removeEventListener("keydown", underneath);
});
