/*
 * Sends Shift+Tab twice, first while composing, then not. Both passes share one chooseNext mock,
 * so its call count must be 0 after the first and 1 after the second.
 */
import { expect, it, vi } from "vitest";
import { handleComposerKeyDown } from "./handleComposerKeyDown";

it("leaves the keys of an input method to it", () => {
  const chooseNext = vi.fn();
  const menu = { chooseNext, close: vi.fn() } as never;
  for (const isComposing of [true, false]) {
    const event = { key: "Tab", shiftKey: true, nativeEvent: { isComposing }, preventDefault: vi.fn() };
    handleComposerKeyDown(event as never, { chatId: "c", editor: { current: null } }, menu);
    expect(chooseNext).toHaveBeenCalledTimes(isComposing ? 0 : 1);
  }
});
