/**
 * Bash makes functions of these environment variables. When an agent runs `grep` or `git`, the function is
 * called instead of the program. It protects the project's chats, which lie in the folder `.vantre`.
 *
 * `grep` leaves the chats out. The agent's model may run on a server, and it mustn't read what the user wrote
 * to a model on their own machine.
 *
 * `git clean` spares `.vantre`. Normally it spares ignored files, so the function declares `.vantre` ignored.
 * With `-X`, it deletes just the ignored files, so the function declares `.vantre` not ignored.
 *
 * If `VANTRE_COMMITS_AS` is set, `git commit` notes this name in Git's log of the repository. With the variable
 * `GIT_REFLOG_ACTION` alone, all other commands would note it too, and `git switch -` would no longer find its way back.
 */
export const SHELL_FUNCTIONS = {
  "BASH_FUNC_grep%%": `() { command grep --exclude-dir='chat-????????-????-????-????-????????????' "$@"; }`,
  "BASH_FUNC_git%%": `() {
  local at=1
  while [[ \${!at-} == -* ]]; do
    [[ \${!at} =~ ^(-[cC]|--(git-dir|work-tree|namespace|config-env))$ ]] && ((at++))
    ((at++))
  done
  [[ \${!at-} == commit && \${VANTRE_COMMITS_AS-} ]] && local -x GIT_REFLOG_ACTION=$VANTRE_COMMITS_AS
  [[ \${!at-} == clean ]] || { command git "$@"; return; }
  local kept=(-e .vantre)
  [[ " \${*:at+1}" =~ " -"[a-zA-Z]*X ]] && kept=(-e '!.vantre' -e '!.vantre/**')
  command git "\${@:1:at}" "\${kept[@]}" "\${@:at+1}"
}`,
};
