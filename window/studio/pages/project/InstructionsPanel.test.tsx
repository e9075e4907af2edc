// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, it, vi } from "vitest";
import { InstructionsPanel } from "./InstructionsPanel";

afterEach(() => {
  // Unmounting comes first, because the panel saves unsaved text as it goes and needs the stubbed
  // hostAPI for that.
  cleanup();
  vi.unstubAllGlobals();
});

it("loses nothing that was typed during a save, or whose save failed as the page went", async () => {
  // Each write stays open until the test answers it, so the test can type while a save is under
  // way.
  const writes: { text: string; answer(result: { ok: boolean }): void }[] = [];
  vi.stubGlobal("hostAPI", {
    studioReadInstructions: async () => ({ text: "stored", isOwn: true }),
    studioWriteInstructions: (_path: string, text: string) =>
      new Promise((answer) => writes.push({ text, answer })),
  });
  const field = () => screen.getByRole<HTMLTextAreaElement>("textbox");
  const { unmount } = render(<InstructionsPanel path="/p" />);
  fireEvent.change(field(), { target: { value: "one" } });
  fireEvent.blur(field());
  fireEvent.change(field(), { target: { value: "one, two" } });
  // The newer text is already in the field, so this success must not mark it as saved.
  await act(async () => writes[0].answer({ ok: true }));

  // Going away starts the second write, which then fails.
  unmount();
  await act(async () => writes[1].answer({ ok: false }));
  await act(async () => void render(<InstructionsPanel path="/p" />));
  expect(field().value).toBe("one, two");
  // The third write is the retry that the new panel makes as it mounts.
  expect(writes.map(({ text }) => text)).toEqual(["one", "one, two", "one, two"]);
});

it("saves when the user pauses", async () => {
  // Has to come before the render, or the panel's timer would be a real one.
  vi.useFakeTimers();
  const studioWriteInstructions = vi.fn(async () => ({ ok: true }));
  vi.stubGlobal("hostAPI", { studioReadInstructions: async () => null, studioWriteInstructions });
  // Uses a path of its own, because unsaved text outlives the component and the test above leaves
  // some for "/p".
  render(<InstructionsPanel path="/paused" />);
  fireEvent.change(screen.getByRole("textbox"), { target: { value: "one" } });
  // Longer than the panel's pause of 1000 ms.
  await act(() => vi.advanceTimersByTimeAsync(2000));
  expect(studioWriteInstructions).toHaveBeenCalledWith("/paused", "one", "");
  vi.useRealTimers();
});
