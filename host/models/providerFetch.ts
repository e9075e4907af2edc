import { hostFetch } from "../network/hostFetch";
import { ModelCallError } from "./modelCall";
import { providerAddress } from "./providerAddress";

/** A `fetch` for model providers. It follows no redirects, which would carry a chat to other hosts. */
export async function providerFetch(address: string | URL, init: RequestInit = {}): Promise<Response> {
  const wanted = new URL(address);
  const headers = Object.fromEntries([...new Headers(init.headers)].filter(([, value]) => isFilled(value)));
  const response = await hostFetch(providerAddress(wanted.href), {
    ...init,
    headers: { ...headers, host: wanted.host },
    redirect: "manual",
  });
  const target = response.status >= 300 && response.status < 400 && response.headers.get("location");
  if (wanted.protocol === "http:" && target && URL.canParse(target, wanted.href)) {
    const { protocol, hostname } = new URL(target, wanted.href);
    if (protocol === "https:" && hostname === wanted.hostname)
      throw new ModelCallError(`${wanted.host} wants encrypted requests. Begin its address with "https://".`);
  }
  return response;
}

/** A provider without a key gets no header for it. */
const isFilled = (value: string): boolean => !/^(Bearer)?\s*$/.test(value);
