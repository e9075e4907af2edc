const COMMON_DEV_SERVER_PORTS = [3000, 5173, 8080, 4200, 3001, 5174, 8000];

function portOfUrl(url: string): number | undefined {
  if (!URL.canParse(url)) return undefined;
  const { port, protocol } = new URL(url);
  return Number(port) || (protocol === "https:" ? 443 : 80);
}

/** The usual ports of development servers, without those that the given addresses use. */
export function freeDevPorts(urls: readonly string[]): number[] {
  const taken = new Set(urls.map(portOfUrl));
  return COMMON_DEV_SERVER_PORTS.filter((port) => !taken.has(port));
}
