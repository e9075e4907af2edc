import { createServer, type IncomingMessage } from "node:http";
import type { AddressInfo } from "node:net";
import { everydayAnswer } from "./everyday";
import { grammarRefusal } from "./grammar";
import { type ListedModel, listing, modelsAt } from "./listings";
import { play, promptTokens } from "./play";
import { createModelReader } from "./readAsModel";
import type { Part, Script, SeenRequest } from "./script";
import { createScriptedSpeech, type ScriptedSpeech } from "./speech";
import { started } from "./started";
import { type Vendor, vendorAt } from "./vendors";
import { anthropicMessages } from "./wire/anthropicMessages";
import { chatCompletions } from "./wire/chatCompletions";
import { Problems, type WireForm } from "./wire/form";
import { google } from "./wire/google";
import { openaiResponses } from "./wire/openaiResponses";

export type { Part, SeenRequest } from "./script";
export { VENDORS, type Vendor } from "./vendors";

const FORMS: WireForm[] = [anthropicMessages, chatCompletions, openaiResponses, google];

export interface ProviderOptions {
  port?: number;
  /** protocols it answers; others get a 404 */
  speaks?: SeenRequest["protocol"][];
  /** by default a known vendor's catalogue, or two practice models; null for a provider that lists none */
  models?: ListedModel[] | null;
  /** refused with a 401: by default a missing key when another host than this machine was asked, and "wrong-key" */
  acceptsKey?: (key: string, host: string) => boolean;
  /** milliseconds between two words */
  pace?: number;
  /** whose rules hold; by default those of the host that was asked */
  vendor?: Vendor;
  /** the context window of the server, where it takes less than its list of models says */
  takes?: number;
}

/** A model provider on this machine that speaks four protocols, plays scripts and refuses what real ones refuse. */
export interface ScriptedProvider {
  /** without a path; add "/v1" for an endpoint */
  address: string;
  /** for the host's environment: its requests to any host but this machine's come here */
  env: { VANTRE_PROVIDER_HOSTS: string };
  /** in order of arrival, refused ones too */
  requests: SeenRequest[];
  /** what real providers would refuse, and what would mislead the model; each test file fails for them at its end */
  problems(): string[];
  /** answers the next request, whatever it is; several calls queue up */
  next(...parts: Part[]): void;
  /** answers the next request that offers tools: titles and summaries beside the turn don't use it up */
  nextRound(...parts: Part[]): void;
  /** answers each request that fits, before any queued answer */
  whenever(fits: (request: SeenRequest) => boolean, script: Script): void;
  /** the request with this number, counted from 1, as soon as it has come */
  request(number: number): Promise<SeenRequest>;
  /** recognition and a voice, under "/v1/audio/" */
  speech: ScriptedSpeech;
  stop(): Promise<void>;
}

