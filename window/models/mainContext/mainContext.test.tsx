// @vitest-environment happy-dom
import { act, cleanup, renderHook } from "@testing-library/react";
import { afterEach, expect, onTestFinished, test, vi } from "vitest";
import { openScriptedWindow } from "../../../tests/support/scriptedWindow";
// Prepared once, so that no test waits for it.
import "./MainProvider";

afterEach(() => {
  // Unmounts first, so that no mounted view is still at work while the storage is emptied.
  cleanup();
  localStorage.clear();
});

/** The main context of a window that has loaded with these settings and opened a project. */
async function open(stored: Parameters<typeof openScriptedWindow>[0] = {}) {
  const opened = await openScriptedWindow(stored);
  const { host, core } = opened;
  // The host's answers look into these two objects at each request, so a test can fill them after
  // `open` and before `mount`.
  const environment: Record<string, string> = {};
  // A promise as an entry holds the host's answer back until the test resolves it.
  const helpers: Record<string, object | Promise<object>> = {};
  host.answer("providers:get", () => []);
  host.answer("get-env-var", (name: string) => environment[name] ?? null);
  host.answer("probe-local-models", () => ({ port: null, models: [] }));
  host.answer("provider:list-models", () => ({ ok: true }));
  host.answer("project:get-merge-model", (project: string) => helpers[project] ?? null);
  const { MainProvider, useMainContext } = await import("./MainProvider");
  const { connectModels } = await import("../needs");
  // Must come before `mount`, because the provider takes the templates for its first state.
  connectModels({ promptTemplates: () => ({ main: "", file_selection_prompt: "" }) });
  const mount = () =>
    renderHook(useMainContext, {
      wrapper: ({ children }) => (
        <core.ProjectProvider projectPath="/one">
          <MainProvider>{children}</MainProvider>
        </core.ProjectProvider>
      ),
    }).result;
  return { ...opened, environment, helpers, mount, useMainContext };
}

test("a key from the environment is checked and kept; the vault's own key goes first", async () => {
  const { environment, mount, vault } = await open({ providerApiKeys: { "1": "stored" } });
  // Provider "1" already has a key in the vault, so "other" is left aside. Provider "2" has none
  // and takes "from-shell", without the line break that the shell value ends with.
  Object.assign(environment, { OPENAI_API_KEY: "from-shell\n", ANTHROPIC_API_KEY: "other" });
  const main = mount();
  await vi.waitFor(() =>
    expect(main.current.apiKeyValidationStatus).toMatchObject({
      "1": { status: "valid" },
      "2": { status: "valid" },
    }),
  );
  expect(vault).toEqual({ "1": "stored", "2": "from-shell" });
});

test("a key that another window stored without telling whether it works is checked here too", async () => {
  vi.useFakeTimers();
  // Registered at once, so that real timers return even if a check below fails.
  onTestFinished(() => void vi.useRealTimers());
  const { host, mount, vault, global } = await open();
  mount();
  // Lets the work of the start run out before the key appears, so that the start can't be what
  // checks it.
  await act(() => vi.advanceTimersByTimeAsync(1000));
  vault["1"] = "typed elsewhere";
  await act(async () => host.emit("store:changed", { key: "providerApiKeys" }));
  // Right after the event the key isn't valid yet: the check comes with a delay, which the next
  // five seconds cover.
  expect(global().apiKeyValidationStatus["1"]?.status).not.toBe("valid");
  await act(() => vi.advanceTimersByTimeAsync(5000));
  expect(global().apiKeyValidationStatus["1"]).toEqual({ status: "valid" });
});

test("the host hears of no helper model but the one that the user chose", async () => {
  const { helpers, host, mount } = await open({
    providerApiKeys: { "1": "one", "2": "two" },
    apiKeyValidationStatus: { "1": { valid: true }, "2": { valid: true } },
  });
  // The project has its own choice, and both providers have valid keys, so an automatic choice
  // would be possible as well.
  helpers["/one"] = { provider_id: "2", model_id: "2e" };
  const told: unknown[] = [];
  host.answer(
    "on-merge-model-update",
    (helper: { model_id: string } | null) => void told.push(helper?.model_id),
  );
  mount();
  await vi.waitFor(() => expect(told).toContain("2e"));
  // The set drops repeats but keeps a wrong model or an undefined from a null helper, even if it
  // was told just once in passing.
  expect([...new Set(told)]).toEqual(["2e"]);
});

