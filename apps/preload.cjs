// Runs before an app's server. It has the server listen on a socket file that only Vantre knows, and refuses
// connections to hosts that the app's manifest doesn't declare.
const net = require("node:net");

const { PORT, VANTRE_APP_SOCKET: socket, VANTRE_APP_DOMAINS: declared = "" } = process.env;
const domains = declared.split(" ").filter(Boolean);
const isDeclared = (host) =>
  domains.some((domain) => (domain.startsWith("*.") ? host.endsWith(domain.slice(1)) : host === domain));

// A line for each message, both ways. Node's own channel would let a server hold Vantre up with one endless message.
const channel = new net.Socket({ fd: 3 }).setEncoding("utf8").on("error", () => {});
let begun = "";
channel.on("data", (text) => {
  const lines = (begun + text).split("\n");
  begun = lines.pop();
  for (const line of lines) process.emit("message", JSON.parse(line));
});
channel.unref();
process.connected = true;
process.send = (message) => channel.write(`${JSON.stringify(message)}\n`);

const { listen } = net.Server.prototype;
let main;
let others = 0;
net.Server.prototype.listen = function (...args) {
  // Many a server first opens and closes another, to see whether its port is free.
  if (!main?.listening) main = this;
  const path = main === this ? socket : `${socket}-${++others}`;
  this.address = () => ({ address: "127.0.0.1", family: "IPv4", port: Number(PORT) });
  return listen.call(this, path, ...args.filter((arg) => typeof arg === "function"));
};

const { connect } = net.Socket.prototype;
net.Socket.prototype.connect = function (...args) {
  // Node's own callers hand over their arguments as one list.
  const given = Array.isArray(args[0]) ? args[0] : args;
  const [first, second] = given;
  const isPath = typeof first === "string" && Number.isNaN(Number(first));
  const { path, port, host } =
    typeof first === "object"
      ? first
      : { path: isPath && first, port: first, host: typeof second === "string" && second };
  const name = String(host || "localhost").toLowerCase();
  if (!path && String(port) === PORT && ["localhost", "127.0.0.1"].includes(name))
    return connect.call(this, socket, ...given.filter((arg) => typeof arg === "function"));
  if (!path && isDeclared(name)) return connect.apply(this, args);
  const error = new Error(`${path || name} isn't among the app's "networkDomains".`);
  // As with any failed connection, writes wait until the caller has heard of it.
  this.connecting = true;
  setImmediate(() => this.destroy(Object.assign(error, { code: "EACCES" })));
  return this;
};
