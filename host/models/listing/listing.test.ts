/*
 * Runs key checks, model discovery and the search for local servers against small servers on this
 * machine. Before each test a scripted provider starts, and VANTRE_PROVIDER_HOSTS sends requests
 * meant for the vendors' addresses to it. A test that needs an odd answer calls `answerWith`,
 * which points the variable at a plain socket server instead. Two tests start a process under
 * another account, so they run only as root on Linux. The last table calls `readModelList`
 * directly, without a request.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtemp, rm } from "node:fs/promises";
import { createServer as createHttpServer } from "node:http";
import { type AddressInfo, createServer, type Socket } from "node:net";
import { hostname, tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it, onTestFinished } from "vitest";
import { ANSWER_IS_PAGE, hostText, normalizeEndpointUrl, SERVER_MOVED } from "../../../contract";
import { type ScriptedProvider, startProvider } from "../../../tests/support/provider";
import { type Checked, createLocalServers } from "../localServers";
import { openModelNotes } from "../openModelNotes";
import { checkKey } from "./checkKey";
import { discoverModels } from "./discoverModels";
import { probeLocalModels } from "./probeLocalModels";
import { readModelInfo } from "./readModelInfo";
import { readModelList } from "./readModelList";

let provider: ScriptedProvider;
beforeEach(async () => {
  provider = await startProvider({
    models: [{ id: "text-embedding-3" }, { id: "chat", context: 32_768, output: 32_768 }],
  });
  process.env.VANTRE_PROVIDER_HOSTS = provider.env.VANTRE_PROVIDER_HOSTS;
});
afterEach(async () => {
  // This also removes the value that `answerWith` set. Assigning undefined wouldn't do, since
  // `process.env` would then hold the text "undefined".
  delete process.env.VANTRE_PROVIDER_HOSTS;
  await provider.stop();
});

/** These servers run under the user's own account. */
const at = (endpoint: string) => endpoint as Checked<string>;

/**
 * The addresses end in different ways, such as `/messages`, `/models/` or a bare `/v1`, and
 * `checkKey` has to get from each to the list of models. OpenAI and Deepseek share its default
 * case.
 */
const VENDORS = {
  Anthropic: "https://api.anthropic.com/v1/messages",
  OpenAI: "https://api.openai.com/v1/",
  Google: "https://generativelanguage.googleapis.com/v1beta/models/",
  OpenRouter: "https://openrouter.ai/api/v1/",
  Deepseek: "https://api.deepseek.com/v1",
};
it.each(Object.entries(VENDORS))("tells a working key of %s from a wrong one", async (name, endpoint) => {
  expect(await checkKey(name, at(endpoint), "good-key")).toMatchObject({
    ok: true,
    models: [{ id: "text-embedding-3" }, { id: "chat" }],
  });
  expect(await checkKey(name, at(endpoint), "wrong-key")).toMatchObject({
    ok: false,
    isRefused: true,
    error: "Invalid API key",
  });
});

it.each(["/v1", "", "/", "/v1/chat/completions?x=1"])(
  "finds models behind an address with %j",
  async (path) => {
    const found = await discoverModels(at(provider.address + path));
    expect(found).toMatchObject({ ok: true, endpoint: `${provider.address}/v1` });
    expect(found.models[1]).toEqual({ id: "chat", max_tokens: 32_768, max_completion_tokens: 32_768 });
    // Searching again from the result has to end at the same address, so `/v1` must not be added
    // twice.
    expect((await discoverModels(at(found.endpoint))).endpoint).toBe(found.endpoint);
  },
);

/** Makes a server that answers all later requests to providers. */
async function answerWith(answer: (socket: Socket) => void): Promise<void> {
  const server = createServer(answer).listen(0, "127.0.0.1");
  onTestFinished(() => void server.close());
  await once(server, "listening");
  process.env.VANTRE_PROVIDER_HOSTS = `*=http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}

it("sends a key to no other machine unencrypted unless told to, and says where a server sends it on to", async () => {
  const [near, far] = ["localhost:1/", "api.example.com/v1"].map(normalizeEndpointUrl);
  expect([near, far]).toEqual(["http://localhost:1", "https://api.example.com/v1"]);
  await answerWith((socket) =>
    socket.end("HTTP/1.1 301 Moved Permanently\r\nlocation: https://api.example.com/v1/models?a=b\r\n\r\n"),
  );
  const { error, isRefused } = await discoverModels(at("http://api.example.com/v1"), "key");
  // The query `?a=b` is left out of the message. `isRefused` is false and not undefined, because
  // this failure ends the search at once, with a result that includes the verdict of `refusesKey`.
  expect([error, isRefused]).toEqual([`${SERVER_MOVED}https://api.example.com/v1/models`, false]);
});

