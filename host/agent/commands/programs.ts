import { type Call, SPECIAL, type Word } from "./readCommand";

const LINE = String.raw`(?:\d+|\$|/(?:[^/\\[\n]|\\[^\n])+/)`;
/** A script for sed that only prints: `10,20p` or `/begin/,/end/p`. */
const PRINTS_LINES = new RegExp(String.raw`^(?:${LINE}(?:,\+?${LINE})?[p=][;\s]*)+$`);
/** A script for awk that only prints: `{print $1, $3}` or `NR>=10 && NR<=20`. */
const PRINTS_FIELDS = /^[FNR\d\s<>=!&]*(?:\{\s*print\b(?:[\s\d,$FNR]|"[^"\\]*")*\}\s*)?$/;
/** A script for jq that only prints: `.scripts.test` or `.[0] | keys`. */
const PRINTS_VALUES = /^(?:\.[\w-]*(?![\w-])|\[(?:\d*|"[^"\\]*")\]|[\s|]|keys|length)*$/;

/**
 * Commands that the user can allow permanently by their first words. After allowing `git log`, for example,
 * they aren't asked about `git log --oneline` either.
 */
const ALLOWABLE: [
  programs: string,
  /** the words that follow the program's name; `*` stands for any name */
  subcommands?: string,
  /** a command with such an argument could do harm, so it can't be allowed by its first words */
  unless?: RegExp,
  /** long options that could do harm in the same way */
  unlessLong?: string,
  /** what a script for sed, awk or jq must match */
  script?: RegExp,
][] = [
  [
    "cat, head, tail, wc, nl, cut, tr, ls, cd, pwd, echo, stat, du, df, which, basename, dirname, realpath, mkdir, touch, true, sleep, uname",
    "",
    /^-\w*L/,
    "--dereference, --files0-from",
  ],
  ["grep, egrep, fgrep", "", /^-\w*R/, "--dereference-recursive"],
  ["rg", "", /^-\w*[Lz]/, "--pre, --hostname-bin, --follow, --search-zip"],
  ["sort", "", /^-\w*[oT]/, "--compress-program, --files0-from, --output, --temporary-directory"],
  ["uniq", "", /^[^-]/],
  ["sed -n", "", /^-/, undefined, PRINTS_LINES],
  ["awk", "", /^-/, undefined, PRINTS_FIELDS],
  ["jq", "", /^-(?![rc]+$)/, undefined, PRINTS_VALUES],
  ["find", "", /^-(L|exec|ok|delete|f[ilop])/],
  ["git", "status, diff, log, show, blame, rev-parse, ls-files, add", undefined, "--output, --ext-diff"],
  ["git", "branch, remote, tag", /^(?!-[alrv]+$|--(all|list|show-current)$)/],
  ["git --no-pager", "diff, log, show, blame", undefined, "--output, --ext-diff"],
  ["git", "commit", /^-\w*n/, "--amend, --no-verify"],
  ["npm, pnpm, yarn, bun", "test, run *", /^-(o|sc|node-)/, "--o, --script-shell, --node-options"],
  ["tsc", "--noEmit", /^(?!-p$|--(pretty|project|skipLibCheck)$|[\w-]*[./][\w./-]*$)/],
  [
    "eslint, prettier --check",
    "",
    /^-(?!-(no-[\w-]+|cache|color|ext|format=\w+|ignore-unknown|log-level|max-warnings|quiet)(=|$))/,
  ],
  ["vitest, jest", "", /^-(\w*[cu]|-(config|output|u|[\w.-]*dir))/i],
  [
    "pytest, python -m pytest, python3 -m pytest",
    "",
    /^-(\w*[co]|-conf)|^(--cov-report=)?(?!no:)[a-z]+:(?!:)/,
    "--basetemp, --ju, --log-file, --pastebin, --debug, --pdbcls, --override-ini, --html, --json, --rep, --res",
  ],
  ["python, python3", "-m unittest"],
  ["node", "--test", /^-(?!-test-(name|only|skip|timeout))/],
  ["cargo", "test, check, clippy, build", /^-[CZ]/, "--config, --fix, --target, --artifact-dir, --out-dir"],
  [
    "go",
    "test, vet, build",
    /^--?(?!coverprofile=[^.]+\.out$)(\w*exec|vettool|ldflags|o|\w*profile|trace|mod|C|test\.)/,
  ],
  ["source, .", "*"],
];

/** Programs whose arguments can run any other program, or destroy or send anything. */
const MIGHTY = new Set(
  `sh bash zsh dash ksh fish busybox env cross-env xargs parallel sudo doas su nohup time timeout nice setsid stdbuf watch flock
  script expect screen tmux ssh scp sftp rsync curl wget nc ncat socat telnet ftp rm rmdir unlink shred truncate mv cp
  ln dd tee install patch chmod chown sed awk gawk mawk ed vi vim perl tar zip unzip kill pkill killall crontab
  make npx pip pip3 docker podman kubectl sqlite3 psql mysql`.split(/\s+/),
);
/** Programs that run code from their arguments or from a pipe, unless they are given a script file. */
const INTERPRETERS = new Set(["python", "python3", "node", "deno", "ruby", "php", "tsx", "ts-node"]);
/** Programs that only select, sort or change the text that a pipe brings. */
const FILTERS = new Set("tail head wc grep egrep rg sort uniq cut tr nl cat sed awk jq".split(" "));
/** Programs whose first argument is a search pattern or a script, unless an option such as `-e` holds it. */
const TAKE_TEXT = new Set(["grep", "egrep", "fgrep", "rg", "sed", "awk", "jq"]);
const HOLDS_TEXT = /^-\w*[ef]|^--(reg|f|$)/;

const list = (text: string) => text.split(", ");
const allowable = new Map<string, { unless?: RegExp; unlessLong?: string; script?: RegExp }>();
const known = new Set(MIGHTY);
for (const [programs, subcommands = "", unless, unlessLong, script] of ALLOWABLE)
  for (const program of list(programs)) {
    known.add(program.split(" ")[0]);
    for (const subcommand of list(subcommands))
      allowable.set(`${program} ${subcommand}`.trim(), { unless, unlessLong, script });
  }
const LONGEST = 3;

const isName = (word = "-"): boolean => !word.startsWith("-") && !word.includes(SPECIAL);

/** Whether a word stands for one of these long options, in full or shortened, such as `--f` for `--files0-from`. */
function isLongOption(word: string, options?: string): boolean {
  const name = /^--[\w-]+/.exec(word)?.[0];
  if (!name || !options) return false;
  return list(options).some((option) => option.startsWith(name) || name.startsWith(option));
}

/**
 * A call is one program with its arguments. This tells which of its first words the user can allow permanently,
 * whatever follows them.
 */
export type AllowableStart =
  /** the first `length` words are suggested; the user can choose more or fewer */
  | { length: number }
  /** the program or script isn't known, so no words are suggested, but the user can still choose some */
  | "unknown"
  /** the user can only allow this exact call, with all its words */
  | "none";

export function allowableStart(call: Call): AllowableStart {
  const { words, program, isFixed } = call;
  const [path, ...given] = words.slice(program).map(({ meaning }) => meaning);
  const name = path.replace(/^.*\//, "");
  if (isFixed || name.includes(SPECIAL)) return "none";
  for (let length = LONGEST; length > 0; length--) {
    const start = [name, ...given.slice(0, length - 1)];
    const any = isName(start.at(-1)) ? [...start.slice(0, -1), "*"] : start;
    const form = [start, any].map((parts) => parts.join(" ")).find((text) => allowable.has(text));
    if (form?.split(" ").length !== length) continue;
    const { unless, unlessLong, script } = allowable.get(form) ?? {};
    const doesMore =
      given.slice(length - 1).some((word) => unless?.test(word) || isLongOption(word, unlessLong)) ||
      script?.test(textOf(call)?.meaning ?? SPECIAL) === false;
    return doesMore ? "none" : { length: program + length };
  }
  if (INTERPRETERS.has(name)) return isName(given[0]) ? "unknown" : "none";
  return known.has(name) ? "none" : "unknown";
}

/** Returns the search pattern or the script that a call has as an argument. It may look like a path, but isn't one. */
export function textOf({ words, program }: Call): Word | undefined {
  const given = words.slice(program + 1);
  if (!TAKE_TEXT.has(words[program].meaning) || given.some(({ meaning }) => HOLDS_TEXT.test(meaning)))
    return undefined;
  const text = given.find(({ meaning }) => !/^-./s.test(meaning));
  return text?.meaning.includes(SPECIAL) ? undefined : text;
}

/** Whether a call only filters the output of the call before it, as in `| head`. */
export const onlyFilters = (call: Call): boolean =>
  call.separatorBefore === "|" &&
  // A variable before the program's name, such as `PATH=.`, could make the call run any program.
  call.program === 0 &&
  FILTERS.has(call.words[call.program].meaning) &&
  allowableStart(call) !== "none";
