// Stands in for llama-server: node fakeServer.mjs <address of the test provider> <its flags>.
// A model file that begins with "broken" fails to load, one that begins with "slow" never finishes loading.
import { openSync, readSync } from "node:fs";
import { createServer, request } from "node:http";

const [provider, ...flags] = process.argv.slice(2);
if (flags.includes("--help")) {
  console.log("--cors-origins ORIGINS");
  process.exit(0);
}
const flag = (name) => flags[flags.indexOf(name) + 1];
const model = flag("-m");
const head = Buffer.alloc(16);
readSync(openSync(model), head);
const content = head.toString();
console.error(`loading model ${model}`);
if (content.startsWith("broken")) {
  console.error("invalid magic characters");
  process.exit(1);
}

let healthChecks = 0;
createServer((incoming, response) => {
  const json = (status, body) =>
    response.writeHead(status, { "content-type": "application/json" }).end(JSON.stringify(body));
  const { method, url, headers } = incoming;
  if (url === "/health") return json(++healthChecks > 1 && !content.startsWith("slow") ? 200 : 503, {});
  if (url === "/process") return json(200, { pid: process.pid, flags });
  if (url === "/v1/models") return json(200, { object: "list", data: [{ id: model, object: "model" }] });
  if (method === "GET") return json(404, {});
  const passed = request(provider + url, { method, headers }, (answer) =>
    answer.pipe(response.writeHead(answer.statusCode, answer.headers)),
  );
  incoming.pipe(passed).on("error", () => response.destroy());
  response.on("close", () => passed.destroy());
}).listen(Number(flag("--port")), flag("--host"));
