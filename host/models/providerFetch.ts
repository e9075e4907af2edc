import { hostFetch } from "../network/hostFetch";
import { providerAddress } from "./providerAddress";

/** A `fetch` for model providers. It follows no redirects, which would carry a chat to other hosts. */
export function providerFetch(address: string | URL, init: RequestInit = {}): Promise<Response> {
  const wanted = new URL(address);
  const headers = Object.fromEntries([...new Headers(init.headers)].filter(([, value]) => isFilled(value)));
  return hostFetch(providerAddress(wanted.href), {
    ...init,
    headers: { ...headers, host: wanted.host },
    redirect: "manual",
  });
}

/** A provider without a key gets no header for it. */
const isFilled = (value: string): boolean => !/^(Bearer)?\s*$/.test(value);
