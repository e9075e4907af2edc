/*
 * Runs `providers:change` on an in-memory provider list and key map, to check that a removed
 * provider loses its key while a renamed one keeps its own.
 */
import { expect, it } from "vitest";
import { modelsChannels } from "./channels";

type Services = Parameters<typeof modelsChannels>[0];

it("deletes a provider with its key, which another window may have typed on", async () => {
  let stored: unknown = ["gone", "kept"].map((id) => ({ id, models: [] }));
  const keys = new Map([
    ["gone", "typed on"],
    ["kept", "key"],
  ]);
  // An empty key deletes the map entry, as the handler relies on; any other key leaves the map as
  // it is.
  const services = {
    settings: {
      get: () => stored,
      set: async (_name: string, value: unknown) => {
        stored = value;
      },
    },
    vault: { setProviderKey: async (id: string, key: string) => void (key || keys.delete(id)) },
  } as unknown as Services;
  const { requests } = modelsChannels(services);
  await requests["providers:change"]({ pageId: "page" } as never, { gone: null, kept: { name: "Kept" } });
  expect(stored).toMatchObject([{ id: "kept", name: "Kept" }]);
  expect([...keys.keys()]).toEqual(["kept"]);
});