test("each project has its own helper model, and a late answer for the last one changes nothing", async () => {
  const { helpers, host, mount, store, global } = await open({
    selectedMergeModelPreset: { providerId: "2", modelId: "2e" },
  });
  // A placeholder until the promise below hands over its `resolve`, which happens as soon as the
  // promise is created.
  let answerLate = (_selection: object) => {};
  helpers["/two"] = new Promise((resolve) => {
    answerLate = resolve;
  });
  helpers["/three"] = { provider_id: "1", model_id: "1k" };
  const main = mount();
  const helper = () => global().selectedMergeModelPreset?.model_id;
  await vi.waitFor(() => expect(helper()).toBe("2e"));
  // The answer for "/two" is still open when "/three" takes its place.
  act(() => main.current.setCurrentPath("/two"));
  act(() => main.current.setCurrentPath("/three"));
  await vi.waitFor(() => expect(helper()).toBe("1k"));
  // The answer for "/two" arrives while "/three" is shown, so it must be dropped.
  await act(async () => answerLate({ provider_id: "03", model_id: "03f" }));
  expect(helper()).toBe("1k");
  // Without a project the general choice applies again, and the store still holds it: the
  // project's model was not written over it.
  act(() => main.current.setCurrentPath(null));
  await vi.waitFor(() => expect(helper()).toBe("2e"));
  expect(store.selectedMergeModelPreset).toEqual({ providerId: "2", modelId: "2e" });

  // "/three" has its own entry and shows "1k". "/one" has none, so the host answers null and the
  // general "2e" applies.
  for (const [path, model] of [
    ["/three", "1k"],
    ["/one", "2e"],
  ]) {
    act(() => main.current.setCurrentPath(path));
    await vi.waitFor(() => expect(helper()).toBe(model));
  }
  const value = { providerId: "1", modelId: "1k" };
  store.selectedMergeModelPreset = value;
  // The loop ended at "/one", which follows the general choice, so a change from another window
  // shows there.
  await act(async () => host.emit("store:changed", { key: "selectedMergeModelPreset", value }));
  await vi.waitFor(() => expect(helper()).toBe("1k"));
});

test("a start shows the project's description and keeps it", async () => {
  const { core, mount } = await open();
  // Stored before the mount, as if an earlier session had left it.
  core.setProjectStorageItem("/one", "projectDescription", "About one");
  mount();
  const project = () => core.getProjectStoreState();
  await vi.waitFor(() => expect(project()?.hasAppDescriptionGenerated).toBe(true));
  expect(project()?.projectDescription).toBe("About one");
  // The start must not overwrite the stored text with the project's initial state.
  expect(core.getProjectStorageItem("/one", "projectDescription")).toBe("About one");
});

test("a chosen model is kept without its key, and an open file hides the prompt form", async () => {
  const { mount, global, useMainContext } = await open();
  const main = mount();
  const { buildPreset } = await import("../../catalogue");
  const [, anthropic] = main.current.providers;
  // The key is put in on purpose, to show that the choice is stored without it.
  const preset = { ...buildPreset(anthropic, anthropic.models[0]), apiKey: "secret" };
  act(() => main.current.setSelectedModelPreset(preset));
  expect(global().defaultMainModelPreset).toMatchObject({ model_id: anthropic.models[0].id });
  expect(JSON.stringify(global().defaultMainModelPreset)).not.toContain("secret");
  act(() => main.current.setOpenFilePath("/one/a.ts"));
  // Closing the file clears the path but doesn't bring the form back.
  act(() => main.current.setOpenFilePath(null));
  expect(main.current).toMatchObject({ openFilePath: null, showPromptForm: false });
  // React logs errors thrown while rendering, and the next line causes one on purpose.
  vi.spyOn(console, "error").mockImplementation(() => {});
  expect(() => renderHook(useMainContext)).toThrow("useMainContext must be used within a MainProvider");
});
