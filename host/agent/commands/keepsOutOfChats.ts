/**
 * These environment variables make bash use its own versions of `grep` and `git` when an agent runs a command. This
 * protects the project's chats, which lie in its folder `.vantre`.
 *
 * `grep` doesn't search the chats. The agent's model may run on a server, and it mustn't read what the user wrote to a
 * model on their own machine.
 *
 * `git clean` doesn't delete `.vantre`. But `git clean -X` deletes only ignored files. So for that command, `.vantre`
 * mustn't count as ignored.
 */
export const KEEPS_OUT_OF_CHATS = {
  "BASH_FUNC_grep%%": `() { command grep --exclude-dir='chat-????????-????-????-????-????????????' "$@"; }`,
  "BASH_FUNC_git%%": `() {
  local at=1
  while [[ \${!at-} == -* ]]; do
    [[ \${!at} =~ ^(-[cC]|--(git-dir|work-tree|namespace|config-env))$ ]] && ((at++))
    ((at++))
  done
  [[ \${!at-} == clean ]] || { command git "$@"; return; }
  local kept=(-e .vantre)
  [[ " \${*:at+1}" =~ " -"[a-zA-Z]*X ]] && kept=(-e '!.vantre' -e '!.vantre/**')
  command git "\${@:1:at}" "\${kept[@]}" "\${@:at+1}"
}`,
};
