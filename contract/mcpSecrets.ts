import { type McpServerConfig, SECRET_MASK } from "./mcp";

const SOUNDS_SECRET = /key|token|secret|pass|auth|credential|cookie|dsn|(^|_)pat$/i;
/** Hiding shorter values would also hide parts of ordinary words. */
const SHORTEST_SECRET = 6;
/** Matches name and password in an address. Both are hidden, since a password alone is often an ordinary word. */
const LOGIN_IN_ADDRESS = /:\/\/([^/@\s:]*:[^/@\s]+)@/g;
/** Matches `?key=…`, `--token=…`, `API_KEY=…` and `Authorization: Bearer …`. */
const NAMED_VALUE = /(?<![\w-])([\w-]+)(?:=|: +)((?:(?:Bearer|Basic) +)?[^\s&#?;"']+)/g;

export const soundsSecret = (name: string): boolean => SOUNDS_SECRET.test(name);

export const loginsIn = (text: string): string[] =>
  [...text.matchAll(LOGIN_IN_ADDRESS)].map(([, login]) => login);

/** Finds the secrets that are written in a server's arguments or address, and not kept in the vault. */
export function secretsWrittenIn({ args = [], url = "" }: McpServerConfig): string[] {
  const afterFlags = args.filter(
    (arg, index) =>
      !arg.startsWith("-") && /^-[\w-]+$/.test(args[index - 1] ?? "") && soundsSecret(args[index - 1]),
  );
  const inside = [...args, url].flatMap((text) => [
    ...loginsIn(text),
    ...[...text.matchAll(NAMED_VALUE)].flatMap(([, name, value]) => (soundsSecret(name) ? value : [])),
  ]);
  // References and paths of key files reveal nothing, and a model that repairs the settings needs to see them.
  return [...afterFlags, ...inside].filter((value) => !/\$\{|^(~|\.{1,2})?\//.test(value));
}

/** Makes a function that hides these values in a text. */
export function masking(values: string[]): (text: string) => string {
  const hidden = values
    .flatMap((value) => [value, value.replace(/^(Bearer|Basic|token) +/i, "")])
    .flatMap((value) => [value, JSON.stringify(value).slice(1, -1)])
    .filter(({ length }) => length >= SHORTEST_SECRET)
    .sort((a, b) => b.length - a.length);
  return (text) => hidden.reduce((masked, value) => masked.replaceAll(value, SECRET_MASK), text);
}

/** Hides the secrets in a server's arguments and address, so that a model may read these. */
export function withoutWrittenSecrets(config: McpServerConfig): McpServerConfig {
  const mask = masking(secretsWrittenIn(config));
  return { ...config, args: config.args?.map(mask), url: config.url && mask(config.url) };
}
