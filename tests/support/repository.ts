import { execSync } from "node:child_process";

/** Keeps git away from the settings of whoever runs the tests, and from pagers that wait for a key. */
export const GIT_ENV = {
  GIT_PAGER: "cat",
  GIT_CONFIG_GLOBAL: "/dev/null",
  GIT_CONFIG_NOSYSTEM: "1",
  GIT_AUTHOR_NAME: "Ada",
  GIT_AUTHOR_EMAIL: "ada@example.com",
  GIT_COMMITTER_NAME: "Ada",
  GIT_COMMITTER_EMAIL: "ada@example.com",
};

/** Runs lines of shell in a folder; `save TEXT` commits everything. */
export const shellIn =
  (folder: string) =>
  (script: string): string =>
    execSync(`set -e; save() { git add -A; git commit -qm "$1"; }; ${script}`, {
      cwd: folder,
      env: { ...process.env, ...GIT_ENV },
      encoding: "utf8",
      stdio: "pipe",
    }).trimEnd();