export async function startProvider(options: ProviderOptions = {}): Promise<ScriptedProvider> {
  const { speaks, models, acceptsKey = defaultKeyRule, pace = 0 } = options;
  const rules: { fits: (request: SeenRequest) => boolean; script: Script }[] = [];
  const queue: { rounds: boolean; parts: Part[] }[] = [];
  const requests: SeenRequest[] = [];
  const audio = createScriptedSpeech(acceptsKey);
  const waiting = new Set<() => void>();
  const reader = createModelReader((id) => models?.find((model) => model.id === id)?.context);

  const scriptFor = (request: SeenRequest): Part[] => {
    const rule = rules.find(({ fits }) => fits(request));
    if (rule) return typeof rule.script === "function" ? rule.script(request) : rule.script;
    const at = queue.findIndex(({ rounds }) => !rounds || request.tools.length > 0);
    return at < 0 ? everydayAnswer(request) : queue.splice(at, 1)[0].parts;
  };

  const server = createServer(async (incoming, response) => {
    response.on("error", () => {});
    const path = (incoming.url ?? "").split("?")[0];
    const headers = incoming.headers as Record<string, string>;
    const host = headers.host ?? "";
    const json = (status: number, body: unknown) => {
      response.writeHead(status, { "content-type": "application/json" });
      response.end(JSON.stringify(body));
    };
    const body = await readBody(incoming);
    if (audio.fits(path)) return audio.serve(incoming, body, response);
    const receivedAt = performance.timeOrigin + performance.now();

    if (incoming.method === "GET") {
      const key = headers["x-goog-api-key"] ?? anthropicMessages.key(headers);
      const answer = models !== null && listing(path, headers, models ?? modelsAt(host));
      if (!answer) return json(404, { error: { message: "Not found" } });
      // OpenRouter shows its models to everyone
      const open = path.endsWith("/api/v1/models");
      return open || acceptsKey(key, host)
        ? json(200, answer)
        : json(401, { error: { message: "Invalid API key" } });
    }

    const form = FORMS.find((candidate) => candidate.fits(path));
    if (!form || (speaks && !speaks.includes(form.protocol)))
      return json(404, { error: { message: "Not found" } });
    const parsedBody = JSON.parse(body.toString());
    const problems = new Problems();
    const request: SeenRequest = {
      protocol: form.protocol,
      host,
      path,
      headers,
      body: parsedBody,
      key: form.key(headers),
      ...form.read(parsedBody, path),
      number: requests.length + 1,
      problems: problems.list,
      receivedAt,
    };
    const vendor = options.vendor ?? vendorAt(host);
    problems.letters(body.toString());
    form.check(parsedBody, problems, headers, vendor);
    requests.push(request);
    for (const check of waiting) check();
    if (!acceptsKey(request.key, host))
      return json(401, form.refusal(401, "Invalid API key", "authentication_error", "invalid_api_key"));
    if (problems.list.length) return json(400, form.refusal(400, problems.list.join("; ")));
    const noGrammar =
      vendor.makesGrammar &&
      grammarRefusal(parsedBody.tools?.map((tool: { function: object }) => tool.function));
    if (noGrammar) return json(400, form.refusal(400, noGrammar));
    const tokens = promptTokens(request);
    if (options.takes && tokens > options.takes) {
      const message = `This model's maximum context length is ${options.takes} tokens. However, your messages resulted in ${tokens} tokens.`;
      return json(400, form.refusal(400, message, "invalid_request_error", "context_length_exceeded"));
    }
    reader.read(request, tokens);
    const parts = scriptFor(request);
    const played = await play(parts, request, form, response, pace, vendor);
    if (played.isWhole) reader.answered(request, played, played.reasoning);
  });

  await new Promise<void>((resolve, reject) => {
    server.once("error", reject);
    server.listen(options.port ?? 0, "127.0.0.1", resolve);
  });
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;

  const provider: ScriptedProvider = {
    address,
    env: { VANTRE_PROVIDER_HOSTS: `*=${address}` },
    requests,
    problems: () => [
      ...requests.flatMap((request) => request.problems),
      ...reader.problems,
      ...audio.speech.problems,
    ],
    speech: audio.speech,
    next: (...parts) => void queue.push({ rounds: false, parts }),
    nextRound: (...parts) => void queue.push({ rounds: true, parts }),
    whenever: (fits, script) => void rules.push({ fits, script }),
    request: (number) =>
      new Promise((resolve) => {
        const check = () => {
          if (requests.length < number) return;
          waiting.delete(check);
          resolve(requests[number - 1]);
        };
        waiting.add(check);
        check();
      }),
    stop: () =>
      new Promise((resolve) => {
        server.close(() => resolve());
        server.closeAllConnections();
      }),
  };
  started.push(provider);
  return provider;
}

const defaultKeyRule = (key: string, host: string): boolean =>
  key !== "wrong-key" && (key !== "" || /^(localhost|127\.0\.0\.1|\[::1\])(:|$)/.test(host));

async function readBody(incoming: IncomingMessage): Promise<Buffer> {
  const chunks: Buffer[] = [];
  for await (const chunk of incoming) chunks.push(chunk);
  return Buffer.concat(chunks);
}
