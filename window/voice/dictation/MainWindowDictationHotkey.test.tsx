// @vitest-environment happy-dom
import { cleanup, render } from "@testing-library/react";
import { afterEach, expect, it, vi } from "vitest";
import { createStore } from "zustand";
import { useTabStoreContext } from "../../chat";
import { dictationController } from "./DictationOrchestrator";
import { MainWindowDictationHotkey } from "./MainWindowDictationHotkey";

// Only the hook is replaced, so the test can choose the project's store. The rest of the chat
// module stays real.
vi.mock("../../chat", async (load) => ({ ...(await load<object>()), useTabStoreContext: vi.fn() }));

afterEach(cleanup);

// Goes through the component's two ways to a release: an effect's cleanup for the old store, and
// the subscription to the current one.
it("leaves no microphone open in a chat that is closed, or whose project is left", () => {
  const release = vi.spyOn(dictationController, "release").mockReturnValue();
  vi.spyOn(dictationController, "installIpcListeners").mockReturnValue();
  const owner = vi.spyOn(dictationController, "getOwner").mockReturnValue("a");
  const projectWith = (...ids: string[]) => createStore(() => ({ tabs: ids.map((id) => ({ id })) }));
  const [one, two] = [projectWith("a", "b"), projectWith("c")];
  vi.mocked(useTabStoreContext).mockReturnValue(one as never);
  const { rerender } = render(<MainWindowDictationHotkey />);
  // Closing "b" mustn't stop dictation, since its owner "a" still has a tab.
  one.setState({ tabs: [{ id: "a" }] });
  expect(release).not.toHaveBeenCalled();

  // With another store, the effect is cleaned up while the old store still contains "a", hence the
  // first release.
  vi.mocked(useTabStoreContext).mockReturnValue(two as never);
  rerender(<MainWindowDictationHotkey />);
  expect(release).toHaveBeenCalledTimes(1);

  owner.mockReturnValue("c");
  two.setState({ tabs: [] });
  expect(release).toHaveBeenCalledTimes(2);
});
