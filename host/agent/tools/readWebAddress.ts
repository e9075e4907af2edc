import { ToolError } from "./tool";

export function readWebAddress(text: string): URL {
  const written = /^[a-z][a-z0-9+.-]*:\/\//i.test(text) ? text : `https://${text}`;
  const address = URL.canParse(written) ? new URL(written) : undefined;
  const isPath = /^[./\\~]/.test(text);
  if (isPath || (address?.protocol !== "http:" && address?.protocol !== "https:"))
    throw new ToolError(`"${text}" isn't the address of a web page.`);
  return address;
}
