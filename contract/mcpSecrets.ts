import { type McpServerConfig, SECRET_MASK } from "./mcp";

const SOUNDS_SECRET = /key|token|secret|pass|auth|credential|cookie|dsn|(^|_)pat$/i;
/** Cutting out shorter ones would tear up ordinary words. */
const SHORTEST_SECRET = 6;
/** With its user: by itself, such a password is often an ordinary word. */
const LOGIN_IN_ADDRESS = /:\/\/([^/@\s:]*:[^/@\s]+)@/g;
/** `?key=…`, `--token=…`, `API_KEY=…`, `Authorization: Bearer …` */
const NAMED_VALUE = /(?<![\w-])([\w-]+)(?:=|: +)((?:(?:Bearer|Basic) +)?[^\s&#?;"']+)/g;

export const soundsSecret = (name: string): boolean => SOUNDS_SECRET.test(name);

export const loginsIn = (text: string): string[] =>
  [...text.matchAll(LOGIN_IN_ADDRESS)].map(([, login]) => login);

/** Many servers take their key on the command line or in their address, where no vault holds it. */
export function secretsWrittenIn({ args = [], url = "" }: McpServerConfig): string[] {
  const afterFlags = args.filter(
    (arg, index) =>
      !arg.startsWith("-") && /^-[\w-]+$/.test(args[index - 1] ?? "") && soundsSecret(args[index - 1]),
  );
  const inside = [...args, url].flatMap((text) => [
    ...loginsIn(text),
    ...[...text.matchAll(NAMED_VALUE)].flatMap(([, name, value]) => (soundsSecret(name) ? value : [])),
  ]);
  // A reference or the path of a key file gives nothing away, and a repair needs to see it.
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

/** A server's arguments and address as a model may read them. */
export function withoutWrittenSecrets(config: McpServerConfig): McpServerConfig {
  const mask = masking(secretsWrittenIn(config));
  return { ...config, args: config.args?.map(mask), url: config.url && mask(config.url) };
}
