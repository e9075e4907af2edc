// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { createStore } from "zustand/vanilla";
import type { TabStore } from "../../chat";
import { groupPlanTabs } from "./planGroup";

// "Chat" gives the group a general name, while a shortened title is used as it is. Both rows must
// end with the later title.
it.each([
  ["Chat", "Plan Execution"],
  ["Two things that belong together: give...", "Two things that belong together: give..."],
])("names a plan's group after its chat %j when that gets its title", (title, name) => {
  const store = createStore(() => ({
    tabs: [{ id: "chat", title }],
    tabGroups: [] as { id: string; name: string }[],
    createGroup(name: string) {
      // Replaces the whole list, as the test needs only one group.
      store.setState({ tabGroups: [{ id: "group", name }] });
      return "group";
    },
    renameGroup: (id: string, name: string) => store.setState({ tabGroups: [{ id, name }] }),
  }));
  const names = () => store.getState().tabGroups.map((group) => group.name);
  groupPlanTabs("chat", store as unknown as TabStore);
  expect(names()).toEqual([name]);
  // The store calls its subscribers within `setState`, so the new name can be checked without
  // waiting.
  store.setState({ tabs: [{ id: "chat", title: "Flags Without Values" }] });
  expect(names()).toEqual(["Flags Without Values"]);
});
