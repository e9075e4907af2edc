import { execFileSync } from "node:child_process";
import { once } from "node:events";
import { mkdir, writeFile } from "node:fs/promises";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { dirname, join } from "node:path";
import { pathToFileURL } from "node:url";
import { makeFolder } from "./vantre";

/**
 * `head` goes in before the closing dashes and needs its own line break, as in "license: MIT\n".
 */
export const skillText = (name: string, body = `Do ${name}.`, head = "") =>
  `---\nname: ${name}\ndescription: Helps with ${name}\n${head}---\n${body}\n`;

export async function writeFiles(root: string, files: Record<string, string>): Promise<void> {
  for (const [path, text] of Object.entries(files)) {
    await mkdir(dirname(join(root, path)), { recursive: true });
    await writeFile(join(root, path), text);
  }
}

/** A repository "acme/kit" and a marketplace that lists its skills, both on this machine, and an empty home. */
export async function startSkillSources(slugs: string[]) {
  const folder = await makeFolder();
  const repository = join(folder.path, "acme", "kit.git");
  const home = join(folder.path, "home");
  await Promise.all([repository, home].map((path) => mkdir(path, { recursive: true })));
  const git = (...args: string[]) =>
    execFileSync("git", ["-c", "user.name=Test", "-c", "user.email=test@example.com", ...args], {
      cwd: repository,
    });
  git("init", "-q", "-b", "main");
  // Lets clients fetch with a filter, which git's server side refuses by default.
  git("config", "uploadpack.allowFilter", "true");

  // Read anew for each request, so a test can change the status while the server runs.
  const registry = { status: 200 };
  const server = createServer((request, response) => {
    const query = new URL(request.url ?? "", "http://registry").searchParams.get("q") ?? "";
    // "skill" finds all slugs, and so does an empty query. Installs count down by place among the
    // matches: 1234, then 734.
    const skills = slugs
      .filter((slug) => query === "skill" || slug.includes(query))
      .map((slug, index) => ({
        id: `acme/kit/${slug}`,
        name: slug,
        source: "acme/kit",
        installs: 1234 - 500 * index,
      }));
    response.writeHead(registry.status).end(JSON.stringify({ skills }));
  });
  await once(server.listen(0, "127.0.0.1"), "listening");

  return {
    repository,
    home,
    registry,
    env: {
      HOME: home,
      VANTRE_GITHUB_ADDRESS: pathToFileURL(folder.path).href,
      VANTRE_SKILLS_REGISTRY: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    },
    // Throws when the files change nothing, because git then ends with an error.
    async commit(files: Record<string, string>) {
      await writeFiles(repository, files);
      git("add", "-A");
      git("commit", "-q", "-m", "Change the skills");
    },
    async stop() {
      server.close();
      // Connections kept alive would otherwise hold the server open.
      server.closeAllConnections();
      await folder.remove();
    },
  };
}