it.each([
  ["a web page", "<!doctype html>", ANSWER_IS_PAGE],
  ["nothing", "", hostText("noModelList")],
])("takes %s for no verdict on a key", async (_what, body, error) => {
  await answerWith((socket) => socket.end(`HTTP/1.1 200 OK\r\nconnection: close\r\n\r\n${body}`));
  const answer = await checkKey("OpenAI", at(VENDORS.OpenAI), "good-key");
  expect(answer).toMatchObject({ ok: false, error });
  // For the empty body, `checkKey` returns a result without `isRefused`. The web page is thrown as
  // a failure and goes through `refusesKey`. So both undefined and false are accepted.
  expect(answer.isRefused).toBeFalsy();
});

it("refuses a key that no request can hold", async () => {
  // The character "…" is U+2026, above the `\xff` where `askForJson` draws the line. It throws a
  // failure with status 401 before it sends anything, so no server takes part in this refusal.
  const answer = await checkKey("Anthropic", at(VENDORS.Anthropic), "sk-abc…xyz");
  expect(answer).toMatchObject({ isRefused: true, error: "A key can't hold the character “…”." });
});

it("tells a server without a list of models from one that refuses or isn't there", async () => {
  const silent = await startProvider({ models: null });
  expect(await discoverModels(at(silent.address))).toMatchObject({ ok: false, unsupported: true });
  await silent.stop();
  const refused = await discoverModels(at("https://models.example"), "wrong-key");
  expect(refused).toMatchObject({ ok: false, status: 401, error: "Invalid API key" });
  // `discoverModels` sets `unsupported` only when it has run out of addresses to try. A 401 ends
  // the search early, so the field is missing.
  expect(refused.unsupported).toBeUndefined();
  // Connections to the provider fail from here on. `afterEach` stops it once more, so `stop` has
  // to bear a second call.
  await provider.stop();
  expect(await checkKey("OpenAI", at(VENDORS.OpenAI), "good-key")).toMatchObject({
    ok: false,
    isRefused: false,
  });
  const gone = await discoverModels(at(provider.address));
  expect(gone.error).toContain("ECONNREFUSED");
  expect(gone.unsupported).toBeUndefined();
});

it("reads a gateway's model information wherever it lies, and nothing from other servers", async () => {
  expect(await readModelInfo(at(provider.address), "good-key")).toEqual({ data: [] });
  expect(await readModelInfo(at("https://models.example"), "wrong-key")).toBeNull();
});

it("finds a server on this machine by its port, without what can't chat", async () => {
  const port = Number(new URL(provider.address).port);
  // The output limit isn't below the context, as 32,768 < 32,768 is false, so
  // `defaultCompletionReserve` supplies 8192. `isChatModel` drops the embedding model.
  expect(await probeLocalModels({ port })).toEqual({
    port,
    models: [{ name: "chat", maxTokens: 32_768, maxOutTokens: 8192 }],
  });
  // The result isn't compared with null, since a real server may listen on a usual port of the
  // machine that runs the tests.
  expect((await probeLocalModels({ port }, [port])).port).not.toBe(port);
});

it("waits for a server that is slow to answer", async () => {
  const slow = createHttpServer((_, response) => {
    // One second is well within the 5000 ms that `probeLocalModels` allows. It awaits the ports in
    // order, so a quicker server on a usual port doesn't win over the one asked for.
    setTimeout(() => response.end('{"data":[{"id":"chat"}]}'), 1000);
  }).listen(0, "127.0.0.1");
  onTestFinished(() => void slow.close());
  await once(slow, "listening");
  const { port } = slow.address() as AddressInfo;
  expect((await probeLocalModels({ port })).port).toBe(port);
});

/** Lists one model, on an address of the machine and under another account. */
const FOREIGN_SERVER = `
  process.setgid(65534); process.setuid(65534);
  const server = require("http").createServer((_, response) => response.end('{"data":[{"id":"chat"}]}'));
  server.listen(Number(process.argv[1]), process.argv[2], () => console.log(server.address().port));`;

