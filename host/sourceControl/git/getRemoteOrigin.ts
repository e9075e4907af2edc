import { runGit } from "../../system/git/runGit";

/** The address of the remote "origin", or null. It's shown to models, so the user and the token are removed from a URL. */
export async function getRemoteOrigin(repository: string): Promise<string | null> {
  const address = await runGit("unasked", repository, ["remote", "get-url", "origin"]).catch(() => "");
  return withoutUser(address.trim()) || null;
}

function withoutUser(address: string): string {
  if (!URL.canParse(address)) return address;
  const url = new URL(address);
  if (!url.username && !url.password) return address;
  url.username = "";
  url.password = "";
  return url.href;
}
