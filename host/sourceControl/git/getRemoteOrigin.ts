import { runGit } from "../../system/git/runGit";

/**
 * Returns the address of the remote "origin". The address is shown to models, so a user name or password in it is
 * removed.
 */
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
