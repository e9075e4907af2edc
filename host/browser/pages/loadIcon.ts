import type { Session } from "../../chromium/protocol";
import { ignoreFailure } from "./ignoreFailure";

/** Icons are saved with the tabs, so they must be small. */
const LARGEST = 64 * 1024;

/** Returns a page's icon as a data URL, or null if it's unusable. */
export async function loadIcon(session: Session, frameId: string, url: string): Promise<string | null> {
  if (/^data:image\//i.test(url)) return url.length <= LARGEST ? url : null;
  if (!/^https?:/i.test(url)) return null;
  const options = { disableCache: false, includeCredentials: true };
  const { resource } = await session.send("Network.loadNetworkResource", { frameId, url, options });
  const { stream: handle, headers = {} } = resource;
  if (!handle) return null;
  const { data, base64Encoded } = await session.send("IO.read", { handle, size: LARGEST });
  ignoreFailure(session.send("IO.close", { handle }));
  const bytes = Buffer.from(data, base64Encoded ? "base64" : "utf8");
  const type = Object.entries(headers).find(([name]) => name.toLowerCase() === "content-type")?.[1];
  const imageType = type?.match(/^image\/[\w.+-]+/)?.[0];
  return imageType && bytes.length < LARGEST ? `data:${imageType};base64,${bytes.toString("base64")}` : null;
}
