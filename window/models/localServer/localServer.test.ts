// @vitest-environment happy-dom
import { beforeEach, expect, test } from "vitest";
import type { ModelProvider, ProviderModel } from "../../../contract";
import { openScriptedWindow } from "../../../tests/support/scriptedWindow";
// Prepared once, so that no test waits for it.
import "./connectLocalServer";
import { LOCAL_PROVIDER, localModelId } from "../../catalogue";

beforeEach(() => localStorage.clear());

/** A host that lists one model of the same name on each port, as soon as `answers` says so. */
async function open() {
  const opened = await openScriptedWindow();
  // Holds the open request for each endpoint. A request hangs until a test calls its entry, so
  // tests decide in which order servers answer. A later request to the same endpoint replaces the
  // entry.
  const answers = new Map<string, (models?: object[]) => void>();
  opened.host.answer(
    "provider:discover-models",
    ({ endpoint }: { endpoint: string }) =>
      new Promise((resolve) =>
        answers.set(endpoint, (models) =>
          resolve(
            models
              ? { ok: true, endpoint: `${endpoint}/v1`, models }
              : { ok: false, endpoint, models: [], error: "connect ECONNREFUSED" },
          ),
        ),
      ),
  );
  const { connectLocalServer, mergeLocalModels } = await import("./connectLocalServer");
  const { disconnectLocalServer } = await import("./disconnectLocalServer");
  const connect = async (port: number) => {
    const connection = connectLocalServer(`localhost:${port}`);
    // Gives the attempt a turn of the event loop to send its request; before that, `answers` has
    // no entry and an answer would be lost without an error.
    await new Promise((resolve) => setTimeout(resolve));
    const answerAt = (endpoint: string, models?: object[]) => answers.get(endpoint)?.(models);
    return {
      connection,
      answerAt,
      answer: (models?: object[]) => answerAt(`http://localhost:${port}`, models),
    };
  };
  // Reads the store at each call, so that a check after an update doesn't look at an old provider
  // object.
  const local = () => opened.global().providers.find(({ id }) => id === "4") as ModelProvider;
  return { ...opened, connect, disconnectLocalServer, mergeLocalModels, local };
}

test("only the newest attempt counts, and its models are called where they were found", async () => {
  const { connect, local, global } = await open();
  const first = await connect(1234);
  first.answer([{ id: "qwen" }]);
  expect(await first.connection).toMatchObject({ status: "connected" });

  // Both attempts are open at once, as when 8081 is typed and 808 is tried on the way. The longer
  // address answers first, and the failure of 808 that comes afterwards must not replace its
  // models or its valid status.
  const [half, whole] = [await connect(808), await connect(8081)];
  whole.answer([{ id: "qwen" }]);
  await whole.connection;
  half.answer();
  await half.connection;
  expect(local()).toMatchObject({
    apiEndpoint: "http://localhost:8081",
    models: [{ id: localModelId("4", "qwen"), apiEndpoint: "http://localhost:8081/v1" }],
  });
  expect(global().apiKeyValidationStatus["4"]).toEqual({ status: "valid" });
  expect(global().localServerConnectionState["4"]).toEqual({ isFetching: false });
});

test("the user's server stays connected while the program's engine comes and goes", async () => {
  const { connect, local, disconnectLocalServer } = await open();
  const { listModelsAt } = await import("./connectLocalServer");
  const own = await connect(1234);
  own.answer([{ id: "mine" }]);
  await own.connection;
  // Another port than the user's server, so the two differ in origin although both are on this
  // machine.
  const engine = "http://127.0.0.1:5555";
  const listed = listModelsAt(engine, { displayName: "Qwen3 8B" });
  // The request has to be out before it can be answered, as in `connect`.
  await new Promise((resolve) => setTimeout(resolve));
  own.answerAt(engine, [{ id: "/data/local-models/qwen3/q.gguf" }]);
  expect(await listed).toBe(true);
  expect(local()).toMatchObject({
    apiEndpoint: "http://localhost:1234",
    models: [{ displayName: "Qwen3 8B" }, { name: "mine", apiEndpoint: "http://localhost:1234/v1" }],
  });
  // Just the model found at port 5555 goes. The provider itself points to port 1234, so the user's
  // server keeps its model and its address.
  disconnectLocalServer(engine);
  expect(local().models).toMatchObject([{ name: "mine" }]);
});

test("a dead server is told and takes no models away; a stopped one takes its own", async () => {
  const { connect, local, global, disconnectLocalServer } = await open();
  const up = await connect(1234);
  up.answer([{ id: "a" }, { id: "b" }]);
  await up.connection;
  // The failed attempt at port 4321 marks the provider as invalid, but the two models found at
  // port 1234 remain.
  const down = await connect(4321);
  down.answer();
  expect(await down.connection).toMatchObject({ status: "failed", error: "connect ECONNREFUSED" });
  expect(global().apiKeyValidationStatus["4"]).toMatchObject({ status: "invalid" });
  expect(local().models).toHaveLength(2);

  // No model was found at port 9999 and the provider doesn't point there, so there is nothing to
  // remove or reset.
  expect(disconnectLocalServer("http://127.0.0.1:9999").status).toBe("not-connected");
  expect(disconnectLocalServer("http://127.0.0.1:1234")).toMatchObject({
    status: "disconnected",
    removed: 2,
  });
  expect(disconnectLocalServer("")).toMatchObject({ status: "no-endpoint" });
});

