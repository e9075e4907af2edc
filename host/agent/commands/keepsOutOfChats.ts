/**
 * Environment variables that make bash replace `grep` and `git` by functions that spare the project's chats.
 *
 * `grep` skips the folders of chats, so that what was said to a model on this machine doesn't reach one elsewhere.
 * It still searches a chat's folder that is named with a slash at the end.
 *
 * `git clean` leaves `.vantre` alone, also with `-x`. With `-X` it deletes only what Git ignores, so there the folder
 * has to count as not ignored.
 */
export const KEEPS_OUT_OF_CHATS = {
  "BASH_FUNC_grep%%": `() { command grep --exclude-dir='chat-????????-????-????-????-????????????' "$@"; }`,
  "BASH_FUNC_git%%": `() {
  [[ $1 == clean ]] || { command git "$@"; return; }
  local kept=(-e .vantre)
  [[ " $*" =~ " -"[a-zA-Z]*X ]] && kept=(-e '!.vantre' -e '!.vantre/**')
  command git clean "\${kept[@]}" "\${@:2}"
}`,
};