it.runIf(process.platform === "linux" && process.getuid?.() === 0)(
  "takes no server of another account, also not one that shares the port of the user's own",
  async () => {
    const own = Number(new URL(provider.address).port);
    for (const [port, host] of [
      [0, "127.0.0.1"],
      [own, "::1"],
    ]) {
      const foreign = spawn(process.execPath, ["-e", FOREIGN_SERVER, `${port}`, `${host}`]);
      onTestFinished(() => void foreign.kill());
      // `once` gives an array. A printed port, such as "40123\n", becomes 40123, while the exit
      // code and signal `[1, null]` become NaN. Without the race, a process that can't listen,
      // perhaps for lack of IPv6, would leave the test waiting.
      const taken = Number(await Promise.race([once(foreign.stdout, "data"), once(foreign, "exit")]));
      // 0 is the account of the tests themselves. With undefined, the port would pass if `ownerOf`
      // also gave undefined, so it has to give something else for a port that two accounts share.
      for (const owner of [undefined, 0])
        expect((await probeLocalModels({ port: taken, owner })).port).not.toBe(taken);
      // A server of another account is used if the user had connected it under that account.
      if (port === 0) expect((await probeLocalModels({ port: taken, owner: 65534 })).port).toBe(taken);
    }
  },
);

it.runIf(process.platform === "linux" && process.getuid?.() === 0)(
  "tells nothing to another account that has taken the port of a connected server, until the user connects it",
  async () => {
    const folder = await mkdtemp(join(tmpdir(), "servers-"));
    onTestFinished(() => rm(folder, { recursive: true, maxRetries: 10 }));
    const servers = createLocalServers(openModelNotes(join(folder, "models.json"), expect.fail));
    const own = createServer().listen(0, "127.0.0.1");
    await once(own, "listening");
    const { port } = own.address() as AddressInfo;
    const endpoint = `localhost:${port}/v1`;
    await servers.connect(endpoint);
    own.close();
    // The port has to be free before the other account can take it.
    await once(own, "close");
    expect(await servers.check("it", endpoint)).toBe("it");
    const foreign = spawn(process.execPath, ["-e", FOREIGN_SERVER, `${port}`, "127.0.0.1"]);
    onTestFinished(() => void foreign.kill());
    await once(foreign.stdout, "data");
    const afterRestart = createLocalServers(openModelNotes(join(folder, "models.json"), expect.fail));
    // `afterRestart` knows the connection only from the file, and the machine's own name leads to
    // the same port as `localhost`. Neither may get round the check.
    for (const known of [servers, afterRestart])
      for (const name of [endpoint, `http://${hostname()}:${port}/v1`])
        await expect(known.check("it", name)).rejects.toThrow(`port ${port}`);
    await servers.connect(endpoint);
    expect(await servers.check("it", endpoint)).toBe("it");
  },
);

it.each([
  [
    "OpenRouter",
    {
      id: "a/b",
      name: "A: B",
      context_length: 1000,
      architecture: { input_modalities: ["text", "image"], output_modalities: ["text"] },
      pricing: { prompt: "0.0000003", completion: "0.00000125" },
      top_provider: { max_completion_tokens: 200 },
      supported_parameters: ["tools", "reasoning"],
    },
    {
      id: "a/b",
      displayName: "A: B",
      max_tokens: 1000,
      max_completion_tokens: 200,
      input_cpm: 0.3,
      output_cpm: 1.25,
      visionEnabled: true,
      outputModalities: ["text"],
      capabilities: {
        supportsImage: true,
        supportsVideo: false,
        supportsAudio: false,
        supportsReasoning: true,
        supportsToolUse: true,
      },
    },
  ],
  ["vLLM", { id: "m", max_model_len: 4096 }, { id: "m", max_tokens: 4096 }],
  ["a server that tells only names", { id: "m", object: "model", owned_by: "me" }, { id: "m" }],
])("reads what %s tells of a model, and no more", (_server, entry, model) => {
  // Prices are multiplied by a million: "0.0000003" becomes 0.3. `toEqual` fails on surplus
  // values, so `owned_by` must not be passed on, and a context size that the server didn't tell
  // must not be made up here.
  expect(readModelList({ data: [entry] })).toEqual([model]);
});
