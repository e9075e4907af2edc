/**
 * Replaces `grep` and `git` in bash, to protect the project's chats.
 *
 * `grep` skips chats, since an online model mustn't read what the user wrote to a local one.
 *
 * `git clean` keeps `.vantre`, the folder with the chats. With `-X`, Git deletes only ignored files, so `.vantre`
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
