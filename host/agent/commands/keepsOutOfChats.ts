/**
 * Environment variables that replace `grep` and `git` in bash by functions that leave the project's chats alone.
 *
 * `grep` skips the folders of chats, so that an online model doesn't read what the user wrote to a local one. A chat's
 * folder is still searched if the command names it with a slash at the end.
 *
 * `git clean` keeps `.vantre`, where the chats are, even with `-x`. With `-X`, Git deletes only ignored files, so there
 * the patterns say that `.vantre` isn't ignored. The loop skips Git's own options, as in `git -C folder clean`.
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