test.each([
  ["though the server from before still answers", 1234],
  ["at a port that isn't searched", null],
])("an address that is typed before its server runs is connected once it does, %s", async (_, port) => {
  const { host, connect, local } = await open();
  // Without a port, no server has been connected before and the search finds none either.
  if (port) {
    const before = await connect(port);
    before.answer([{ id: "a" }]);
    await before.connection;
  }
  const typed = await connect(4321);
  typed.answer();
  await typed.connection;
  // The search reports the earlier server or nothing, but not port 4321, so the typed address has
  // to be tried for its own sake.
  host.answer("probe-local-models", () => ({ port, models: [] }));
  const { showLocalServer } = await import("../start/showLocalServer");
  const shown = showLocalServer();
  await new Promise((resolve) => setTimeout(resolve));
  // `typed.answer` looks up the endpoint when it is called, so this resolves the new request of
  // `showLocalServer` and not the one that has already failed.
  typed.answer([{ id: "b" }]);
  await shown;
  expect(local()).toMatchObject({ apiEndpoint: "http://localhost:4321", models: [{ name: "b" }] });
});

test("known models keep what the user called them; the only one takes what the engine tells", async () => {
  const { mergeLocalModels } = await open();
  const model = (name: string, displayName = name): ProviderModel => ({
    id: name,
    name,
    displayName,
    isManual: false,
  });
  // One model that was listed before and renamed, and one that the user added by hand.
  const provider = {
    ...LOCAL_PROVIDER,
    models: [model("a", "My model"), { ...model("own"), isManual: true }],
  };
  const engine = { displayName: "Qwen3 8B", contextSize: 32_768 };
  // The listed model keeps its name "My model" but takes the context size of 32,768 as its token
  // limit. The model added by hand stays though the server doesn't list it.
  expect(mergeLocalModels(provider, [model("a")], engine).models).toMatchObject([
    { displayName: "My model", max_tokens: 32_768 },
    { name: "own" },
  ]);
  expect(mergeLocalModels(LOCAL_PROVIDER, [model("a")], engine).models[0].displayName).toBe("Qwen3 8B");
  // The name "a" is listed twice. Ids must differ, so the third entry gets the id of the first
  // with "-2" at its end.
  const ids = mergeLocalModels(LOCAL_PROVIDER, [model("a"), model("b"), model("a")], engine).models.map(
    ({ id }) => id,
  );
  expect(ids[2]).toBe(`${ids[0]}-2`);
});

test("a listed model that the user has renamed stays apart from the one that is listed again", async () => {
  const { connect, local, global } = await open();
  const list = async () => {
    const attempt = await connect(1234);
    attempt.answer([{ id: "qwen" }, { id: "qwen-l" }]);
    await attempt.connection;
  };
  await list();
  const id = localModelId("4", "qwen");
  // The new name is one that the server lists too, so matching by name alone would merge two
  // different models.
  global().updateModelOnProvider("4", id, { name: "qwen-l", isManual: true });
  await list();
  // The renamed model has kept its id through the second listing, so this reaches it and not the
  // "qwen" that was listed anew.
  global().updateModelOnProvider("4", id, { name: "qwen-large" });
  expect(local().models.map(({ name }) => name)).toEqual(["qwen", "qwen-l", "qwen-large"]);
});

test("what the user has set for a model outlasts its absence; the rest is what the server tells now", async () => {
  const { connect, local, global } = await open();
  const listed = async (...models: object[]) => {
    const attempt = await connect(1234);
    attempt.answer(models);
    await attempt.connection;
  };
  await listed({ id: "a", max_tokens: 4096 }, { id: "b" });
  global().updateModelOnProvider("4", localModelId("4", "a"), { temperature: 0.3 });
  // The server leaves out "a", which removes the model from the list; its temperature must still
  // be remembered.
  await listed({ id: "b" });
  expect(local().models).toHaveLength(1);
  // Back in the list, "a" has the user's 0.3 again, while its limit follows the server from 4096
  // to 8192.
  await listed({ id: "a", max_tokens: 8192 });
  expect(local().models).toMatchObject([{ name: "a", temperature: 0.3, max_tokens: 8192 }]);
  // Once the user sets the limit, 6000 wins over the server's 8192. A cleared temperature counts
  // as a choice too: the earlier 0.3 must not return.
  global().updateModelOnProvider("4", localModelId("4", "a"), { max_tokens: 6000, temperature: undefined });
  await listed({ id: "a", max_tokens: 8192 });
  expect(local().models).toMatchObject([{ max_tokens: 6000 }]);
  expect(local().models[0].temperature).toBeUndefined();
});
